import { el, px } from '../../../shared/elements.js';

// What the legend lays over the day. It stands fixed in the window, because the timeline would cut it off.

const WINDOW_MARGIN_PX = 8;
/** Between a button and its popover. */
export const ANCHOR_GAP_PX = 6;

/** Its class is its id as well. */
export function popoverDialog(id: string, name: string): HTMLElement {
  const dialog = el('div', id);
  dialog.id = id;
  dialog.role = 'dialog';
  dialog.ariaLabel = name;
  return dialog;
}

/** Tells assistive technology which popover of a button is open; null for none. */
export function announcePopover(button: HTMLElement, popover: HTMLElement | null): void {
  button.ariaHasPopup = 'dialog';
  button.ariaExpanded = String(popover !== null);
  if (popover) button.setAttribute('aria-controls', popover.id);
  else button.removeAttribute('aria-controls');
}

/** As near to that left edge as the window allows; answers the edge that it got. */
export function placeAt(popover: HTMLElement, wantedLeft: number, top: number): number {
  const left = Math.max(WINDOW_MARGIN_PX, Math.min(wantedLeft, innerWidth - popover.offsetWidth - WINDOW_MARGIN_PX));
  popover.style.left = px(Math.round(left));
  popover.style.top = px(Math.round(top));
  return left;
}

export function roomBelow(top: number): number {
  return innerHeight - top - WINDOW_MARGIN_PX;
}

/** The upper edge of a popover that stands above its button. */
export function topAbove(anchor: DOMRect, popover: HTMLElement): number {
  return Math.max(WINDOW_MARGIN_PX, anchor.top - popover.offsetHeight - ANCHOR_GAP_PX);
}
