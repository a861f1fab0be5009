import type { UiPairingRequest } from '../../shared/bridge/pairing.js';
import { PairingActivationGuard } from './activationGuard.js';
import { type PairingRequestParts, pairingRequestParts, updateCountdown } from './questionCard.js';
import { PairingWaitHint } from './waitHint.js';

/** What a place that shows questions does about them. */
export interface QuestionHandlers {
  /** The hint to wait has come, moved or gone. */
  waitHintChanged(): void;
  /** Sends an answer that counts. Meanwhile every button is off. Never rejects. */
  answer(request: string, allow: boolean): Promise<void>;
  /** The buttons are on again. */
  answered(): void;
}

interface Question {
  readonly request: UiPairingRequest;
  /** On this window's clock. */
  readonly deadlineMs: number;
  countdown: HTMLElement | null;
}

/** The waiting questions in one place: how long they wait, and which presses on their buttons count. */
export class PairingQuestions {
  readonly #guard = new PairingActivationGuard();
  readonly #waitHint: PairingWaitHint;
  #questions: readonly Question[] = [];
  #isAnswering = false;

  constructor(private readonly handlers: QuestionHandlers) {
    this.#waitHint = new PairingWaitHint(() => handlers.waitHintChanged());
  }

  /** Ids of the questions, oldest first. */
  get ids(): string[] {
    return this.#questions.map(({ request }) => request.request);
  }

  get isAnswering(): boolean {
    return this.#isAnswering;
  }

  /** The question whose buttons were pressed too early. */
  get hinted(): string | null {
    return this.#waitHint.request;
  }

  take(requests: readonly UiPairingRequest[]): void {
    const nowMs = Date.now();
    this.#questions = requests.map((request) => ({
      request,
      deadlineMs: nowMs + request.expiresInMs,
      countdown: null,
    }));
    this.#guard.show(this.ids, performance.now());
  }

  /** The window came to the front. */
  revealed(): void {
    this.#guard.revealed(performance.now());
  }

  /** A key was pressed that presses no button. */
  typed(): void {
    this.#guard.typed(performance.now());
  }

  /** Builds each question anew. The place only arranges its parts. */
  build(arrange: (request: string, parts: PairingRequestParts) => HTMLElement): HTMLElement[] {
    return this.#questions.map((question) => {
      const { request } = question.request;
      const parts = pairingRequestParts(question.request, question.deadlineMs);
      question.countdown = parts.countdown;
      for (const button of [parts.allow, parts.deny]) {
        button.disabled = this.#isAnswering;
        button.addEventListener('click', () => this.#press(request, button === parts.allow));
      }
      return arrange(request, parts);
    });
  }

  updateCountdowns(): void {
    for (const { countdown, deadlineMs } of this.#questions) if (countdown) updateCountdown(countdown, deadlineMs);
  }

  async #press(request: string, allow: boolean): Promise<void> {
    if (this.#isAnswering) return;
    if (!this.#guard.accepts(request, performance.now())) {
      this.#waitHint.show(request);
      return;
    }
    this.#waitHint.clear();
    this.#isAnswering = true;
    await this.handlers.answer(request, allow);
    this.#isAnswering = false;
    this.handlers.answered();
  }
}
