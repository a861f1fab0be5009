import { setTimeout as wait } from 'node:timers/promises';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import { toTimeInputValue } from '../../../../shared/notes/noteTimes.js';
import { type EndPicker, NOTES_PANEL_SCRIPTS, rowSelector } from '../../../../shared/sweep/areas/notesPanel.js';
import { eventually } from '../eventually.js';
import type { Sweep } from '../sweep.js';
import { FIXTURE_NOTE_TEXTS } from '../syntheticDay/facts.js';
import type { FixtureNotes } from '../syntheticDay/seed.js';
import { clockOfMinutes, json } from '../wording.js';
import { minutesUntilEnd, StoredNotes } from './storedNotes.js';

const MORNING_END_MINUTES = 9 * 60 + 30;
const EDITED_END_MINUTES = 17 * 60 + 10;
const EDITED_TEXT = FIXTURE_NOTE_TEXTS[4];
const WIDEST_TEXT_GAP_PX = 24;
/** What has to be left of a minute for a note to be saved and clicked in it. */
const MINUTE_RESERVE_MS = 8000;

const action = (name: string) => `[data-note-action="${name}"]`;
const ARROW = `.note-row-finish ${action('finish')}`;
const FINISH_NOW = `.note-row-finish ${action('finish-now')}`;

interface NotesPanelCheck {
  rows: number;
  finished: { readonly morningEndMinutes: number | null; readonly eveningEndMinutes: number | null } | null;
  noEnd: boolean;
  edited: { readonly text: string; readonly endMinutes: number | null } | null;
  deleted: boolean;
  fallbacks: { readonly refused: EndPicker | null; readonly tooEarly: EndPicker | null } | null;
}

/** Changes the notes of the day for good: the morning's is ended, the evening's deleted. */
export async function probeNotesPanel(sweep: Sweep): Promise<NotesPanelCheck | null> {
  const { fixtureNotes } = sweep.stage;
  return fixtureNotes && new NotesPanelProbe(sweep, fixtureNotes).run();
}

/** A step answers false when a control was missing that the next ones need. */
class NotesPanelProbe {
  readonly #check: NotesPanelCheck = {
    rows: 0,
    finished: null,
    noEnd: false,
    edited: null,
    deleted: false,
    fallbacks: null,
  };
  readonly #notes: StoredNotes;
  readonly #page;

  constructor(
    private readonly sweep: Sweep,
    private readonly ids: FixtureNotes,
  ) {
    this.#notes = new StoredNotes(sweep.stage);
    this.#page = sweep.scripts(NOTES_PANEL_SCRIPTS);
  }

  async run(): Promise<NotesPanelCheck> {
    await this.#checkRows();
    if ((await this.#leaveWithoutDuration()) && (await this.#giveEndAfterAll()) && (await this.#endRunningNote())) {
      this.#check.fallbacks = { refused: await this.#endVanishedNote(), tooEarly: await this.#endTooEarly() };
      if (await this.#edit()) await this.#delete();
    }
    return this.#check;
  }

  async #checkRows(): Promise<void> {
    const { morning, evening } = this.ids;
    await this.sweep.openTab('heute');
    await this.sweep.page.click('.notesbox.is-closed .pane-band-toggle');
    const rows = (await this.#page.count('.notesbox .note-row')) ?? 0;
    this.#check.rows = rows;
    this.#expect(rows === 3, `${rows} rows instead of the three notes of the fixture`);
    const open = await this.#page.openNotes(evening, morning);
    this.#expect(
      open?.running && open.finishNow && open.morningFinish && open.finishCount === 2,
      `the open notes offer "Beenden" as ${json(open)}`,
    );
    const layout = await this.#page.runningLayout(evening);
    this.#expect(
      layout && !layout.overlap && layout.textGap <= WIDEST_TEXT_GAP_PX,
      `the buttons of the running note lie as ${json(layout)}`,
    );
  }

  async #leaveWithoutDuration(): Promise<boolean> {
    const id = this.ids.morning;
    if (!(await this.#press(id, action('finish'), 'the morning note has no "Beenden"'))) return false;
    const noOffer = '"Beenden" of the morning note offers no "Ohne Dauer lassen"';
    if (!(await this.#press(id, `.note-pick ${action('no-end')}`, noOffer))) return false;
    await this.#formCloses();
    const note = await this.#notes.get(id);
    const row = { marked: await this.#has(id, '.note-row-noend'), finish: await this.#has(id, action('finish')) };
    this.#check.noEnd = this.#expect(
      note?.noEnd && note.endMs === null && row.marked && !row.finish,
      `"Ohne Dauer lassen" left ${json({ note, ...row })}`,
    );
    return true;
  }

  async #giveEndAfterAll(): Promise<boolean> {
    const id = this.ids.morning;
    if (!(await this.#press(id, action('edit'), 'the morning note has no "Bearbeiten"'))) return false;
    const isSent = this.#expect(
      await this.#page.giveEnd(id, clockOfMinutes(MORNING_END_MINUTES)),
      'the edit form of a note "ohne Dauer" has no ticked "Ohne Dauer" with the end hidden, or hides Speichern',
    );
    if (!isSent) return false;
    await this.#formCloses();
    this.#expect((await this.#notes.get(id))?.noEnd === false, 'an end from "Bearbeiten" kept "Ohne Dauer"');
    return true;
  }

  async #endRunningNote(): Promise<boolean> {
    const { morning, evening } = this.ids;
    if (!(await this.#press(evening, ARROW, 'the running note has no arrow next to "Beenden"'))) return false;
    this.#expect(
      await this.#has(evening, '.note-pick [data-note-field="end"]'),
      'the arrow of the running note opened no "Ende um"',
    );
    await this.sweep.capture('heute-notiz-beenden', 'heute-notiz-bearbeiten');
    const minute = (this.#notes.minuteMs - this.sweep.stage.dayStartMs) / MINUTE_MS;
    if (!(await this.#press(evening, FINISH_NOW, 'the running note has no "Beenden" for now'))) return false;
    await eventually(async () => !(await this.#has(evening, FINISH_NOW)));

    const [morningEndMinutes, eveningEndMinutes] = [await this.#endMinutes(morning), await this.#endMinutes(evening)];
    const finished = { morningEndMinutes, eveningEndMinutes };
    this.#check.finished = finished;
    this.#expect(morningEndMinutes === MORNING_END_MINUTES, `the end 09:30 from "Bearbeiten" saved ${json(finished)}`);
    this.#expect(
      eveningEndMinutes !== null && Math.abs(eveningEndMinutes - minute) <= 1,
      `"Beenden" now at minute ${minute} saved ${json(finished)}`,
    );
    this.#expect(
      (await this.#page.count(`.notesbox ${action('finish')}`)) === 0,
      'a note with an end still offers "Beenden"',
    );
    return true;
  }

  /** The main process refuses the end of a note that was deleted behind the panel's back. */
  async #endVanishedNote(): Promise<EndPicker | null> {
    const minuteMs = await this.#minuteWithReserve();
    const id = await this.#showNew(minuteMs - 5 * MINUTE_MS, 'Probe: verschwindet vor dem Beenden');
    await this.#notes.delete(id);
    const expected = toTimeInputValue(minuteMs);
    return this.#fallBack(id, 'the probe note that goes away is not the running one', (picker) =>
      this.#expect(
        picker?.end === expected && picker.error !== '' && picker.focused,
        `a refused end opened "Ende um" as ${json(picker)} instead of ${expected}`,
      ),
    );
  }

  async #endTooEarly(): Promise<EndPicker | null> {
    const id = await this.#showNew(await this.#minuteWithReserve(), 'Probe: gerade begonnen');
    return this.#fallBack(id, 'the probe note of this minute is not the running one', (picker) =>
      this.#expect(
        picker?.error.includes('volle Minute') && picker.focused,
        `"Beenden" in the first minute opened "Ende um" as ${json(picker)}`,
      ),
    );
  }

  /** Ends a note that cannot be ended now, has the line that opens instead judged, and takes the note away. */
  async #fallBack(id: string, notRunning: string, judge: (picker: EndPicker | null) => void) {
    let picker: EndPicker | null = null;
    if (await this.#press(id, FINISH_NOW, notRunning)) {
      picker = await this.#page.endPicker(id);
      judge(picker);
      await this.sweep.page.click(rowSelector(id, '.note-pick .note-link.is-quiet'));
    }
    await this.#notes.delete(id);
    await this.#reload();
    return picker;
  }

  async #edit(): Promise<boolean> {
    const id = this.ids.evening;
    if (!(await this.#press(id, action('edit'), 'the evening note has no "Bearbeiten"'))) return false;
    await this.sweep.capture('heute-notiz-bearbeiten', 'heute-notiz-bearbeiten');
    const isSent = await this.#page.rewrite(id, EDITED_TEXT, clockOfMinutes(EDITED_END_MINUTES));
    if (!this.#expect(isSent, '"Bearbeiten" did not open the form')) return false;
    await this.#formCloses();
    const note = await this.#notes.get(id);
    const edited = note && { text: note.text, endMinutes: await this.#endMinutes(id) };
    this.#check.edited = edited;
    this.#expect(
      edited?.text === EDITED_TEXT && edited.endMinutes === EDITED_END_MINUTES,
      `the edit saved ${json(edited)}`,
    );
    return true;
  }

  async #delete(): Promise<void> {
    const id = this.ids.evening;
    if (!(await this.#press(id, action('delete'), 'the evening note has no "Löschen"'))) return;
    await this.sweep.page.painted();
    this.#expect(await this.#notes.get(id), '"Löschen" deleted without asking');
    if (!(await this.#press(id, action('confirm-delete'), '"Löschen" did not ask in the row'))) return;
    this.#check.deleted = this.#expect(
      await eventually(async () => (await this.#notes.get(id)) === null),
      'the confirmed delete left the note in the store',
    );
  }

  /** The begin of a minute that will not turn between a save and its click. */
  async #minuteWithReserve(): Promise<number> {
    const leftMs = this.#notes.minuteMs + MINUTE_MS - this.sweep.stage.clock.now();
    // A note runs only once its begin has passed, so not in the very first moment either.
    if (leftMs < MINUTE_RESERVE_MS) await wait(leftMs + 100);
    return this.#notes.minuteMs;
  }

  async #showNew(time: number, text: string): Promise<string> {
    const id = await this.#notes.begin(time, text);
    await this.#reload();
    await this.sweep.waitFor(rowSelector(id));
    return id;
  }

  #reload(): Promise<boolean> {
    return this.sweep.actOnDay(() => this.sweep.push('tracker:notes-changed', null));
  }

  /** It does so with the answer to its request. */
  #formCloses(): Promise<boolean> {
    return this.sweep.waitFor('.notesbox:not(:has(form))');
  }

  async #endMinutes(id: string): Promise<number | null> {
    return minutesUntilEnd(await this.#notes.get(id), this.sweep.stage.dayStartMs);
  }

  async #has(id: string, selector: string): Promise<boolean> {
    return Boolean(await this.#page.count(rowSelector(id, selector)));
  }

  async #press(id: string, control: string, whenMissing: string): Promise<boolean> {
    return this.#expect(await this.sweep.page.click(rowSelector(id, control)), whenMissing);
  }

  #expect(holds: unknown, line: string): boolean {
    return this.sweep.expectInTurn([[holds, `notes panel: ${line}`]]);
  }
}
