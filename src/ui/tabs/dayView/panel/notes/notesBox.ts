import type { UiNote } from '../../../../../shared/bridge/day.js';
import type { NotePatch } from '../../../../../shared/bridge/trackerApi.js';
import { matchesQuery } from '../../../../../shared/day/panelSearch.js';
import { intersectsRanges } from '../../../../../shared/day/rangeSelection.js';
import { formatClock, formatCount } from '../../../../../shared/i18n/formatters.js';
import { t } from '../../../../../shared/i18n/texts.js';
import { canEndNote } from '../../../../../shared/model/notes.js';
import { errorText } from '../../../../shared/errorText.js';
import { focusByKey, giveFocus } from '../../../../shared/focusKeys.js';
import { summaryLine } from '../../../../shared/panelBand.js';
import type { DayViewHost } from '../../contract.js';
import { dayNotes, noteContext, noteFirstLine, runningNote } from '../../notes.js';
import type { NotesBoxPart } from '../../parts.js';
import { type EmptyTexts, emptySection, type PanelDraw, type PanelSection } from '../section.js';
import { type NoteAction, noteFocusKey } from './noteButtons.js';
import { noNowReason, nowEnd } from './noteEdit.js';
import { editForm, type FormListener, finishForm, type NoteForm } from './noteForms.js';
import { noteRow, type RowListener } from './noteRow.js';

const EMPTY: EmptyTexts = {
  search: { de: 'Keine Notiz passt zur Suche.', en: 'No note matches the search.' },
  selection: { de: 'Keine Notiz in der Auswahl.', en: 'No note in the selection.' },
  day: 'notes',
};

/** The notes of the day, each changed, ended or deleted in its own row. New ones are written in the note window. */
export class NotesBox implements PanelSection, NotesBoxPart {
  #form: NoteForm | null = null;
  /** The id of the note whose row asks before it is deleted. */
  #confirming: string | null = null;
  /** A request is on its way. */
  #isBusy = false;
  #refreshClock: (() => void) | null = null;

  constructor(private readonly view: DayViewHost) {}

  /** A form that is folded away, hidden by the search or behind the overview holds nothing up. */
  get isEditing(): boolean {
    return this.#form?.element.checkVisibility() ?? false;
  }

  refreshClock(): void {
    this.#refreshClock?.();
  }

  build(draw: PanelDraw): HTMLElement {
    const { view, day, model } = draw;
    const all = dayNotes(day);
    const shown = all.filter(
      ({ time, endMs, text, workspace }) =>
        intersectsRanges({ beginMs: time, endMs: endMs ?? time }, view.selection) &&
        matchesQuery(view.searchTerms, text, noteContext(model.legend, workspace).label),
    );
    this.#keepFormOf(all);
    this.#refreshClock = null;
    draw.counters['notizenPanelRows'] = shown.length;
    const { section, body } = draw.folds.section({
      id: 'notizen',
      name: 'notesbox',
      title: t({ de: 'Notizen', en: 'Notes' }),
      tooltip: t({
        de: 'Deine Notizen dieses Tages, oder der Auswahl. Neue Notizen mit der Tastenkombination oder „Notiz…“ im Infobereich.',
        en: 'Your notes of this day, or of the selection. New notes with the key combination or “Note…” in the tray.',
      }),
      figure: formatCount(shown.length),
      summary: summaryLine(shown.map((note) => `${formatClock(note.time)} ${noteFirstLine(note)}`)),
      hits: shown.length > 0,
    });
    const running = runningNote(day, all, view.nowMs());
    for (const note of shown) body.append(this.#buildRow(draw, note, note === running));
    if (shown.length === 0) body.append(emptySection(draw, EMPTY));
    return section;
  }

  /** A form goes when its note does, or can no longer be ended. */
  #keepFormOf(notes: readonly UiNote[]): void {
    const note = notes.find(({ id }) => id === this.#form?.note.id);
    if (!note || (this.#form?.kind === 'finish' && !canEndNote(note))) this.#form = null;
    this.#form?.setBusy(this.#isBusy);
  }

  #formOf({ id }: UiNote): NoteForm | null {
    return this.#form?.note.id === id ? this.#form : null;
  }

  #buildRow(draw: PanelDraw, note: UiNote, isRunning: boolean): HTMLElement {
    const form = this.#formOf(note);
    if (form?.kind === 'edit') return form.element;
    const isAsking = this.#confirming === note.id;
    const state = { isRunning, isAsking, isBusy: this.#isBusy, endLine: form?.element ?? null };
    const { element, refreshClock } = noteRow(draw, note, state, this.#rowListener(draw, note));
    this.#refreshClock ??= refreshClock;
    return element;
  }

  #rowListener({ view, day, model }: PanelDraw, note: UiNote): RowListener {
    return {
      edit: () => this.#open(editForm(note, model.legend, this.#formListener(note, 'edit'))),
      finish: () => {
        if (this.#formOf(note)) this.#close(note, 'finish');
        else this.#openEndLine(note, nowEnd(day, note, view.nowMs()), '');
      },
      finishNow: () => {
        const nowMs = view.nowMs();
        const endMs = nowEnd(day, note, nowMs);
        if (endMs === null) this.#openEndLine(note, null, t(noNowReason(day, nowMs)));
        else void this.#update(note, { endMs });
      },
      delete: () => {
        this.#confirming = note.id;
        if (this.#form?.kind === 'finish') this.#form = null;
        this.#drawAndFocus(note, 'confirm-delete');
      },
      cancelDelete: () => {
        this.#confirming = null;
        this.#drawAndFocus(note, 'delete');
      },
      confirmDelete: () => void this.#delete(note),
    };
  }

  /** @param opener the button that gets the focus back */
  #formListener(note: UiNote, opener: NoteAction): FormListener {
    return { send: (patch) => void this.#update(note, patch), cancel: () => this.#close(note, opener) };
  }

  #openEndLine(note: UiNote, filledMs: number | null, error: string): void {
    const form = finishForm(note, filledMs, this.#formListener(note, 'finish'));
    this.#open(form);
    form.showError(error);
  }

  #open(form: NoteForm): void {
    this.#form = form;
    this.#confirming = null;
    this.view.rightPanelPart.renderRightPanel({});
    form.focus();
    form.element.scrollIntoView({ block: 'nearest' });
  }

  #close(note: UiNote, opener: NoteAction): void {
    this.#form = null;
    this.#drawAndFocus(note, opener);
  }

  #drawAndFocus(note: UiNote, action: NoteAction): void {
    this.view.rightPanelPart.renderRightPanel({});
    focusByKey(this.view.panel, noteFocusKey(note, action));
  }

  async #update(note: UiNote, patch: NotePatch): Promise<void> {
    if (this.#isBusy) return;
    const form = this.#formOf(note);
    this.#isBusy = true;
    const answer = await tracker
      .updateNote(note.id, patch)
      .catch((failure) => ({ ok: false, message: errorText(failure) }) as const);
    this.#isBusy = false;

    if (answer.ok) {
      // The user may have opened another form meanwhile.
      if (this.#form === form) this.#form = null;
      this.#changeNotes((notes) => notes.map((known) => (known.id === note.id ? answer.value : known)));
      if (!this.#form) focusByKey(this.view.panel, noteFocusKey(note, 'edit'));
    } else {
      this.#showRefusal(note, patch, answer.message, form?.kind === 'edit');
    }
  }

  /** In the form of that note. An end without one opens its line, unless that would throw away what is being typed. */
  #showRefusal(note: UiNote, { endMs = null }: NotePatch, message: string, wasEdit: boolean): void {
    const form = this.#formOf(note);
    if (!form && !wasEdit && this.#form?.kind !== 'edit') {
      this.#openEndLine(note, endMs, message);
      return;
    }
    this.view.rightPanelPart.renderRightPanel({});
    form?.showError(message);
    if (form?.kind === 'finish') form.focus();
  }

  async #delete({ id }: UiNote): Promise<void> {
    if (this.#isBusy) return;
    const { view } = this;
    this.#isBusy = true;
    // A failure says nothing: the day is read again, and shows whether the note is still there.
    const answer = await tracker.deleteNote(id).catch(() => null);
    this.#isBusy = false;
    this.#confirming = null;
    if (answer?.ok) this.#changeNotes((notes) => notes.filter((note) => note.id !== id));
    else view.rightPanelPart.renderRightPanel({});
    giveFocus(view.panel.querySelector<HTMLElement>('.notesbox .pane-band-toggle'));
    if (!answer?.ok && view.visible) await view.load(view.dayKey);
  }

  /** Draws everything: the track shows the notes too. */
  #changeNotes(change: (notes: readonly UiNote[]) => UiNote[]): void {
    const { view } = this;
    view.changeDay({ notes: change(view.day?.notes ?? []) });
    if (view.visible) view.render();
  }
}
