import { formatAccelerator } from '../../../../shared/notes/accelerator.js';
import { EMPTY_DAY_SCRIPTS, type EmptyNotes } from '../../../../shared/sweep/dayView/emptyDay.js';
import type { Rule, Sweep } from '../sweep.js';
import { json } from '../wording.js';
import { clickDayButton } from './gestures.js';

/** What follows from the configuration of the run. */
const TRACK_NOTES = [
  { track: 'fenster', text: 'aus', section: 'windows' },
  { track: 'git', text: 'kein Ordner', section: 'git' },
  { track: 'dateien', text: 'aus', section: 'files' },
  { track: 'wlan', text: 'aus', section: 'wifi' },
];

/** A day without signals says of every track and section why it is empty, and leads to the settings that change it. */
export async function probeEmptyDay(sweep: Sweep) {
  const reading = (await clickDayButton(sweep, 'Vorwoche')) ? await visitEmptyDay(sweep) : null;
  if (reading === null) return sweep.fail('empty notes: the day without data could not be read');
  const { opened } = reading;
  const shortcut = formatAccelerator(sweep.stage.host.config.notes.shortcut, sweep.stage.shell.app.platform);
  sweep.expect([
    ...trackRules(reading),
    ...panelRules(reading, shortcut),
    [opened?.settingsVisible && opened.current === 'files', `empty notes: the Dateien note opened ${json(opened)}`],
  ]);
  return reading;
}

/** Ends on today. */
async function visitEmptyDay(sweep: Sweep) {
  const page = sweep.scripts(EMPTY_DAY_SCRIPTS);
  const notes = await page.emptyNotes();
  await sweep.captureIn('light', 'heute-leer', 'heuteLeer');
  const opened = notes && (await page.openFilesNote());
  await sweep.openTab('heute');
  await clickDayButton(sweep, 'Heute');
  return notes && { ...notes, opened };
}

function trackRules({ tracks }: EmptyNotes): Rule[] {
  const noteOf = (track: string) => tracks.find((note) => note.track === track);
  return [
    ...TRACK_NOTES.map(({ track, text, section }): Rule => {
      const note = noteOf(track);
      return [
        note?.action && note.text === text && note.section === section,
        `empty notes: the ${track} track shows ${json(note)}`,
      ];
    }),
    [!noteOf('claude'), `empty notes: the Claude track repeats its head in the column: ${json(noteOf('claude'))}`],
  ];
}

function panelRules({ panel }: EmptyNotes, shortcut: string): Rule[] {
  return [
    [
      ['files', 'windows'].every((section) => panel.some((hint) => hint.section === section)),
      `empty notes: the right panel links ${json(panel)}`,
    ],
    [
      panel.some(({ text }) => text.includes(`Mit ${shortcut}`)),
      `empty notes: the Notizen section does not name the shortcut: ${json(panel)}`,
    ],
  ];
}
