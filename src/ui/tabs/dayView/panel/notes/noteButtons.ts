import type { UiNote } from '../../../../../shared/bridge/day.js';
import { t } from '../../../../../shared/i18n/texts.js';
import { append, svgEl } from '../../../../shared/elements.js';
import { keyedButton } from '../../../../shared/focusKeys.js';

/** Strokes on a grid of 16 by 16. */
const ICONS = {
  pen: 'M2.75 13.25l.6-2.9 7.4-7.4a1.1 1.1 0 0 1 1.6 0l.7.7a1.1 1.1 0 0 1 0 1.6l-7.4 7.4zM9.6 4.1l2.3 2.3',
  trash: 'M2.75 4.5h10.5M6.25 4.5V2.75h3.5V4.5M4.25 4.5l.5 8.75h6.5l.5-8.75M6.75 7v3.75M9.25 7v3.75',
  stop: 'M4 4h8v8H4z',
  chevron: 'M4 6.25l4 4 4-4',
} as const;

export type NoteAction = 'edit' | 'delete' | 'confirm-delete' | 'finish' | 'finish-now' | 'finish-at' | 'no-end';

/** By which a control of a note gets the focus back after a draw. */
export function noteFocusKey({ id }: UiNote, control: string): string {
  return `note:${id}:${control}`;
}

export function actionButton(
  note: UiNote,
  action: NoteAction,
  className: string,
  label: string,
  press?: () => void,
): HTMLButtonElement {
  const button = keyedButton(className, label, noteFocusKey(note, action), press);
  button.dataset['noteAction'] = action;
  return button;
}

/** Escape anywhere in `around` does the same and goes no further: the day view would take the selection away. */
export function cancelButton(
  around: HTMLElement,
  className: string,
  focusKey: string,
  cancel: () => void,
): HTMLElement {
  around.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    if (!event.isComposing) cancel();
  });
  return keyedButton(className, t({ de: 'Abbrechen', en: 'Cancel' }), focusKey, cancel);
}

export function noteIcon(name: keyof typeof ICONS): SVGSVGElement {
  const icon = svgEl('svg', { class: `note-icon is-${name}`, viewBox: '0 0 16 16', 'aria-hidden': 'true' });
  return append(icon, svgEl('path', { d: ICONS[name] }));
}
