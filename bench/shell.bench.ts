import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { TestContext } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { AUTOSTART_FLAG } from '../src/main/commandLine.js';
import { BrowserHost } from '../src/shell/browser/browserHost.js';
import { findBrowsers } from '../src/shell/browser/findBrowsers.js';
import { createShell } from '../src/shell/createShell.js';
import { printFigure, printRatio } from '../test/support/benchmark.js';
import { privateDesktop } from '../test/support/desktop.js';
import { benchFolder } from './support/database.js';

const ROUNDS = 5;
const CALLS = 1_000;
const SETTLE_MS = 10_000;
const WATCH_MS = 20_000;
const CLOCK_TICKS_PER_SECOND = 100;

const folder = benchFolder();
const newFolder = () => mkdtempSync(path.join(folder, 'run-'));
const fileHere = (name: string) => fileURLToPath(new URL(name, import.meta.url));

await privateDesktop({ after: (end: () => void) => process.once('exit', end) } as unknown as TestContext);

/** The browser as it comes, on an empty page of its own, until that page can draw. */
async function bareStartMs(): Promise<number> {
  const begin = performance.now();
  const setup = {
    program: findBrowsers()[0] ?? '',
    profile: newFolder(),
    headless: false,
    language: 'en',
    scaleFactor: null,
    crashDumps: null,
  };
  const host = new BrowserHost(
    () => [setup],
    () => {},
  );
  const fate = { crashed: () => {}, closed: () => {} };
  const page = await host.open('data:text/html,<body id=empty>', 'empty', false, fate);
  const expression = `new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 0, document.body?.id)))`;
  const drawn = () => page.session.send('Runtime.evaluate', { expression, awaitPromise: true });
  // The document with which every page begins goes while it is asked.
  while ((await drawn().catch(() => null))?.result.value !== 'empty');
  const ms = performance.now() - begin;
  await host.close();
  return ms;
}

/** The program's first window, until its page has drawn itself; then the time of one request and its answer. */
async function firstWindowMs(): Promise<{ startMs: number; callMs: number }> {
  const shell = createShell();
  shell.app.setUserData(newFolder());
  shell.pages.serve(fileHere('../test/shell/page'));
  shell.channels.handle('pairing:init', () => ({ platform: 'linux' }));
  const begin = performance.now();
  const window = shell.windows.create({
    url: 'app://tracker/index.html',
    bridge: fileHere('../src/bridge/pairingBridge.js'),
    title: 'Orvane Novlet',
    content: { width: 1000, height: 700 },
    frame: true,
    resizable: true,
    onCloseRequest: () => 'hide',
  });
  await new Promise<void>((resolve) => window.on('firstPaint', resolve));
  const startMs = performance.now() - begin;
  const callMs = await window.check.run<number>(`(async () => {
    const begin = performance.now();
    for (let call = 0; call < ${CALLS}; call++) await novletPairing.getInit();
    return (performance.now() - begin) / ${CALLS};
  })()`);
  await shell.windows.close();
  return { startMs, callMs };
}

const bare: number[] = [];
const ours: { startMs: number; callMs: number }[] = [];
for (let round = 0; round < ROUNDS; round++) {
  bare.push(await bareStartMs());
  ours.push(await firstWindowMs());
}
const startMs = Math.min(...ours.map((each) => each.startMs));
printRatio('First window on a cold browser', startMs, 'the bare start of the browser', Math.min(...bare), 1.5);
printFigure('Round trip over the bridge', Math.min(...ours.map((each) => each.callMs)), 'ms', 2);

// Started by hand, it would open its window: this desktop has no tray.
const program = spawn(process.execPath, [fileHere('../src/main/main.js'), AUTOSTART_FLAG], {
  env: { ...process.env, HOME: folder, XDG_CONFIG_HOME: folder, XDG_DATA_HOME: folder },
  stdio: 'ignore',
});
/** Time on a core so far, in clock ticks: the 14th and 15th field, counted behind the name of the program. */
const ticks = () => {
  const fields = readFileSync(`/proc/${program.pid}/stat`, 'utf8')
    .replace(/^.*\) /, '')
    .split(' ');
  return Number(fields[11]) + Number(fields[12]);
};
await wait(SETTLE_MS);
const before = ticks();
await wait(WATCH_MS);
const share = ((ticks() - before) / CLOCK_TICKS_PER_SECOND / (WATCH_MS / 1_000)) * 100;
const residentKb = Number(/^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${program.pid}/status`, 'utf8'))?.[1]);
printFigure('Program without a window', residentKb / 1_024, 'MB resident', 120);
printFigure('Program without a window', share, '% of one core', 1);
program.kill();
process.exit();
