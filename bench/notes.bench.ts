import path from 'node:path';
import type { TestContext } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { TrackerRuntime } from '../src/core/runtime/trackerRuntime.js';
import { SqliteStore } from '../src/core/store/sqliteStore.js';
import { RangeContextPool } from '../src/core/worker/rangeContextPool.js';
import { registerNoteIpc } from '../src/main/channels/noteChannels.js';
import { NOTE_URL, NoteWindow } from '../src/main/noteWindow.js';
import { startOfLocalDay } from '../src/shared/attribution/localDays.js';
import { parseConfig } from '../src/shared/config/schema.js';
import { DEFAULT_NOTE_SHORTCUT } from '../src/shared/notes/accelerator.js';
import { createShell } from '../src/shell/createShell.js';
import { X11Display } from '../src/shell/linux/x11Display.js';
import { measureMs, printRatio } from '../test/support/benchmark.js';
import { busyDay } from '../test/support/busyDay.js';
import { privateDesktop } from '../test/support/desktop.js';
import { Keyboard } from '../test/support/keyboard.js';
import { benchFolder } from './support/database.js';
import { longestStallMs } from './support/eventLoop.js';

const ROUNDS = 7;
const ROWS = 20_000;
const [CONTROL, ALT, N, X, ESCAPE] = [0xffe3, 0xffe9, 0x6e, 0x78, 0xff1b];

const fileHere = (name: string) => fileURLToPath(new URL(name, import.meta.url));
const folder = benchFolder();
await privateDesktop({ after: (end: () => void) => process.once('exit', end) } as unknown as TestContext);

const nowMs = new Date(2026, 9, 20, 18).getTime();
const { signals, sessions, repos } = busyDay({ dayStartMs: startOfLocalDay(nowMs), rows: ROWS - 88 });
const store = SqliteStore.open(path.join(folder, 'signals.sqlite'));
const pool = new RangeContextPool();
const runtime = {
  store,
  config: parseConfig({}),
  agentSessions: () => sessions,
  repositories: () => repos,
  computeNoteWorkspaces: (day) => pool.runNoteWorkspaces(day),
} satisfies Partial<TrackerRuntime> as unknown as TrackerRuntime;

const shell = createShell();
shell.app.setUserData(folder);
await shell.app.ready();
shell.pages.serve(fileHere('../src/ui'));
const notes = new NoteWindow({ shell, bridge: fileHere('../src/bridge/noteBridge.js') });
registerNoteIpc({
  channels: shell.channels,
  platform: shell.app.platform,
  host: { use: async (action) => action(runtime), read: async (question) => question(runtime) },
  locale: () => ({ language: 'en', formatLocale: 'de-AT', systemLanguage: 'en' }),
  log: { write: (_level, _event, message) => console.error(message) },
  trustedUrls: [NOTE_URL],
  window: notes,
  nowMs: () => nowMs,
});
shell.shortcuts.register(DEFAULT_NOTE_SHORTCUT, () => notes.show());

const display = await X11Display.connect();
if (!display) throw new Error('there is no display');
const keyboard = await Keyboard.at(display);
const { check } = notes.show();
while (!(await check.run('document.querySelector(".note-pill") !== null').catch(() => false))) await wait(20);
await check.run(`void document.getElementById('note-text').addEventListener('input', () => {
  window.firstLetterAt ??= Date.now();
})`);
const isHidden = () => check.run<boolean>('document.hidden');
const openedAndRead = () => check.run<boolean>('document.hasFocus() && window.firstLetterAt !== undefined');

/** From the keys of the shortcut until the form has taken a letter, typed by a user who does not wait. */
async function firstLetterMs(): Promise<number> {
  await keyboard.type(ESCAPE);
  while (!(await isHidden())) await wait(20);
  await check.run('void delete window.firstLetterAt');
  const begin = Date.now();
  await keyboard.type(CONTROL, ALT, N);
  while (!(await openedAndRead())) {
    await keyboard.type(X);
    await wait(5);
  }
  const ms = (await check.run<number>('window.firstLetterAt')) - begin;
  // The next round starts when the day has been read.
  await check.run('novletNote.getContext()');
  return ms;
}

async function fastestMs(): Promise<number> {
  let fastest = Number.POSITIVE_INFINITY;
  for (let round = 0; round < ROUNDS; round++) fastest = Math.min(fastest, await firstLetterMs());
  return fastest;
}

const emptyMs = await fastestMs();
store.upsertMany(signals);
const fullMs = await fastestMs();
const rows = store.count().toLocaleString('en');
printRatio(
  `From the shortcut to the first letter, ${rows} rows today (below 300 ms)`,
  fullMs,
  'an empty day',
  emptyMs,
  10,
);

let stallMs = Number.POSITIVE_INFINITY;
for (let round = 0; round < ROUNDS; round++) {
  stallMs = Math.min(stallMs, await longestStallMs(() => check.run('novletNote.getContext()')));
}
const range = { fromMs: startOfLocalDay(nowMs), toMs: nowMs };
const readMs = measureMs(() => store.queryRange(range));
printRatio('Longest stall while the day is read for a note (below 200 ms)', stallMs, 'reading its rows', readMs, 4);

await pool.close();
await shell.windows.close();
process.exit();
