import type { UiPairingRequest } from '../../../shared/bridge/pairing.js';
import { t } from '../../../shared/i18n/texts.js';
import { PairingQuestions } from '../../pairing/pairingQuestions.js';
import { type PairingRequestParts, pairingAnswerFailed, waitingPulse } from '../../pairing/questionCard.js';
import { pairingWaitHint } from '../../pairing/waitHint.js';
import { append, el } from '../../shared/elements.js';
import { keyed } from '../../shared/focusKeys.js';
import type { Message } from '../../shared/message.js';
import type { PairingFrame } from './frame.js';

/** The waiting questions, as cards on top of the area. The prompt in front shows them as well. */
export class QuestionCards {
  readonly #questions = new PairingQuestions({
    waitHintChanged: () => this.#waitHintChanged(),
    answer: (request, allow) => this.#answer(request, allow),
    answered: () => this.#answered(),
  });
  #ticker: ReturnType<typeof setInterval> | undefined;
  #isSeen = false;
  /** The message that an answer or the hint to wait has left. */
  #message: Message | null = null;

  constructor(private readonly frame: PairingFrame) {}

  get count(): number {
    return this.#questions.ids.length;
  }

  /** Takes the waiting questions, oldest first. */
  take(requests: readonly UiPairingRequest[]): void {
    this.#questions.take(requests);
    this.#countDown();
  }

  /** Takes a list that changed while nobody asked for it. */
  takeNews(requests: readonly UiPairingRequest[]): void {
    const before = this.count;
    this.take(requests);
    // While an answer is on its way, the news is its own effect.
    if (!this.#questions.isAnswering) this.#dropMessage();
    if (this.count > before) this.frame.announce(t({ de: 'Orvane möchte koppeln', en: 'Orvane wants to pair' }));
  }

  /** Whether anybody can see the cards; their countdowns stand still otherwise. */
  setSeen(isSeen: boolean): void {
    this.#isSeen = isSeen;
    this.#countDown();
  }

  build(): HTMLElement[] {
    return this.#questions.build(buildCard);
  }

  /**
   * Where the focus goes when the question that had it is gone: to the next question, but not to its buttons, which the
   * next key press would answer.
   */
  followFocus(key: string | null): string | null {
    const { ids } = this.#questions;
    const [first] = ids;
    if (!key?.startsWith('pairing-') || first === undefined) return key;
    return ids.some((id) => key.endsWith(`:${id}`)) ? key : `pairing-card:${first}`;
  }

  async #answer(request: string, allow: boolean): Promise<void> {
    const { frame } = this;
    frame.message = null;
    frame.render();
    try {
      const answer = await tracker.answerPairing(request, allow);
      frame.message = answer.ok
        ? { kind: 'ok', text: t(answer.granted ? GRANTED : DENIED) }
        : { kind: 'error', text: pairingAnswerFailed(answer.message) };
    } catch (error) {
      frame.refused(error, pairingAnswerFailed);
    }
    this.#message = frame.message;
  }

  #answered(): void {
    this.frame.focusNext = 'api-enabled';
    void this.frame.load();
  }

  #waitHintChanged(): void {
    if (this.#questions.hinted === null) {
      this.#dropMessage();
    } else {
      this.#message = { kind: 'warn', text: pairingWaitHint() };
      this.frame.message = this.#message;
    }
    this.frame.render();
  }

  /** Another message may have taken its place. */
  #dropMessage(): void {
    if (this.frame.message === this.#message) this.frame.message = null;
    this.#message = null;
  }

  #countDown(): void {
    const isWanted = this.#isSeen && this.count > 0;
    if (isWanted === (this.#ticker !== undefined)) return;
    clearInterval(this.#ticker);
    this.#ticker = isWanted ? setInterval(() => this.#questions.updateCountdowns(), 1000) : undefined;
  }
}

function buildCard(request: string, parts: PairingRequestParts): HTMLElement {
  const card = keyed(el('section', 'card pairing-request'), `pairing-card:${request}`);
  card.role = 'alertdialog';
  card.ariaLabel = t({ de: 'Anfrage zum Koppeln', en: 'Question to pair' });
  card.tabIndex = -1;
  return append(
    card,
    append(el('div', 'pairing-request-head'), waitingPulse(), parts.titleLine),
    parts.text,
    parts.devWarning,
    parts.caution,
    append(el('div', 'actions pairing-request-actions'), parts.allow, parts.deny, parts.meta),
  );
}

const GRANTED = {
  de: 'Koppeln erlaubt. Der Kalender holt sich das Token selbst und liest gleich.',
  en: 'Pairing allowed. The calendar picks up the token itself and reads in a moment.',
};
const DENIED = { de: 'Koppeln abgelehnt.', en: 'Pairing declined.' };
