import { t } from '../../../../shared/i18n/texts.js';
import { append, el, px } from '../../../shared/elements.js';
import { keyed, keyedButton } from '../../../shared/focusKeys.js';
import { attachHint, hideTooltip } from '../../../shared/tooltip.js';
import { HELP_MIN_BELOW_PX } from '../constants.js';
import type { DayViewHost } from '../contract.js';
import { gitEventIcon } from '../icons.js';
import { noteGlyph } from '../notes.js';
import { readHelpIntroDone, writeHelpIntroDone } from '../storedChoices.js';
import type { RenderCounters } from '../viewState.js';
import { ANCHOR_GAP_PX, announcePopover, placeAt, popoverDialog, roomBelow, topAbove } from './popover.js';
import { LEGEND_SYMBOLS, type LegendSymbol, type LegendSymbolGroup } from './symbolKey.js';

const TITLE = { de: 'Zeichenerklärung', en: 'Key to symbols' };
/** Where the card for newcomers stands: left of the "?", and under it. */
const INTRO_INSET_PX = 14;
const INTRO_GAP_PX = 8;

/** The "?" of the timeline, the key to symbols behind it, and the card that points a newcomer to it once. */
export class SymbolHelp {
  #isIntroDone = readHelpIntroDone();
  /** How far the open key was scrolled, which a draw keeps. */
  #scrolledPx = 0;

  constructor(private readonly view: DayViewHost) {}

  buildButton(): HTMLElement {
    const button = keyedButton('tl-help', '?', 'help', () =>
      this.view.helpOpen ? this.close(false) : this.#open(true),
    );
    button.ariaLabel = t(TITLE);
    announcePopover(button, null);
    attachHint(button, t(TITLE));
    this.view.drawn.helpButton = button;
    return button;
  }

  /** Gives a new draw what stood beside the "?" of the last one. */
  placeAgain(counters: RenderCounters): void {
    if (this.view.helpOpen) this.#open(false);
    else counters['helpIntro'] = this.#placeIntro() ? 1 : 0;
  }

  close(refocus: boolean): void {
    const { drawn } = this.view;
    this.view.helpOpen = false;
    this.#scrolledPx = 0;
    drawn.helpPopover?.remove();
    drawn.helpPopover = null;
    if (drawn.helpButton) announcePopover(drawn.helpButton, null);
    if (refocus) drawn.helpButton?.focus();
  }

  #open(takeFocus: boolean): void {
    const { drawn, panel } = this.view;
    if (!drawn.helpButton) return;
    this.#answerIntro();
    hideTooltip();
    const popover = append(
      keyed(popoverDialog('legend-help', t(TITLE)), 'help-key'),
      el('div', 'legend-help-title', t(TITLE)),
      append(el('div', 'legend-symbols'), ...LEGEND_SYMBOLS.map(symbolGroup)),
    );
    popover.tabIndex = -1;
    panel.append(popover);
    this.view.helpOpen = true;
    drawn.helpPopover = popover;
    announcePopover(drawn.helpButton, popover);
    placeKey(popover, drawn.helpButton.getBoundingClientRect());
    popover.scrollTop = this.#scrolledPx;
    popover.addEventListener('scroll', () => {
      this.#scrolledPx = popover.scrollTop;
    });
    if (takeFocus) popover.focus();
  }

  /** Answers whether the card stands. */
  #placeIntro(): boolean {
    const { drawn, panel } = this.view;
    if (this.#isIntroDone || !drawn.helpButton) return false;
    const anchor = drawn.helpButton.getBoundingClientRect();
    if (anchor.width === 0 || anchor.height === 0) return false;
    const card = this.#buildIntro();
    const top = anchor.bottom + INTRO_GAP_PX;
    panel.append(card);
    if (card.offsetHeight > roomBelow(top)) {
      card.remove();
      return false;
    }
    const left = placeAt(card, anchor.left - INTRO_INSET_PX, top);
    card.style.setProperty('--arrow-left', px(Math.round(anchor.left + anchor.width / 2 - left)));
    drawn.helpIntro = card;
    return true;
  }

  #buildIntro(): HTMLElement {
    const text = t({
      de: 'Jede Spalte ist eine Quelle: Anwesenheit, Fenster, Git, Dateien … Was Farben, Balken und Zeichen bedeuten, steht in der Zeichenerklärung hinter dem „?“.',
      en: 'Every column is one source: presence, windows, git, files … What the colours, bars and marks mean is in the key to symbols behind the “?”.',
    });
    const openText = t({ de: 'Zeichenerklärung öffnen', en: 'Open the key' });
    const open = keyedButton('btn btn-primary help-intro-open', openText, 'help-intro-open', () => this.#open(true));
    const hide = keyedButton(
      'btn btn-link help-intro-hide',
      t({ de: 'Ausblenden', en: 'Hide' }),
      'help-intro-hide',
      () => {
        this.#answerIntro();
        this.view.drawn.helpButton?.focus();
      },
    );
    const card = append(
      el('div', 'help-intro'),
      el('div', 'help-intro-title', t({ de: 'Neu in der Tagesansicht?', en: 'New to the day view?' })),
      el('p', 'help-intro-text', text),
      append(el('div', 'actions help-intro-actions'), open, hide),
    );
    card.role = 'region';
    card.ariaLabel = t({ de: 'Tipp zur Zeichenerklärung', en: 'Tip about the key to symbols' });
    return card;
  }

  #answerIntro(): void {
    const { drawn } = this.view;
    if (!this.#isIntroDone) writeHelpIntroDone();
    this.#isIntroDone = true;
    drawn.helpIntro?.remove();
    drawn.helpIntro = null;
  }
}

function symbolGroup({ key, title, symbols }: LegendSymbolGroup): HTMLElement {
  const group = el('div', `legend-symbol-group is-${key}`);
  return append(group, el('div', 'legend-symbol-title', title), ...symbols.map(symbolRow));
}

function symbolRow({ mark, label, colour, note, gitEvent }: LegendSymbol): HTMLElement {
  const drawing = append(el('span', mark), note && noteGlyph(), gitEvent && gitEventIcon(gitEvent));
  if (colour !== undefined) drawing.style.setProperty('--c', colour);
  return append(
    el('div', 'legend-symbol'),
    append(el('span', 'legend-symbol-mark'), drawing),
    el('span', 'legend-symbol-label', label),
  );
}

/** Under the "?" wherever enough of it shows there; the rest scrolls. */
function placeKey(popover: HTMLElement, anchor: DOMRect): void {
  const below = anchor.bottom + ANCHOR_GAP_PX;
  const room = roomBelow(below);
  const fits = popover.offsetHeight <= room;
  const isBelow = fits || room >= HELP_MIN_BELOW_PX;
  if (isBelow && !fits) popover.style.maxHeight = px(Math.floor(room));
  placeAt(popover, anchor.right - popover.offsetWidth, isBelow ? below : topAbove(anchor, popover));
}
