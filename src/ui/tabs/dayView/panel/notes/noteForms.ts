import type { UiNote } from '../../../../../shared/bridge/day.js';
import type { NotePatch } from '../../../../../shared/bridge/trackerApi.js';
import { collator, contextDisplayLabel, t } from '../../../../../shared/i18n/texts.js';
import { MAX_NOTE_TEXT_LENGTH } from '../../../../../shared/model/notes.js';
import { NOTE_CONTEXT_KINDS } from '../../../../../shared/notes/contextKinds.js';
import { toTimeInputValue } from '../../../../../shared/notes/noteTimes.js';
import type { LegendModel } from '../../../../shared/dayModel.js';
import { append, checkbox, el, field, select } from '../../../../shared/elements.js';
import { keyed, keyedButton } from '../../../../shared/focusKeys.js';
import { timeInput } from '../../../../shared/timeInput.js';
import { attachHint } from '../../../../shared/tooltip.js';
import { noteContext } from '../../notes.js';
import { actionButton, cancelButton, noteFocusKey } from './noteButtons.js';
import { type FormReading, noteFields, readEdit, readEnd } from './noteEdit.js';

/** An open form. The same element stands in every draw of the box, with all that was typed, its caret and its error. */
export interface NoteForm {
  /** The edit form takes the place of its row; the end line stands inside it. */
  readonly kind: 'edit' | 'finish';
  readonly note: UiNote;
  readonly element: HTMLFormElement;
  focus(): void;
  showError(message: string): void;
  setBusy(isBusy: boolean): void;
}

export interface FormListener {
  send(patch: NotePatch): void;
  cancel(): void;
}

export function editForm(note: UiNote, legend: LegendModel, listener: FormListener): NoteForm {
  const opened = noteFields(note);
  const text = named(note, 'text', el('textarea'));
  text.rows = 3;
  text.maxLength = MAX_NOTE_TEXT_LENGTH;
  text.ariaLabel = t({ de: 'Text der Notiz', en: 'Text of the note' });
  text.value = opened.text;
  const begin = named(note, 'begin', timeInput(opened.begin));
  const end = named(note, 'end', timeInput(opened.end));
  const endField = field(t({ de: 'Ende (optional)', en: 'End (optional)' }), end);
  const noEnd = checkbox(t({ de: 'Ohne Dauer', en: 'No duration' }), opened.noEnd);
  const followNoEnd = () => {
    end.disabled = noEnd.input.checked;
    endField.hidden = noEnd.input.checked;
  };
  followNoEnd();
  named(note, 'noEnd', noEnd.input).addEventListener('change', followNoEnd);
  const workspace = named(note, 'workspace', select(contextOptions(legend, note), opened.workspace));

  const { element, errorLine, showError } = formOf('note-edit', listener, () =>
    readEdit(note, {
      text: text.value,
      begin: begin.value,
      end: end.value,
      noEnd: noEnd.input.checked,
      workspace: workspace.value,
    }),
  );
  element.dataset['noteId'] = note.id;
  element.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey) || event.isComposing) return;
    event.preventDefault();
    element.requestSubmit();
  });
  const save = keyedButton('btn btn-primary', t({ de: 'Speichern', en: 'Save' }), noteFocusKey(note, 'save'));
  save.type = 'submit';
  element.append(
    text,
    append(el('div', 'note-edit-times'), field(t({ de: 'Beginn', en: 'Begin' }), begin), endField, noEnd.row),
    field(t({ de: 'Arbeitsbereich', en: 'Workspace' }), workspace),
    errorLine,
    append(
      el('div', 'note-row-actions actions'),
      save,
      cancelButton(element, 'btn', noteFocusKey(note, 'cancel'), listener.cancel),
      el(
        'span',
        'note-edit-keys',
        t({ de: 'Strg+Enter speichert, Esc bricht ab', en: 'Ctrl+Enter saves, Esc cancels' }),
      ),
    ),
  );
  const setBusy = (isBusy: boolean) => {
    save.disabled = isBusy;
  };
  return { kind: 'edit', note, element, focus: () => text.focus(), showError, setBusy };
}

/** @param filledMs the minute that its field begins with */
export function finishForm(note: UiNote, filledMs: number | null, listener: FormListener): NoteForm {
  const end = named(note, 'end', timeInput(filledMs === null ? '' : toTimeInputValue(filledMs)));
  const { element, errorLine, showError } = formOf('note-pick', listener, () => readEnd(note, end.value, filledMs));
  element.ariaLabel = t({ de: 'Notiz beenden', en: 'End the note' });
  const apply = actionButton(note, 'finish-at', 'btn', t({ de: 'Übernehmen', en: 'Apply' }));
  apply.type = 'submit';
  const leave = t({ de: 'Ohne Dauer lassen', en: 'Leave without a duration' });
  const noEnd = actionButton(note, 'no-end', 'note-link btn-link', leave, () => listener.send({ noEnd: true }));
  attachHint(
    noEnd,
    t({
      de: 'Die Notiz bleibt ein Zeitpunkt: Sie läuft nicht mehr und bietet kein „Beenden“ mehr an. Rückgängig unter „Bearbeiten“.',
      en: 'The note stays a point in time: it no longer runs and offers no “End”. Undo under “Edit”.',
    }),
  );
  element.append(
    append(
      el('div', 'actions'),
      append(el('label', 'note-pick-end'), t({ de: 'Ende um', en: 'End at' }), end),
      apply,
      cancelButton(element, 'note-link is-quiet btn-link', noteFocusKey(note, 'cancel'), listener.cancel),
      noEnd,
    ),
    errorLine,
  );
  const setBusy = (isBusy: boolean) => {
    apply.disabled = isBusy;
    noEnd.disabled = isBusy;
  };
  return { kind: 'finish', note, element, focus: () => end.focus(), showError, setBusy };
}

function formOf(className: string, listener: FormListener, read: () => FormReading) {
  const element = el('form', className);
  element.noValidate = true;
  const errorLine = el('p', 'note-edit-error field-error');
  errorLine.role = 'alert';
  const showError = (message: string) => {
    errorLine.hidden = message === '';
    errorLine.textContent = message;
  };
  showError('');
  element.addEventListener('submit', (event) => {
    event.preventDefault();
    const reading = read();
    if ('error' in reading) showError(t(reading.error));
    else if (Object.keys(reading.patch).length === 0) listener.cancel();
    else listener.send(reading.patch);
  });
  return { element, errorLine, showError };
}

function named<Control extends HTMLElement>(note: UiNote, name: string, control: Control): Control {
  control.dataset['noteField'] = name;
  return keyed(control, noteFocusKey(note, name));
}

/** The contexts of the day that a note can be put on, and its own where the day lacks it. */
function contextOptions(legend: LegendModel, { workspace }: UiNote): { value: string; label: string }[] {
  const labels = new Map<string, string>();
  const offer = (key: string, label: string) => labels.has(key) || labels.set(key, label);
  const takesNotes = ({ kind }: { readonly kind: string }) => NOTE_CONTEXT_KINDS.includes(kind);
  for (const { key, label } of legend.work.entries.filter(takesNotes)) offer(key, contextDisplayLabel(key, label));
  for (const { key } of legend.contexts.entries.filter(takesNotes)) {
    const context = noteContext(legend, key);
    offer(context.key ?? key, context.label);
  }
  if (workspace !== null) offer(workspace, noteContext(legend, workspace).label);
  const options = [...labels].map(([value, label]) => ({ value, label }));
  options.sort((a, b) => collator().compare(a.label, b.label));
  return [{ value: '', label: t({ de: 'Keiner', en: 'None' }) }, ...options];
}
