import { chmodSync, lstatSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { inspect } from 'node:util';
import { say } from '../../core/log/say.js';
import { withDeadline } from '../../shared/base/deadline.js';
import { errorText } from '../../shared/base/text.js';
import type { ShellApp } from '../../shell/contract.js';

/** A reader that never reads must not keep the process. */
const RESULT_WRITE_LIMIT_MS = 2_000;
/** Leaves the terminal time to show the line. */
const RESULT_SETTLE_MS = 50;
/** A run that hangs may hang in its tear-down too. */
const TEAR_DOWN_LIMIT_MS = 2_000;
const OWNER_FILE = 'check-run.pid';

export interface CheckResult {
  readonly ok: boolean;
}

/**
 * Notes a step that ends something which writes into the run's folder. The steps run last to first before the folder
 * goes, however the job ended, so each must bear that the job has taken it already. Throws once the check is
 * over, so that a job that was cut short goes no further.
 */
export type AtEnd = (step: () => unknown) => void;

/** One job that reports one line and ends the process: the built-in checks of the program. */
export interface CheckMode {
  /** First word of the result line. */
  readonly tag: string;
  /** Prefix of a temporary folder that takes the place of the user's data; without one the job runs on what is there. */
  readonly folderPrefix?: string;
  readonly timeoutMs: number;
  /** What the result says when the time is up. */
  readonly timeoutError: string;
  /** Fields that a failure reports as well. */
  readonly failureFields?: Readonly<Record<string, unknown>>;
  run(userDataPath: string, atEnd: AtEnd): Promise<CheckResult>;
}

export interface CheckOutput {
  readonly resultFile: string | null;
  readonly stdout?: NodeJS.WritableStream;
  /** Tells of what nobody caught. */
  readonly process?: NodeJS.EventEmitter;
}

/** Runs the job under its watchdog. Whatever happens, exactly one result line is written and the process ends. */
export async function runCheckMode(app: ShellApp, mode: CheckMode, output: CheckOutput): Promise<void> {
  let folder: string | null = null;
  let watchdog: NodeJS.Timeout | undefined;
  let uncaught: CheckResult | undefined;
  const cutShort = new Promise<CheckResult>((resolve) => {
    watchdog = setTimeout(() => resolve(failed(mode, mode.timeoutError)), mode.timeoutMs);
    // Left to itself, the shell would end with the code of a check that passed.
    app.onBeforeQuit(() => resolve(failed(mode, 'the check was interrupted')));
    // A rejection that nobody handles arrives here too.
    (output.process ?? process).on('uncaughtException', (error) => {
      // Only the first: saying it to a closed terminal throws the next.
      if (uncaught !== undefined) return;
      uncaught = failed(mode, failureText(error));
      say(inspect(error));
      resolve(uncaught);
    });
  });
  const lastSteps: (() => unknown)[] = [];
  let isOver = false;
  const atEnd: AtEnd = (step) => {
    lastSteps.push(step);
    if (isOver) throw new Error('the check is over');
  };
  const run = async () => mode.run(app.path('userData'), atEnd);
  const job = async () => {
    if (mode.folderPrefix !== undefined) {
      folder = mkdtempSync(path.join(os.tmpdir(), mode.folderPrefix));
      writeFileSync(path.join(folder, OWNER_FILE), String(process.pid));
      app.setUserData(folder);
    }
    return app.ready().then(run, (error: unknown) => failed(mode, `app never became ready: ${failureText(error)}`));
  };
  const outcome = await Promise.race([job().catch((error: unknown) => failed(mode, failureText(error))), cutShort]);
  isOver = true;
  clearTimeout(watchdog);
  await withDeadline(tearDown(lastSteps), TEAR_DOWN_LIMIT_MS).catch(sayUnfinished);
  // What is thrown while a job that passed is torn down counts as well.
  const result = outcome.ok ? (uncaught ?? outcome) : outcome;
  const report = folder === null ? result : { ...result, tempDirRemoved: removeRunFolder(folder) };
  await reportResult(`${mode.tag} ${JSON.stringify(report)}`, output);
  // A job that was cut short went on meanwhile, and may have made its folder anew.
  if (folder !== null) removeRunFolder(folder);
  app.exit(result.ok ? 0 : 1);
}

function failed(mode: CheckMode, error: string): CheckResult {
  return { ok: false, error, ...mode.failureFields } as CheckResult;
}

async function tearDown(steps: (() => unknown)[]): Promise<void> {
  for (let step = steps.pop(); step !== undefined; step = steps.pop()) {
    try {
      await step();
    } catch (error) {
      sayUnfinished(error);
    }
  }
}

function sayUnfinished(error: unknown): void {
  say(`could not end the check in good order: ${failureText(error)}`);
}

export function failureText(error: unknown): string {
  return error instanceof Error ? `${error.name}: ${error.message}` : String(error);
}

async function reportResult(line: string, { resultFile, stdout = process.stdout }: CheckOutput): Promise<void> {
  if (resultFile !== null) {
    try {
      writeFileSync(resultFile, `${line}\n`);
    } catch (error) {
      say(`could not write ${resultFile}: ${errorText(error)}`);
    }
  }
  await new Promise<void>((resolve) => {
    const limit = setTimeout(resolve, RESULT_WRITE_LIMIT_MS);
    const done = () => {
      clearTimeout(limit);
      setTimeout(resolve, RESULT_SETTLE_MS);
    };
    stdout.once('error', done);
    stdout.write(`${line}\n`, done);
  });
}

/** True, or why the folder is still there. */
function removeRunFolder(folder: string): true | string {
  try {
    clearReadOnly(folder);
    rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
    return true;
  } catch (error) {
    return failureText(error);
  }
}

/**
 * Removes what earlier runs could not: some files stay open until their process is gone. Folders of other users and of
 * runs that are still going on are left alone.
 */
export function sweepRunFolders(prefix: string, parent = os.tmpdir()): number {
  let names: string[] = [];
  try {
    names = readdirSync(parent).filter((name) => name.startsWith(prefix));
  } catch {
    return 0;
  }
  return names.filter((name) => {
    const folder = path.join(parent, name);
    const stat = lstatSync(folder, { throwIfNoEntry: false });
    const foreign = process.getuid !== undefined && stat?.uid !== process.getuid();
    return stat?.isDirectory() === true && !foreign && !isInUse(folder) && removeRunFolder(folder) === true;
  }).length;
}

function isInUse(folder: string): boolean {
  try {
    process.kill(Number(readFileSync(path.join(folder, OWNER_FILE), 'utf8')), 0);
    return true;
  } catch (error) {
    // Somebody else's process has the number now, or lives: the folder waits for the next sweep.
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** Git marks its objects read-only, which Windows refuses to delete. Links are never followed: they may lead anywhere. */
export function clearReadOnly(folder: string): void {
  let names: string[] = [];
  try {
    names = readdirSync(folder);
  } catch {
    return;
  }
  for (const name of names) {
    const file = path.join(folder, name);
    const stat = lstatSync(file, { throwIfNoEntry: false });
    if (stat?.isDirectory()) clearReadOnly(file);
    else if (stat?.isFile() && (stat.mode & 0o200) === 0) {
      try {
        chmodSync(file, stat.mode | 0o200);
      } catch {
        // The removal will name it.
      }
    }
  }
}
