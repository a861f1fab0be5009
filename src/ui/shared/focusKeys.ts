import { el } from './elements.js';
import { hideTooltip } from './tooltip.js';

// A place that builds its elements anew gives the focus back by the key that a control carries in `data-focus`.

export function keyed<Control extends HTMLElement>(control: Control, focusKey: string): Control {
  control.dataset['focus'] = focusKey;
  return control;
}

export function keyedButton(className: string, text: string, focusKey: string, press?: () => void): HTMLButtonElement {
  const button = keyed(el('button', className, text), focusKey);
  button.type = 'button';
  if (press) button.addEventListener('click', press);
  return button;
}

/** The key of the control inside `root` that has the focus; null for none. */
export function focusedKey(root: Element): string | null {
  const focused = document.activeElement;
  return focused instanceof HTMLElement && root.contains(focused) ? (focused.dataset['focus'] ?? null) : null;
}

/** Focuses the control with that key without scrolling to it. False when there is none. */
export function focusByKey(root: Element, key: string | null): boolean {
  if (key === null) return false;
  // A key may hold recorded text, and not every text survives in a selector.
  const control = [...root.querySelectorAll<HTMLElement>('[data-focus]')].find(
    ({ dataset }) => dataset['focus'] === key,
  );
  giveFocus(control);
  return control !== undefined;
}

/** Focuses without scrolling. Who works with the pointer gets no tooltip of a row that they clicked long ago. */
export function giveFocus(control: HTMLElement | null | undefined): void {
  if (!control) return;
  control.focus({ preventScroll: true });
  if (!control.matches(':focus-visible, :hover')) hideTooltip();
}
