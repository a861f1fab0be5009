import type { UiNote } from '../../../../../shared/bridge/day.js';
import { formatClock, formatDuration } from '../../../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../../../shared/i18n/texts.js';
import { canEndNote } from '../../../../../shared/model/notes.js';
import { append, el, markedEl } from '../../../../shared/elements.js';
import { attachHint } from '../../../../shared/tooltip.js';
import { noteContext, noteFirstLine, noteRangeText } from '../../notes.js';
import type { PanelDraw } from '../section.js';
import { actionButton, cancelButton, noteFocusKey, noteIcon } from './noteButtons.js';
import { nowEnd } from './noteEdit.js';

const FINISH: BilingualText = { de: 'Beenden', en: 'End' };
const DELETE: BilingualText = { de: 'Löschen', en: 'Delete' };

/** The buttons over the corner of a row. */
const ROW_BUTTONS = {
  finish: { icon: 'stop', label: FINISH, name: { de: 'Notiz beenden:', en: 'End note:' } },
  edit: { icon: 'pen', label: { de: 'Bearbeiten', en: 'Edit' }, name: { de: 'Notiz bearbeiten:', en: 'Edit note:' } },
  delete: { icon: 'trash', label: DELETE, name: { de: 'Notiz löschen:', en: 'Delete note:' } },
} as const;

export interface RowState {
  readonly isRunning: boolean;
  /** The row asks whether to delete its note. */
  readonly isAsking: boolean;
  readonly isBusy: boolean;
  /** Open in this row. */
  readonly endLine: HTMLElement | null;
}

/** What the buttons of one row do. */
export interface RowListener {
  /** Opens the end line, or closes it. */
  finish(): void;
  finishNow(): void;
  edit(): void;
  /** Asks first. */
  delete(): void;
  confirmDelete(): void;
  cancelDelete(): void;
}

export interface NoteRow {
  readonly element: HTMLElement;
  /** Sets the times of a running note anew. */
  readonly refreshClock: (() => void) | null;
}

export function noteRow(draw: PanelDraw, note: UiNote, state: RowState, listener: RowListener): NoteRow {
  const { searchTerms } = draw.view;
  const clock = state.isRunning ? runningClock(draw, note, state, listener) : null;
  const context = noteContext(draw.model.legend, note.workspace);
  const element = el('div', state.isRunning ? 'note-row is-running' : 'note-row');
  element.dataset['noteId'] = note.id;
  element.style.setProperty('--c', context.colour);
  const head = append(
    el('div', 'note-row-head'),
    el('span', 'note-row-time', noteRangeText(note)),
    clock?.label,
    note.noEnd && el('span', 'note-row-noend', t({ de: 'ohne Dauer', en: 'no duration' })),
    context.key !== null &&
      append(
        el('span', 'note-row-context'),
        el('span', 'swatch window-key'),
        markedEl('span', '', context.label, searchTerms),
      ),
  );
  append(
    element,
    head,
    markedEl('p', 'note-row-text is-selectable', note.text, searchTerms),
    clock?.button,
    state.endLine ?? (state.isAsking ? question(note, state, listener) : rowButtons(note, state, listener)),
  );
  return { element, refreshClock: clock?.refresh ?? null };
}

function rowButtons(note: UiNote, { isRunning }: RowState, listener: RowListener): HTMLElement {
  const button = (action: keyof typeof ROW_BUTTONS) => {
    const { icon, label, name } = ROW_BUTTONS[action];
    const element = actionButton(note, action, 'note-action', '', listener[action]);
    element.ariaLabel = `${t(name)} ${noteFirstLine(note)}`;
    return append(element, noteIcon(icon), t(label));
  };
  const canFinish = canEndNote(note) && !isRunning;
  return append(
    el('div', 'note-row-actions is-corner'),
    canFinish && button('finish'),
    button('edit'),
    button('delete'),
  );
}

function question(note: UiNote, { isBusy }: RowState, listener: RowListener): HTMLElement {
  const line = el('div', 'note-row-actions is-asking actions');
  const confirm = actionButton(note, 'confirm-delete', 'btn btn-danger', t(DELETE), listener.confirmDelete);
  confirm.disabled = isBusy;
  const text = el('span', '', t({ de: 'Notiz löschen?', en: 'Delete this note?' }));
  text.id = 'note-question';
  confirm.setAttribute('aria-describedby', text.id);
  return append(line, text, confirm, cancelButton(line, 'btn', noteFocusKey(note, 'keep'), listener.cancelDelete));
}

/** No timer: the button learns the time whenever the user reaches for it, so it always names what a click saves. */
function runningClock({ view, day }: PanelDraw, note: UiNote, state: RowState, listener: RowListener) {
  const label = el('span', 'note-row-running');
  const text = el('span');
  const now = append(actionButton(note, 'finish-now', 'btn btn-primary', ''), noteIcon('stop'), text);
  now.disabled = state.isBusy;
  const refresh = () => {
    const nowMs = view.nowMs();
    const endMs = nowEnd(day, note, nowMs);
    const at = endMs === null ? null : formatClock(endMs);
    label.textContent = `${t({ de: 'läuft seit', en: 'running for' })} ${formatDuration(nowMs - note.time)}`;
    const caption = t(at === null ? FINISH : { de: `Beenden um ${at}`, en: `End at ${at}` });
    // Replacing the text under a pressed pointer could cost its click.
    if (text.textContent !== caption) text.textContent = caption;
    now.ariaLabel = t(
      at === null
        ? { de: 'Notiz jetzt beenden', en: 'End the note now' }
        : { de: `Notiz jetzt beenden, um ${at}`, en: `End the note now, at ${at}` },
    );
  };
  refresh();
  for (const reach of ['pointerenter', 'focus', 'click']) now.addEventListener(reach, refresh);
  now.addEventListener('click', listener.finishNow);

  const arrow = append(actionButton(note, 'finish', 'btn btn-primary', '', listener.finish), noteIcon('chevron'));
  arrow.ariaLabel = t({ de: 'Andere Uhrzeit oder ohne Dauer', en: 'Another time or no duration' });
  arrow.ariaExpanded = String(state.endLine !== null);
  attachHint(arrow, arrow.ariaLabel);
  return { label, button: append(el('div', 'note-row-finish'), now, arrow), refresh };
}
