import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { after, test } from 'node:test';
import { savePicture } from '../../../src/main/checks/pictures.js';
import { showWindow } from '../../../src/main/checks/sweep/firstVisit.js';
import { openStage, type Stage } from '../../../src/main/checks/sweep/stage.js';
import { type Camera, type Probe, Sweep } from '../../../src/main/checks/sweep/sweep.js';
import { createShell } from '../../../src/shell/createShell.js';
import { until } from '../../support/until.js';

/** One way to break what a probe looks at. The functions that run in the page see nothing of the test. */
export interface Sabotage {
  readonly name: string;
  /** A style sheet, which outlasts every drawing. */
  readonly css?: string;
  /** Runs once in the page. */
  readonly inPage?: () => unknown;
  /** Runs in the page now and after every change of its elements, but never in the middle of a script. */
  readonly afterEveryDraw?: () => unknown;
  /** Runs in the main process, before the others. */
  readonly prepare?: (sweep: Sweep) => unknown;
  /** The store, the tokens or the configuration are not what they were afterwards. */
  readonly spoils?: true;
  /** Exactly what the probe says then, in order. */
  readonly lines: readonly (string | RegExp)[];
}

export interface ProbeSetting {
  /** Run before the sabotage, for a probe that relies on their readings or on what they leave. */
  readonly after?: readonly Probe[];
  /** As `spoils`, for every run of this probe. */
  readonly spoils?: true;
  /** The question about usage data and the offer of help are still open. */
  readonly firstVisit?: true;
}

/**
 * Tests that a probe finds nothing in the real program on the synthetic day, and exactly its lines once something is
 * broken. Every run begins on a freshly loaded day; the tests of a file share the runtime and the browser.
 * With `SWEEP_PICTURES=<folder>` the unbroken run leaves its pictures there.
 */
export function sabotages(probe: Probe, rows: readonly Sabotage[], setting: ProbeSetting = {}): void {
  const folder = process.env['SWEEP_PICTURES'];
  const camera: Camera = folder ? (window, name) => savePicture(window, path.join(folder, name)) : noPicture;
  test(`${probe.name} finds nothing wrong with the program`, () =>
    run(probe, { name: '', lines: [] }, setting, camera));
  for (const row of rows) test(`${probe.name} finds ${row.name}`, () => run(probe, row, setting, noPicture));
}

/** The day freshly loaded, with nothing found so far. */
export async function freshSweep({ firstVisit }: ProbeSetting = {}, camera = noPicture): Promise<Sweep> {
  if (firstVisit) await closeStage();
  stage ??= await createStage();
  const sweep = new Sweep(stage, camera);
  const { host } = stage;
  if (sweep.window === null) {
    await showWindow(sweep);
    // Beside other tests a new browser may take longer than the sweep waits.
    await until(() => sweep.waitFor('.today-main'));
  }
  if (!firstVisit) {
    await host.applyConfig({ ...host.config, telemetry: { ...host.config.telemetry, asked: true } });
    await sweep.window?.check.run(`(${forgetAllButTheHelp})()`);
    await sweep.actOnDay(() => reload(sweep));
    // The day is drawn once more when it hears of the paired calendar, which may be later.
    await sweep.waitFor('.day-calendar');
  }
  stage.errors.length = 0;
  stage.consoleProblems.length = 0;
  return sweep;
}

let stage: Stage | null = null;
const lastSteps: (() => unknown)[] = [];

after(closeStage);

const noPicture: Camera = async (_, filePath) => ({ filePath, bytes: 1, width: 1, height: 1 });

async function run(probe: Probe, sabotage: Sabotage, setting: ProbeSetting, camera: Camera): Promise<void> {
  try {
    const sweep = await freshSweep(setting, camera);
    for (const earlier of setting.after ?? []) await sweep.run(earlier);
    await commit(sweep, sabotage);
    await sweep.run(probe);
    const { errors, consoleProblems } = sweep.stage;
    const expected = sabotage.lines.map((line, index) => {
      const said = errors[index] ?? '';
      return line instanceof RegExp && line.test(said) ? said : line;
    });
    assert.deepEqual(errors, expected);
    if (expected.length === 0) assert.deepEqual([...consoleProblems, ...sweep.problems()], []);
  } finally {
    if (sabotage.spoils || setting.spoils) await closeStage();
  }
}

async function commit(sweep: Sweep, { prepare, css, inPage, afterEveryDraw }: Sabotage): Promise<void> {
  await prepare?.(sweep);
  const page = sweep.window?.check;
  if (css) await page?.addStyle(css);
  if (inPage) await page?.run(`(async () => { await (${inPage})(); })()`);
  if (afterEveryDraw) await page?.run(`(${repeatAfterChanges})(${afterEveryDraw})`);
}

function forgetAllButTheHelp(): void {
  sessionStorage.clear();
  localStorage.clear();
  localStorage.setItem('ov.today.helpIntro.v1', 'done');
}

function repeatAfterChanges(sabotage: () => unknown): void {
  const observer = new MutationObserver(() => {
    sabotage();
    // Its own changes are no reason to run again.
    observer.takeRecords();
  });
  sabotage();
  observer.observe(document.body, { childList: true, subtree: true });
}

function reload({ window }: Sweep): Promise<void> {
  return new Promise((resolve) => {
    const off = window?.on('loaded', () => {
      off?.();
      resolve();
    });
    window?.reload();
  });
}

function createStage(): Promise<Stage> {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'novlet-sweep-'));
  lastSteps.push(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  const shell = createShell();
  shell.app.setUserData(folder);
  return openStage(shell, folder, (step) => lastSteps.push(step));
}

async function closeStage(): Promise<void> {
  stage = null;
  for (const step of lastSteps.splice(0).reverse()) await step();
}
