import type { PairingPromptInit } from '../../shared/bridge/pairingApi.js';
import { t } from '../../shared/i18n/texts.js';
import { byId } from '../shared/byId.js';
import { append, clear, el, svgEl } from '../shared/elements.js';
import { errorText } from '../shared/errorText.js';
import { focusByKey, focusedKey, keyed } from '../shared/focusKeys.js';
import { PairingQuestions } from './pairingQuestions.js';
import { type PairingRequestParts, pairingAnswerFailed } from './questionCard.js';
import { pairingWaitHint } from './waitHint.js';

/**
 * The page of the pairing prompt. The window takes the keyboard when it comes up, maybe in the middle of a word: the
 * focus goes to the question and never to a button that the user did not choose.
 */
export class PromptPage {
  readonly #root = byId('pairing-prompt');
  readonly #live = byId('pairing-prompt-live');
  readonly #questions = new PairingQuestions({
    waitHintChanged: () => this.#waitHintChanged(),
    answer: (request, allow) => this.#answer(request, allow),
    answered: () => this.#draw(),
  });
  /** Why the last answer to a question did not go through. */
  readonly #failures = new Map<string, string>();

  /** Without an answer of the main process the next pushed list brings the questions. */
  start(init: PairingPromptInit | null): void {
    if (init) document.body.dataset['platform'] = init.platform;
    document.addEventListener('keydown', ({ key }) => {
      if (key === 'Escape') close();
      else if (key !== 'Enter' && key !== ' ') this.#questions.typed();
    });
    this.#take(init?.requests ?? []);
    setInterval(() => this.#questions.updateCountdowns(), 1000);
    novletPairing.onRequests((requests) => this.#take(requests));
    novletPairing.onRevealed((isFocused) => {
      this.#questions.revealed();
      if (isFocused) this.#focusFirst();
    });
  }

  #take(requests: PairingPromptInit['requests']): void {
    this.#questions.take(requests);
    const { ids } = this.#questions;
    for (const id of this.#failures.keys()) if (!ids.includes(id)) this.#failures.delete(id);
    this.#draw();
  }

  #draw(): void {
    const focused = focusedKey(this.#root);
    clear(this.#root);
    append(this.#root, buildBar(), ...this.#questions.build((request, parts) => this.#arrange(request, parts)));
    if (!focusByKey(this.#root, focused)) this.#focusFirst();
    void this.#fit();
  }

  /** Tells the window what is drawn and how high that is. */
  async #fit(): Promise<void> {
    const height = () => Math.ceil(this.#root.getBoundingClientRect().height);
    // Measuring asks for the fonts, which change the height.
    height();
    await document.fonts.ready;
    await novletPairing.resize(height(), this.#questions.ids).catch(() => {
      // It keeps the height it has.
    });
  }

  #arrange(request: string, parts: PairingRequestParts): HTMLElement {
    const body = keyed(el('section', 'pairing-prompt-body'), `pairing-card:${request}`);
    body.role = 'alertdialog';
    body.ariaLabel = t({ de: 'Anfrage zum Koppeln', en: 'Question to pair' });
    body.tabIndex = -1;
    const failure = this.#failures.get(request);
    return append(
      body,
      parts.titleLine,
      parts.text,
      parts.devWarning,
      parts.caution,
      parts.meta,
      this.#questions.hinted === request && el('p', 'pairing-prompt-wait', pairingWaitHint()),
      failure !== undefined && buildFailure(failure),
      append(el('div', 'pairing-prompt-actions'), parts.allow, parts.deny),
    );
  }

  async #answer(request: string, allow: boolean): Promise<void> {
    this.#live.textContent = '';
    this.#draw();
    try {
      const answer = await novletPairing.answer(request, allow);
      if (!answer.ok) this.#failures.set(request, pairingAnswerFailed(answer.message));
    } catch (error) {
      this.#failures.set(request, pairingAnswerFailed(errorText(error)));
    }
  }

  #waitHintChanged(): void {
    this.#live.textContent = this.#questions.hinted === null ? '' : pairingWaitHint();
    this.#draw();
  }

  #focusFirst(): void {
    this.#root.querySelector<HTMLElement>('.pairing-prompt-body')?.focus({ preventScroll: true });
  }
}

/** The strip by which the window is dragged. */
function buildBar(): HTMLElement {
  const button = el('button', 'pairing-prompt-x');
  button.type = 'button';
  button.ariaLabel = t({ de: 'Schließen', en: 'Close' });
  button.title = t({
    de: 'Schließen – die Anfrage bleibt unter Koppeln',
    en: 'Close – the question stays under Pairing',
  });
  const cross = svgEl('svg', { viewBox: '0 0 24 24', 'aria-hidden': 'true', class: 'icon' });
  button.append(append(cross, svgEl('path', { d: 'M6.5 6.5l11 11M17.5 6.5l-11 11' })));
  button.addEventListener('click', close);

  const bar = el('header', 'pairing-prompt-bar');
  bar.dataset['windowDrag'] = '';
  const caption = el('span', '', t({ de: 'Orvane Novlet · Koppeln', en: 'Orvane Novlet · Pairing' }));
  return append(bar, caption, button);
}

function buildFailure(text: string): HTMLElement {
  const line = el('p', 'pairing-prompt-error', text);
  line.role = 'alert';
  return line;
}

function close(): void {
  novletPairing.close().catch(() => {
    // The window stays; there is nothing else to do about it here.
  });
}
