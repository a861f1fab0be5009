import { t } from '../../../shared/i18n/texts.js';
import { px } from '../../shared/elements.js';
import { buildPaneSplitter } from '../../shared/paneSplitter.js';
import { readStoredNumber, writeStored } from '../../shared/storage.js';

const DEFAULT_WIDTH = 520;
const MIN_WIDTH = 320;
/** What the rest of the area keeps when the log widens. */
const MAIN_MIN_WIDTH = 420;
/** For a layout that is not on the screen and has no width to share. */
const NO_LIMIT = 100_000;
const STORAGE_KEY = 'ov.pairing.logWidth.v1';

/** How wide the user wants the access log. A narrow window shows less and forgets nothing. */
export class LogWidth {
  #width = readWidth();

  /** Answers the line that changes the width inside that layout. */
  buildSplitter(layout: HTMLElement): HTMLElement {
    const splitter = buildPaneSplitter({
      minWidth: MIN_WIDTH,
      label: t({ de: 'Breite des Zugriffsprotokolls', en: 'Width of the access log' }),
      hint: t({
        de: 'Ziehen oder Pfeiltasten: Breite des Protokolls · Doppelklick: zurücksetzen',
        en: 'Drag or use the arrow keys: width of the log · Double-click: reset',
      }),
      widthOf: () => Math.min(this.#width, maxWidth(layout)),
      preview: (width) => this.#set(layout, width),
      commit: (width) => {
        this.#set(layout, width ?? DEFAULT_WIDTH);
        writeWidth(this.#width);
      },
    });
    splitter.classList.add('pairing-splitter');
    return splitter;
  }

  /** Gives a layout the width. The styles show less where the layout is too narrow for it. */
  applyTo(layout: HTMLElement): void {
    const max = maxWidth(layout);
    layout.style.setProperty('--log-width', px(Math.round(this.#width)));
    const splitter = layout.querySelector('.pairing-splitter');
    if (!splitter) return;
    splitter.ariaValueNow = String(Math.round(Math.min(this.#width, max)));
    splitter.ariaValueMax = String(Math.round(max));
  }

  #set(layout: HTMLElement, width: number): void {
    this.#width = Math.min(Math.max(width, MIN_WIDTH), maxWidth(layout));
    this.applyTo(layout);
  }
}

function maxWidth(layout: HTMLElement): number {
  return layout.clientWidth === 0 ? NO_LIMIT : Math.max(MIN_WIDTH, layout.clientWidth - MAIN_MIN_WIDTH);
}

function readWidth(): number {
  const width = readStoredNumber(STORAGE_KEY) ?? 0;
  return width >= MIN_WIDTH ? width : DEFAULT_WIDTH;
}

function writeWidth(width: number): void {
  writeStored(STORAGE_KEY, String(Math.round(width)));
}
