import { focusByKey, focusedKey } from '../../shared/focusKeys.js';

/** What the user had in hand when a drawing came. */
export interface HeldFocus {
  readonly key: string | null;
  readonly typing: { readonly text: string; readonly start: number | null; readonly end: number | null } | null;
}

/** Takes the focus away, which makes a field write what was typed into it, and tells where it was. */
export function takeFocus(root: HTMLElement): HeldFocus {
  const key = focusedKey(root);
  const focused = document.activeElement;
  const field = textField(focused);
  const typing = field && { text: field.value, start: field.selectionStart, end: field.selectionEnd };
  if (focused instanceof HTMLElement && root.contains(focused)) focused.blur();
  return { key, typing };
}

/** False when that control is gone. */
export function giveFocusBack(root: HTMLElement, { key, typing }: HeldFocus): boolean {
  if (!focusByKey(root, key)) return false;
  const field = textField(document.activeElement);
  if (field === null || typing === null) return true;
  // The new field shows "7" for a half-typed "7,".
  field.value = typing.text;
  if (typing.start !== null) field.setSelectionRange(typing.start, typing.end);
  return true;
}

function textField(element: Element | null): HTMLInputElement | HTMLTextAreaElement | null {
  if (element instanceof HTMLTextAreaElement) return element;
  return element instanceof HTMLInputElement && element.type !== 'checkbox' && element.type !== 'radio'
    ? element
    : null;
}
