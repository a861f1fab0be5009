import { setTimeout as wait } from 'node:timers/promises';
import { errorText } from '../../../../shared/base/text.js';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import { NOTE_WINDOW_SCRIPTS, type OpenedForm } from '../../../../shared/sweep/areas/noteWindow.js';
import { WORDMARK_SCRIPTS, type Wordmark } from '../../../../shared/sweep/areas/wordmark.js';
import { PAGE_SCRIPTS } from '../../../../shared/sweep/page.js';
import type { ScriptGroup } from '../../../../shared/sweep/scriptGroup.js';
import type { ShellWindow } from '../../../../shell/contract.js';
import { bridgeFile } from '../../../builtFiles.js';
import { registerNoteIpc } from '../../../channels/noteChannels.js';
import { NOTE_URL, NoteWindow } from '../../../noteWindow.js';
import { TAB_TIMEOUT_MS } from '../constants.js';
import { eventually } from '../eventually.js';
import { consoleListener } from '../stage.js';
import type { Sweep } from '../sweep.js';
import { timesOf } from '../syntheticDay/dayGrid.js';
import { json } from '../wording.js';
import { minutesUntilEnd, StoredNotes } from './storedNotes.js';

/** The check finds its notes by their texts. */
const TEXTS = {
  open: 'Telefonat mit Frau Lindner: Schnittstelle kommt als CSV statt XML',
  pictured: 'Angebot für den Lager-Import an Frau Lindner geschickt, CSV-Variante',
  withBegin: 'Daily, Release-Termin verschoben',
  closed: 'Lager-Import: CSV-Variante bauen',
  closing: 'Angebot geschickt',
  point: 'Rückruf von Frau Lindner, sie kommt morgen',
};
/** With a real minus sign. */
const CHIP = '−30 min';
const CHIP_MINUTES = 30;
const CLOSED_MINUTES = 10;
/** The form reads nothing on a focus within two seconds of its last reading. */
const STALE_AFTER_MS = 2100;

interface NoteWindowCheck {
  opened: (OpenedForm & { readonly wordmark: Wordmark | null }) | null;
  spanMinutes: number | null;
  endedMinutes: number | null;
  closedMinutes: number | null;
  hiddenAfterSave: boolean;
  noEndSaved: boolean;
  refreshedOnFocus: boolean;
  readonly screenshots: string[];
}

/** Uses the real note window as the shortcut is used. The notes that it writes stay. */
export function probeNoteWindow(sweep: Sweep): Promise<NoteWindowCheck> {
  return new NoteWindowProbe(sweep).run();
}

class NoteWindowProbe {
  readonly #check: NoteWindowCheck = {
    opened: null,
    spanMinutes: null,
    endedMinutes: null,
    closedMinutes: null,
    hiddenAfterSave: false,
    noEndSaved: false,
    refreshedOnFocus: false,
    screenshots: [],
  };
  readonly #notes: StoredNotes;
  readonly #noteWindow: NoteWindow;
  readonly #form;
  #window: ShellWindow | null = null;
  #hides = 0;

  constructor(private readonly sweep: Sweep) {
    const { shell, consoleProblems } = sweep.stage;
    this.#notes = new StoredNotes(sweep.stage);
    this.#form = this.#scripts(NOTE_WINDOW_SCRIPTS);
    this.#noteWindow = new NoteWindow({
      shell,
      bridge: bridgeFile('note'),
      headless: true,
      onConsoleMessage: consoleListener(consoleProblems, 'note window '),
      onGone: (reason) => sweep.fail(reason),
    });
  }

  async run(): Promise<NoteWindowCheck> {
    const removeChannels = this.#registerChannels();
    try {
      // A check of the main window that broke off has left some.
      await this.#notes.endRunning();
      const openId = await this.#notes.begin(timesOf(this.sweep.stage.dayStartMs)('09:40'), TEXTS.open);
      await this.#checkOpening();
      await this.#takePictures();
      await this.#saveWithBegin(openId);
      await this.#endWithEnter(openId);
      await this.#saveClosing();
      this.#check.hiddenAfterSave = this.#expect(
        this.#hides === 3,
        `it hid itself ${this.#hides} times after two saves and an end`,
      );
      await this.#saveWithoutDuration();
      await this.#comeBackToFront();
    } catch (error) {
      this.#expect(false, errorText(error));
    } finally {
      removeChannels();
      this.#noteWindow.destroy();
    }
    return this.#check;
  }

  #registerChannels(): () => void {
    const { shell, host, locale, clock } = this.sweep.stage;
    return registerNoteIpc({
      channels: shell.channels,
      platform: shell.app.platform,
      trustedUrls: [NOTE_URL],
      host,
      locale,
      nowMs: () => clock.now(),
      log: { write: (_level, event, message) => this.#expect(false, message ?? event) },
      window: {
        hide: () => {
          this.#hides += 1;
          this.#noteWindow.hide();
        },
        resize: (height) => this.#noteWindow.resize(height),
      },
    });
  }

  async #checkOpening(): Promise<void> {
    this.#show();
    await this.#scripts(PAGE_SCRIPTS).appears('.note-pill', TAB_TIMEOUT_MS);
    const form = await this.#form.form();
    const wordmark = await this.#scripts(WORDMARK_SCRIPTS).measure('.note-bar');
    this.#check.opened = form && { ...form, wordmark };
    this.#expect(form?.pills, `no workspace pills for the synthetic day: ${json(this.#check.opened)}`);
    if (form === null) return;
    const running = (await this.#notes.running())?.text ?? null;
    this.#expect(
      form.running === running,
      `the running note shown is ${json(form.running)} instead of ${json(running)}`,
    );
    this.#expect(
      running === null || form.button.startsWith('Beenden um '),
      `with an empty text the button says "${form.button}" instead of "Beenden um …"`,
    );
    this.#expect(wordmark?.drawn, 'the wordmark in the strip did not draw: its logo did not load or has no width');
    this.#expect(wordmark?.wordFits, '"Notiz" in the strip is not as wide as its text, or runs into the close button');
    this.#expect(form.chips.includes(CHIP), `the begin chips are ${json(form.chips)}`);
  }

  async #takePictures(): Promise<void> {
    const page = this.#scripts(PAGE_SCRIPTS);
    const capture = async (fileName: string) => {
      await page.takesTheme(this.sweep.stage.shell.look.dark);
      // The window follows the height of its form.
      await page.painted();
      const picture = this.#window && (await this.sweep.camera(this.#window, fileName));
      if (picture) this.#check.screenshots.push(picture.filePath);
      this.#expect(picture, `empty picture for ${fileName}`);
    };
    await capture('uitest-notiz-laeuft.png');
    await this.#form.type(TEXTS.pictured);
    await capture('uitest-notiz.png');
    await this.sweep.inTheme('dark', () => capture('uitest-notiz-dunkel.png'));
  }

  async #saveWithBegin(openId: string): Promise<void> {
    const before = (await this.#notes.all()).length;
    this.#expect(
      await this.#submit(() => this.#form.saveWithChip(TEXTS.withBegin, CHIP)),
      `the "${CHIP}" chip was not there to press once "Laufende Notiz … beenden" was off`,
    );
    const note = await this.#notes.withText(TEXTS.withBegin);
    this.#check.spanMinutes = minutesUntilEnd(note);
    this.#expect(
      (await this.#notes.all()).length === before + 1 && this.#check.spanMinutes === CHIP_MINUTES,
      `the note with a begin was saved as ${json(note)}`,
    );
    this.#expect(
      (await this.#notes.get(openId))?.endMs === null,
      'a note with "Laufende Notiz … beenden" unticked ended the running note',
    );
  }

  async #endWithEnter(openId: string): Promise<void> {
    await this.#reopen();
    const before = (await this.#notes.all()).length;
    await this.#submit(() => this.#form.enterWithoutText());
    const note = await this.#notes.get(openId);
    this.#check.endedMinutes = minutesUntilEnd(note);
    this.#expect(
      this.#check.endedMinutes !== null && (await this.#notes.all()).length === before,
      `Enter with an empty text did not just end the running note: ${json(note)}`,
    );
  }

  async #saveClosing(): Promise<void> {
    const id = await this.#notes.begin(this.#notes.minuteMs - CLOSED_MINUTES * MINUTE_MS, TEXTS.closed);
    await this.#reopen();
    this.#expect(
      await this.#submit(() => this.#form.saveClosing(TEXTS.closing)),
      'a typed note did not offer "Laufende Notiz … beenden", ticked',
    );
    const note = await this.#notes.get(id);
    this.#check.closedMinutes = minutesUntilEnd(note);
    this.#expect(
      (this.#check.closedMinutes ?? 0) >= CLOSED_MINUTES,
      `the running note was not ended by the new note: ${json(note)}`,
    );
  }

  async #saveWithoutDuration(): Promise<void> {
    await this.#reopen();
    const hint = await this.#form.noEndHint();
    this.#expect(hint?.includes('Zeitpunkt'), `"Ohne Dauer" shows no hint (${json(hint)})`);
    const ticked = await this.#submit(() => this.#form.saveWithoutDuration(TEXTS.point));
    const { runs = '', point = '' } = ticked ?? {};
    this.#expect(
      runs.includes('läuft') && point.includes('ohne Dauer'),
      `the result line says ${json({ runs, point })}`,
    );
    const pointNote = await this.#notes.withText(TEXTS.point);
    this.#check.noEndSaved = this.#expect(
      ticked?.beginHidden && pointNote?.noEnd && pointNote.endMs === null,
      `"Ohne Dauer" saved ${json({ ticked, pointNote })}`,
    );
  }

  /** The running note is ended elsewhere while the window lies behind others. */
  async #comeBackToFront(): Promise<void> {
    const isShown = await this.#reopen();
    const running = await this.#notes.running();
    const before = await this.#shownRunning();
    if (!this.#expect(isShown && running, `before the focus check it shows ${json(before)} as running`) || !running)
      return;
    await this.#notes.end(running.id, running.time + MINUTE_MS);
    await wait(STALE_AFTER_MS);
    await this.#form.comeToFront();
    this.#check.refreshedOnFocus = this.#expect(
      await eventually(async () => (await this.#shownRunning()) !== before),
      `back in front it still shows the ended note ${json(before)} as running`,
    );
  }

  #show(): void {
    this.#window = this.#noteWindow.show();
    this.#window.show(false);
  }

  /** A window that is on no screen is not told that it was opened. Answers whether it came to show the running note. */
  async #reopen(): Promise<boolean> {
    this.#show();
    this.#window?.push('note:opened', null);
    const running = (await this.#notes.running())?.text ?? null;
    return eventually(async () => (await this.#shownRunning()) === running);
  }

  /** Waits until the window has put itself away and takes keys again, unless the script found nothing to press. */
  async #submit<Answer>(script: () => Promise<Answer>): Promise<Answer> {
    const before = this.#hides;
    const answer = await script();
    if (answer !== false && (await eventually(() => this.#hides > before))) {
      await this.#scripts(PAGE_SCRIPTS).appears('.note-save:enabled', TAB_TIMEOUT_MS);
    }
    return answer;
  }

  async #shownRunning(): Promise<string | null> {
    return (await this.#form.form())?.running ?? null;
  }

  #scripts<Scripts>(group: ScriptGroup<Scripts>) {
    return this.sweep.scripts(group, () => this.#window);
  }

  #expect(holds: unknown, line: string): boolean {
    return this.sweep.expectInTurn([[holds, `note window: ${line}`]]);
  }
}
