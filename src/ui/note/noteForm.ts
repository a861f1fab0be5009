import type { NoteWorkspace, UiNoteContext, UiRunningNote } from '../../shared/bridge/noteApi.js';
import { formatDuration } from '../../shared/i18n/formatters.js';
import { noteOutcome } from '../../shared/notes/noteOutcome.js';
import { fromTimeInputValue, toTimeInputValue } from '../../shared/notes/noteTimes.js';
import { append, el } from '../shared/elements.js';
import { isPageBuiltFrom } from '../shared/pageLanguage.js';
import { drawBeginChips } from './beginChips.js';
import { buildNoteControls, type NoteControls } from './noteControls.js';
import { closeRunningText, endAtText, runningSinceText, TEXTS } from './noteTexts.js';
import { type NoteDraft, type Refusal, submissionOf, tooEarlyToEnd } from './submission.js';
import { drawPills } from './workspacePills.js';

/** The focus that follows an opening needs no second look. */
const REFRESH_AFTER_READ_MS = 2_000;
/** Some desktops show a window without the focus. */
const LONGEST_FOCUS_WAIT_MS = 150;

export function startNoteForm(draft: string): void {
  const shell = document.getElementById('note-shell');
  if (shell) new NoteForm(shell).start(draft);
}

/**
 * Takes one note after the other. It is built around a point in time: a note starts there and runs until it is ended,
 * unless it has a begin or no duration. What is typed stays until it is saved or discarded.
 */
export class NoteForm {
  readonly #ui: NoteControls;
  #context = contextOf(Date.now());
  /** How far the clock of the main process, which decides what "now" is, is ahead of ours. */
  #clockLeadMs = 0;
  /** The context that is on its way. */
  #reading: Promise<void> | null = null;
  #readAt = Number.NEGATIVE_INFINITY;
  /** The point was set by hand: a new context leaves it alone. */
  #isAtEdited = false;
  #workspace: NoteWorkspace | null = null;
  #isWorkspaceChosen = false;
  #drawnBreak: number | null | undefined;
  /** The save or end under way. A discard forgets it, and its answer then changes nothing. */
  #submission: symbol | null = null;
  /** The height that the window was asked for. */
  #height = 0;
  /** The keys that opened the window may still be held, and would type here. */
  #mayHoldShortcut = true;

  constructor(shell: HTMLElement) {
    this.#ui = buildNoteControls(shell);
  }

  start(draft: string): void {
    const { closeButton, form, text, at, begin, noEnd, running } = this.#ui;
    text.value = draft;
    text.addEventListener('input', () => {
      this.#keepDraft();
      this.#edited();
    });
    for (const { box } of [noEnd, running.close]) box.addEventListener('change', () => this.#edited());
    begin.addEventListener('input', () => this.#edited());
    at.addEventListener('input', () => {
      this.#isAtEdited = true;
      this.#edited();
    });
    at.addEventListener('blur', () => {
      this.#followClock();
      this.#draw();
    });
    closeButton.addEventListener('click', () => void closeWindow());
    form.addEventListener('submit', (event) => {
      event.preventDefault();
      void this.#submit();
    });
    document.addEventListener('keydown', (event) => this.#onKey(event));
    novletNote.onOpened(() => void this.#open());
    window.addEventListener('focus', () => {
      this.#mayHoldShortcut = true;
      void this.#refresh();
    });
    void this.#open();
  }

  /** The window was opened anew. The keyboard is ready at once; what the moment brings follows. */
  async #open(): Promise<void> {
    const { text } = this.#ui;
    text.focus();
    text.setSelectionRange(text.value.length, text.value.length);
    this.#clearError();
    // Until the answer is there, the last one is the best guess.
    const nowMs = Date.now() + this.#clockLeadMs;
    const isToday = isSameDay(this.#context.nowMs, nowMs);
    this.#adopt({ ...this.#context, nowMs, running: isToday ? this.#context.running : null });
    void this.#followLanguage();
    await this.#read(true);
  }

  /** The window came back to the front as the user had left it; a note may have ended meanwhile. */
  async #refresh(): Promise<void> {
    const isFresh = performance.now() - this.#readAt < REFRESH_AFTER_READ_MS;
    if (this.#submission === null && this.#reading === null && !isFresh) await this.#read(false);
  }

  /** Reads the context. For a new note it also offers the workspaces, with the one in front chosen. */
  async #read(isNewNote: boolean): Promise<void> {
    this.#readAt = performance.now();
    const reading = (isNewNote ? windowIsReady() : Promise.resolve())
      .then(() => novletNote.getContext())
      .catch(() => contextOf(Date.now()))
      .then((context) => {
        // A later opening asked again.
        if (this.#reading !== reading) return;
        this.#reading = null;
        this.#clockLeadMs = context.nowMs - Date.now();
        this.#adopt(context);
        if (isNewNote) this.#offerWorkspaces(context);
      });
    this.#reading = reading;
    await reading;
  }

  #adopt(context: UiNoteContext): void {
    const { at, begin, running } = this.#ui;
    const previous = this.#context;
    this.#context = context;
    const isNewDay = !isSameDay(previous.nowMs, context.nowMs);
    if (isNewDay) {
      // Both were times of the other day.
      this.#isAtEdited = false;
      begin.value = '';
    }
    // The user may be about to type over a part of the field that has the focus.
    if (isNewDay || document.activeElement !== at) this.#followClock();
    if (context.running?.id !== previous.running?.id) running.close.box.checked = true;
    this.#draw();
  }

  #followClock(): void {
    if (!this.#isAtEdited) this.#ui.at.value = toTimeInputValue(this.#context.nowMs);
  }

  #edited(): void {
    this.#clearError();
    this.#draw();
  }

  #onKey(event: KeyboardEvent): void {
    this.#mayHoldShortcut &&= event.repeat;
    if (this.#mayHoldShortcut) {
      event.preventDefault();
      return;
    }
    // While a character is composed, both keys belong to the input method.
    if (event.isComposing) return;
    if (event.key === 'Escape') {
      event.preventDefault();
      void this.#startOver();
    }
    if (event.key !== 'Enter' || event.shiftKey) return;
    const isOnButton = event.target instanceof HTMLButtonElement;
    if (!isOnButton || event.repeat) event.preventDefault();
    if (!isOnButton && !event.repeat) void this.#submit();
  }

  async #submit(): Promise<void> {
    if (this.#submission !== null) return;
    const submission = Symbol('submission');
    this.#submission = submission;
    this.#draw();
    // What Enter does depends on the note that runs now, not on the one of the last opening.
    while (this.#reading !== null) await this.#reading;
    const isDiscarded = () => this.#submission !== submission;
    if (isDiscarded()) return;
    const answer = await this.#send().catch((): Refusal => ({ ok: false, message: TEXTS.notLoaded }));
    if (isDiscarded()) return;
    if (answer.ok) {
      await this.#startOver();
      // What this note changed is then there from the start at the next opening.
      await this.#read(true);
      return;
    }
    this.#submission = null;
    this.#draw();
    this.#showError(answer);
  }

  /** Empties the form and puts the window away. Until it has gone, no key begins anything new. */
  async #startOver(): Promise<void> {
    this.#submission = null;
    const { text, begin, noEnd, running } = this.#ui;
    text.value = '';
    this.#keepDraft();
    // Before the form shrinks: nobody needs to see that, and the window would have to draw it first.
    const closed = closeWindow();
    begin.value = '';
    noEnd.box.checked = false;
    running.close.box.checked = true;
    this.#isAtEdited = false;
    this.#workspace = null;
    this.#isWorkspaceChosen = false;
    this.#edited();
    const closing = Symbol('closing');
    this.#submission = closing;
    await closed;
    if (this.#submission !== closing) return;
    this.#submission = null;
    this.#draw();
  }

  #keepDraft(): void {
    novletNote.keepDraft(this.#ui.text.value).catch(() => {
      // The program quits.
    });
  }

  async #send(): Promise<{ readonly ok: true } | Refusal> {
    const draft = this.#draft();
    const submission = submissionOf(draft);
    if (!submission.ok) return submission;
    const answer = 'end' in submission ? await novletNote.end(submission.end) : await novletNote.save(submission.save);
    const hasEnded = 'end' in submission || draft.closes;
    if (answer.ok && hasEnded) this.#context = { ...this.#context, running: null };
    return answer;
  }

  #draft(): NoteDraft {
    const { text, at: atField, begin, noEnd, running: runningBox } = this.#ui;
    const { running, nowMs } = this.#context;
    const at = readTime(atField, nowMs);
    const hasText = text.value.trim() !== '';
    return {
      running,
      text: text.value,
      hasText,
      at,
      noEnd: noEnd.box.checked,
      beginTyped: begin.value.trim() !== '',
      beginMs: readTime(begin, nowMs),
      closes: hasText && canClose(running, at) && runningBox.close.box.checked,
      workspace: this.#workspace?.key ?? null,
    };
  }

  #draw(): void {
    const ui = this.#ui;
    const draft = this.#draft();
    const { running, at, hasText, closes, beginMs } = draft;
    /** Enter only ends the running note. */
    const endsOnly = running !== null && !hasText;
    const isSaving = this.#submission !== null;

    ui.running.box.hidden = running === null;
    if (running !== null) {
      ui.running.line.textContent = runningSinceText(running.time, at);
      ui.running.text.textContent = running.text;
    }
    ui.running.close.label.hidden = !hasText || !canClose(running, at);
    ui.running.close.words.textContent = at === null ? '' : closeRunningText(at);

    ui.text.placeholder = running === null ? TEXTS.placeholder : TEXTS.placeholderRunning;
    ui.text.readOnly = isSaving;
    ui.now.hidden = this.#isAtEdited || ui.at.value !== toTimeInputValue(this.#context.nowMs);
    ui.noEnd.label.hidden = endsOnly;
    ui.beginRow.hidden = endsOnly || closes || draft.noEnd;
    ui.begin.disabled = ui.beginRow.hidden;
    ui.span.textContent = at !== null && beginMs !== null && beginMs < at ? formatDuration(at - beginMs) : '';
    this.#drawChips(at);
    ui.workspaces.hidden = endsOnly || ui.pills.childElementCount === 0;

    const tooEarly = endsOnly && at !== null ? tooEarlyToEnd(running, at) : null;
    ui.outcome.textContent = tooEarly ?? noteOutcome({ ...draft, runningSince: running?.time ?? null });
    ui.outcome.hidden = ui.outcome.textContent === '';
    ui.save.disabled = isSaving;
    ui.save.textContent = isSaving ? TEXTS.saving : endsOnly ? endAtText(tooEarly === null ? at : null) : TEXTS.save;
    ui.keys.replaceChildren(
      ...(endsOnly
        ? [keyHint('Enter', TEXTS.keyEnd), keyHint('Esc', TEXTS.keyKeep)]
        : [
            keyHint('Enter', closes ? TEXTS.keySaveAndEnd : TEXTS.keySave),
            keyHint(`${TEXTS.shift}+Enter`, TEXTS.keyNewLine),
            keyHint('Esc', TEXTS.keyDiscard),
          ]),
    );
    this.#fit();
  }

  /** Leaves chips that still hold alone: one of them may be under the pointer. */
  #drawChips(at: number | null): void {
    const { backAtMs } = this.#context;
    const breakEnd = backAtMs !== null && at !== null && backAtMs < at ? backAtMs : null;
    if (breakEnd === this.#drawnBreak) return;
    this.#drawnBreak = breakEnd;
    drawBeginChips(this.#ui.chips, breakEnd, (beginFor) => {
      const { at: point } = this.#draft();
      const begin = point === null ? null : beginFor(point);
      if (begin === null) return;
      this.#ui.begin.value = toTimeInputValue(begin);
      this.#edited();
    });
  }

  #offerWorkspaces({ workspaces, foreground }: UiNoteContext): void {
    if (!this.#isWorkspaceChosen) this.#workspace = workspaces.find(({ key }) => key === foreground) ?? null;
    const chosen = this.#workspace;
    // A choice of the last opening is sent, so it has to be seen.
    const isOffered = chosen === null || workspaces.some(({ key }) => key === chosen.key);
    drawPills(this.#ui.pills, isOffered ? workspaces : [...workspaces, chosen], chosen, (workspace) => {
      this.#workspace = workspace;
      this.#isWorkspaceChosen = true;
    });
    this.#draw();
  }

  #showError({ message, field }: Refusal): void {
    const { error, outcome } = this.#ui;
    this.#clearError();
    if (outcome.textContent === message) outcome.hidden = true;
    error.textContent = message;
    error.hidden = false;
    const control = this.#controlOf(field);
    control?.setAttribute('aria-invalid', 'true');
    control?.focus();
    this.#fit();
  }

  #clearError(): void {
    const { error, shell } = this.#ui;
    if (error.hidden) return;
    error.hidden = true;
    error.textContent = '';
    for (const control of shell.querySelectorAll('[aria-invalid]')) control.removeAttribute('aria-invalid');
  }

  #controlOf(field: string | undefined): HTMLElement | undefined {
    const { text, at, begin, noEnd, running } = this.#ui;
    return new Map<string | undefined, HTMLElement>([
      ['text', text],
      ['at', at],
      ['begin', begin],
      ['noEnd', noEnd.box],
      ['closeId', running.close.box],
    ]).get(field);
  }

  /** A changed language reaches an empty form; one with a note in it waits for the next opening. */
  async #followLanguage(): Promise<void> {
    const locale = await novletNote.getLocale().catch(() => null);
    if (locale && !isPageBuiltFrom(locale) && !this.#draft().hasText) location.reload();
  }

  /** Asks for a window as high as the form. Not on the next frame: a hidden window has none, and opens at this size. */
  #fit(): void {
    const height = Math.ceil(this.#ui.shell.getBoundingClientRect().height);
    if (height === this.#height) return;
    this.#height = height;
    novletNote.resize(height).catch(() => {
      // The program quits.
    });
  }
}

/**
 * Settles when the window has the keyboard. Reading the day keeps the main process busy, and would hold up the window
 * that it is about to show.
 */
function windowIsReady(): Promise<void> {
  return new Promise((resolve) => {
    if (document.hasFocus()) {
      resolve();
      return;
    }
    window.addEventListener('focus', () => resolve(), { once: true });
    setTimeout(resolve, LONGEST_FOCUS_WAIT_MS);
  });
}

/** What is known without an answer of the main process. */
function contextOf(nowMs: number): UiNoteContext {
  return { nowMs, platform: '', running: null, workspaces: [], foreground: null, backAtMs: null };
}

function readTime({ value }: HTMLInputElement, dayMs: number): number | null {
  // A missing zero is no mistake.
  return fromTimeInputValue(value.trim().replace(/^\d:/, '0$&'), dayMs);
}

function canClose(running: UiRunningNote | null, at: number | null): boolean {
  return running !== null && at !== null && running.time < at;
}

function isSameDay(firstMs: number, secondMs: number): boolean {
  return new Date(firstMs).toDateString() === new Date(secondMs).toDateString();
}

function keyHint(keys: string, action: string): HTMLSpanElement {
  return append(el('span', 'note-key'), el('kbd', '', keys), ` ${action}`);
}

async function closeWindow(): Promise<void> {
  try {
    await novletNote.close();
  } catch {
    // The program quits and takes the window with it.
  }
}
