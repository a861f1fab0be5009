import type { EmptyHint } from '../../../shared/day/emptyHint.js';
import { append, el } from '../../shared/elements.js';
import { attachHint } from '../../shared/tooltip.js';

/** Opens a section of the settings; null where nobody can. */
type OpenSettings = ((section: string) => void) | null;

/** What an empty track says at its top: a way into the settings where they would change it, else a note. */
export function trackEmptyNote(hint: EmptyHint, openSettings: OpenSettings, extraClass = ''): HTMLElement {
  const classes = `track-empty is-${hint.state} ${extraClass}`.trim();
  const action = settingsAction(hint, openSettings);
  if (!action) {
    const note = el('div', classes, hint.short);
    note.role = 'note';
    note.ariaLabel = hint.text;
    attachHint(note, hint.text);
    return note;
  }
  const button = settingsButton(`${classes} is-action`, hint.short, action);
  button.ariaLabel = `${hint.text} ${action.label}`;
  attachHint(button, `${button.ariaLabel}.`);
  return button;
}

/** What an empty section of the right panel says. */
export function emptyHintParagraph(hint: EmptyHint, openSettings: OpenSettings): HTMLElement {
  const action = settingsAction(hint, openSettings);
  return append(
    el('p', `hint empty-hint is-${hint.state}`),
    el('span', 'empty-hint-text', hint.text),
    action && settingsButton('btn-link empty-hint-link', action.label, action),
  );
}

interface SettingsAction {
  readonly label: string;
  readonly section: string;
  readonly open: (section: string) => void;
}

function settingsAction(hint: EmptyHint, open: OpenSettings): SettingsAction | null {
  const { settingsSection: section, actionLabel: label } = hint;
  return section && label && open ? { section, label, open } : null;
}

function settingsButton(className: string, text: string, { section, open }: SettingsAction): HTMLButtonElement {
  const button = el('button', className, text);
  button.type = 'button';
  button.dataset['settingsSection'] = section;
  button.addEventListener('click', (event) => {
    // A click inside a track would also clear the selection.
    event.stopPropagation();
    open(section);
  });
  return button;
}
