import assert from 'node:assert/strict';
import { EventEmitter } from 'node:events';
import { chmodSync, existsSync, mkdirSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { Writable } from 'node:stream';
import { test } from 'node:test';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { type CheckMode, clearReadOnly, runCheckMode, sweepRunFolders } from '../../../src/main/checks/checkMode.js';
import type { ShellApp } from '../../../src/shell/contract.js';
import { tempFolder } from '../../support/tempFolder.js';

interface Ended {
  readonly code: number | null;
  readonly line: string;
}

/** Asks the check that runs to end, as Ctrl+C does. */
let interrupt = () => {};

/** In place of this process, whose uncaught exceptions belong to the test runner. */
let checkProcess = new EventEmitter();
const throwLate = () => checkProcess.emit('uncaughtException', 'late');

let wentOn = false;
const interruptedAndGoingOn: CheckMode['run'] = async (folder, atEnd) => {
  interrupt();
  while (existsSync(folder)) await nextTurn();
  mkdirSync(folder);
  atEnd(() => {});
  wentOn = true;
  return { ok: true };
};

async function runWith(mode: Partial<CheckMode>, stdout?: Writable): Promise<Ended> {
  let userData = '';
  let code: number | null = null;
  let line = '';
  checkProcess = new EventEmitter();
  const app = {
    ready: async () => {},
    setUserData: (folder: string) => {
      userData = folder;
    },
    path: () => userData,
    onBeforeQuit: (run: () => void) => {
      interrupt = run;
    },
    exit: (with_: number) => {
      code = with_;
    },
  } as unknown as ShellApp;
  const collect = new Writable({
    write: (chunk, _encoding, done) => {
      line += chunk;
      done();
    },
  });
  await runCheckMode(
    app,
    {
      tag: 'X_RESULT',
      folderPrefix: 'ov-test-check-',
      timeoutMs: 5_000,
      timeoutError: 'too slow',
      run: async () => ({ ok: true }),
      ...mode,
    },
    { resultFile: null, stdout: stdout ?? collect, process: checkProcess },
  );
  assert.equal(existsSync(userData), false, 'the temporary folder is gone');
  return { code, line };
}

test('a check ends with one line and its exit code, whatever its job does', async () => {
  const cases: readonly (readonly [Partial<CheckMode>, Ended])[] = [
    [{}, { code: 0, line: 'X_RESULT {"ok":true,"tempDirRemoved":true}\n' }],
    [
      { run: async () => Promise.reject(new TypeError('broken')), failureFields: { seconds: 3 } },
      { code: 1, line: 'X_RESULT {"ok":false,"error":"TypeError: broken","seconds":3,"tempDirRemoved":true}\n' },
    ],
    [
      { run: () => new Promise(() => {}), timeoutMs: 20 },
      { code: 1, line: 'X_RESULT {"ok":false,"error":"too slow","tempDirRemoved":true}\n' },
    ],
    [
      { run: interruptedAndGoingOn },
      { code: 1, line: 'X_RESULT {"ok":false,"error":"the check was interrupted","tempDirRemoved":true}\n' },
    ],
    [
      { run: () => new Promise(() => setImmediate(throwLate)) },
      { code: 1, line: 'X_RESULT {"ok":false,"error":"late","tempDirRemoved":true}\n' },
    ],
    [
      {
        run: async (_, atEnd) => {
          atEnd(throwLate);
          return { ok: true };
        },
      },
      { code: 1, line: 'X_RESULT {"ok":false,"error":"late","tempDirRemoved":true}\n' },
    ],
  ];
  for (const [mode, ended] of cases) assert.deepEqual(await runWith(mode), ended);
  assert.equal(wentOn, false);
});

test('a folder that cannot be made is a result too', async () => {
  const { code, line } = await runWith({ folderPrefix: 'no-such-folder/run-' });
  assert.equal(code, 1);
  assert.match(line, /^X_RESULT {"ok":false,"error":"Error: ENOENT.*"}\n$/);
});

test('what a job opened is ended before its folder goes, also when the job or a step fails or hangs', async () => {
  const hang = () => new Promise<never>(() => {});
  const fail = () => Promise.reject(new Error('broken'));
  for (const [ending, firstNoted] of [
    [fail, fail],
    [hang, hang],
  ] as const) {
    const ended: string[] = [];
    const run: CheckMode['run'] = (folder, atEnd) => {
      atEnd(firstNoted);
      for (const name of ['runtime', 'windows']) {
        atEnd(() => existsSync(folder) && ended.push(name));
        atEnd(fail);
      }
      return ending();
    };
    assert.equal((await runWith({ run, timeoutMs: 20 })).code, 1);
    assert.deepEqual(ended, ['windows', 'runtime']);
  }
});

test('a reader that went away does not keep the process', async () => {
  const closed = new Writable({ write: (_chunk, _encoding, done) => done(new Error('EPIPE')) });
  assert.equal((await runWith({}, closed)).code, 0);
});

test('the clean-up of old runs spares running ones and never follows a link', (t) => {
  const parent = tempFolder(t);
  const outside = path.join(parent, 'key');
  writeFileSync(outside, 'secret');
  chmodSync(outside, 0o400);
  for (const [name, pid] of [
    ['run-old', 2 ** 22 + 1],
    ['run-live', process.pid],
  ] as const) {
    mkdirSync(path.join(parent, name));
    writeFileSync(path.join(parent, name, 'check-run.pid'), String(pid));
    symlinkSync(outside, path.join(parent, name, 'link'));
  }
  clearReadOnly(path.join(parent, 'run-live'));
  assert.equal(statSync(outside).mode & 0o777, 0o400);
  assert.equal(sweepRunFolders('run-', parent), 1);
  assert.equal(existsSync(path.join(parent, 'run-old')), false);
  assert.equal(existsSync(path.join(parent, 'run-live')), true);
  assert.equal(readFileSync(outside, 'utf8'), 'secret');
});
