import { el, px } from '../../../shared/elements.js';
import { AKTIV_TRACK_PX, TIME_COLUMN_PX } from '../constants.js';

// Shows where the keyboard is in the tracks.

const RING_MIN_PX = 12;
const RING_GAP_PX = 3;
/** The room between an entry that was walked to and the edges of what is seen of the axis. */
const SCROLL_MARGIN_PX = 12;

/** The one ring of a timeline. An outline of its own would not show around a bar of one pixel, or under its neighbour. */
export class FocusRing {
  readonly #element = el('div', 'tl-focus-ring');
  #entry: HTMLElement | null = null;

  constructor(private readonly body: HTMLElement) {
    this.#element.hidden = true;
    body.append(this.#element);
  }

  /** Null takes the ring away. */
  surround(entry: HTMLElement | null): void {
    this.#entry = entry;
    this.#element.hidden = true;
    this.follow();
  }

  /** Puts the ring where its entry stands now. It hides while the entry lies under the columns that stick. */
  follow(): void {
    const entry = this.#entry;
    if (!entry) return;
    const origin = this.body.getBoundingClientRect();
    const box = entry.getBoundingClientRect();
    const coveredTo = this.body.querySelector('.tl-col.is-aktiv')?.getBoundingClientRect().right ?? origin.left;
    const width = Math.max(RING_MIN_PX, box.width + 2 * RING_GAP_PX);
    const height = Math.max(RING_MIN_PX, box.height + 2 * RING_GAP_PX);
    const { style } = this.#element;
    style.left = px(box.left - origin.left + (box.width - width) / 2);
    style.top = px(box.top - origin.top + (box.height - height) / 2);
    style.width = px(width);
    style.height = px(height);
    this.#element.hidden = !sticks(entry) && box.right <= coveredTo;
  }
}

/** Scrolls just enough to show the entry beside and under all that sticks; of a tall one, its begin. */
export function reveal(entry: HTMLElement, scroll: HTMLElement, headPx: number): void {
  const frame = scroll.getBoundingClientRect();
  const box = entry.getBoundingClientRect();
  const top = frame.top + headPx + SCROLL_MARGIN_PX;
  const bottom = frame.top + scroll.clientHeight - SCROLL_MARGIN_PX;
  const left = frame.left + TIME_COLUMN_PX + AKTIV_TRACK_PX + SCROLL_MARGIN_PX;
  const right = frame.left + scroll.clientWidth - SCROLL_MARGIN_PX;
  const down = box.top < top || box.height > bottom - top ? box.top - top : Math.max(0, box.bottom - bottom);
  const across = box.left < left ? box.left - left : Math.max(0, box.right - right);
  scroll.scrollBy({ top: down, left: sticks(entry) ? 0 : across, behavior: 'instant' });
}

/** Aktiv stays at the left edge while the other tracks scroll sideways. */
export function sticks(element: HTMLElement): boolean {
  return element.closest('.tl-col.is-aktiv') !== null;
}
