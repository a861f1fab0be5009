import { focusByKey, focusedKey } from '../../shared/focusKeys.js';

/**
 * Notes the focus in the list, and answers what gives it back after a drawing. A tick takes its card away: then the
 * same control of the card that took the place has it, so that one key works through the board.
 */
export function keepListFocus(list: HTMLElement): () => void {
  const key = focusedKey(list);
  if (key === null) return () => {};
  const alike = () => [...list.querySelectorAll<HTMLElement>(`[data-focus^="${key.split(':', 1)[0]}:"]`)];
  const place = alike().findIndex((control) => control.dataset['focus'] === key);
  return () => {
    const successor = alike()[place]?.dataset['focus'] ?? null;
    [key, successor, 'group:done'].some((candidate) => focusByKey(list, candidate));
  };
}
