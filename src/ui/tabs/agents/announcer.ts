import { formatCount } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import type { BoardCounts } from '../../../shared/taskboard/boardModel.js';
import { el } from '../../shared/elements.js';
import { yourTurnText } from './yourTurn.js';

/** Tells a screen reader what has changed, from a place that no drawing touches. */
export class Announcer {
  readonly #live = el('div', 'sr-only');
  #counts: BoardCounts | null = null;

  constructor(panel: HTMLElement) {
    this.#live.ariaLive = 'polite';
    panel.after(this.#live);
  }

  /** Says each figure that grew. Null while the list fills in, when every session would count as new. */
  counted(counts: BoardCounts | null): void {
    const before = this.#counts;
    this.#counts = counts;
    if (!before || !counts) return;
    const asks = formatCount(counts.asks);
    const parts = [
      counts.you > before.you && yourTurnText(counts.you),
      counts.asks > before.asks && t({ de: `Offene Fragen: ${asks}`, en: `Open questions: ${asks}` }),
    ].filter(Boolean);
    if (parts.length > 0) this.#live.textContent = `${parts.join(', ')}.`;
  }

  /** Emptied first, so that the same sentence is said again. */
  say(text: string): void {
    this.#live.textContent = '';
    requestAnimationFrame(() => {
      this.#live.textContent = text;
    });
  }
}
