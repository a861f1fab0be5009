import { t } from '../../shared/i18n/texts.js';
import { el } from './elements.js';
import { attachHint } from './tooltip.js';

/** The narrowest right panel. */
export const PANEL_WIDTH_MIN = 320;
/** One arrow key on the splitter; four times as much with Shift. */
const PANEL_WIDTH_STEP = 16;

export interface PaneSplitterOptions {
  /** Announced only: the caller bounds every width it is handed. */
  readonly minWidth?: number;
  /** Name and explanation, where the panel has its own. */
  readonly label?: string;
  readonly hint?: string;
  /** The width the panel shows now. */
  widthOf(): number;
  /** The pointer is dragging; nothing is remembered yet. */
  preview(width: number): void;
  /** A finished change; null for the automatic width. */
  commit(width: number | null): void;
}

/**
 * The left edge of a right panel, by which the panel is made wider or narrower. The caller sets `aria-valuenow` to the
 * width it shows.
 */
export function buildPaneSplitter({
  minWidth = PANEL_WIDTH_MIN,
  label = t({ de: 'Breite des rechten Bereichs', en: 'Width of the right pane' }),
  hint = t({
    de: 'Ziehen oder Pfeiltasten: Breite des Bereichs\nDoppelklick: automatische Breite',
    en: 'Drag or arrow keys: width of the pane\nDouble-click: automatic width',
  }),
  widthOf,
  preview,
  commit,
}: PaneSplitterOptions) {
  const splitter = el('div', 'draft-splitter');
  splitter.tabIndex = 0;
  splitter.role = 'separator';
  splitter.ariaOrientation = 'vertical';
  splitter.ariaLabel = label;
  splitter.ariaValueMin = String(minWidth);
  attachHint(splitter, hint);

  splitter.addEventListener('pointerdown', (press) => {
    if (press.button !== 0) return;
    press.preventDefault();
    splitter.setPointerCapture(press.pointerId);
    splitter.classList.add('is-dragging');
    const startWidth = widthOf();
    // The panel lies on the right: pulling its edge to the left widens it.
    const widthAt = ({ clientX }: PointerEvent) => startWidth + press.clientX - clientX;
    const drag = new AbortController();
    let isMoved = false;
    const end = (event: PointerEvent) => {
      drag.abort();
      splitter.classList.remove('is-dragging');
      if (isMoved) commit(widthAt(event));
    };
    splitter.addEventListener(
      'pointermove',
      (event) => {
        isMoved = true;
        preview(widthAt(event));
      },
      drag,
    );
    splitter.addEventListener('pointerup', end, drag);
    splitter.addEventListener('pointercancel', end, drag);
  });

  splitter.addEventListener('dblclick', () => commit(null));

  splitter.addEventListener('keydown', (event) => {
    const step = event.shiftKey ? 4 * PANEL_WIDTH_STEP : PANEL_WIDTH_STEP;
    if (event.key === 'ArrowLeft') commit(widthOf() + step);
    else if (event.key === 'ArrowRight') commit(widthOf() - step);
    else if (event.key === 'Home') commit(null);
    else return;
    event.preventDefault();
  });

  return splitter;
}
