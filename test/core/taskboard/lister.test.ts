import assert from 'node:assert/strict';
import { type ChildProcess, execFileSync } from 'node:child_process';
import { subscribe } from 'node:diagnostics_channel';
import { once } from 'node:events';
import { mkdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { setImmediate as settle } from 'node:timers/promises';
import { LONGEST_OPERATION_MS } from '../../../src/core/fs/localFs.js';
import { ProcessLister } from '../../../src/core/taskboard/lister.js';
import { tempFolder } from '../../support/tempFolder.js';
import { createCodexState } from './records.js';

const LATE = { code: 'ETIMEDOUT' };
const started: ChildProcess[] = [];
subscribe('child_process', (message) => started.push((message as { process: ChildProcess }).process));

function setUp(t: TestContext) {
  const lister = new ProcessLister();
  // The deadlines are the test's, and nothing else keeps its process alive.
  const alive = setInterval(() => {}, 1000);
  t.mock.timers.enable({ apis: ['setTimeout'] });
  t.after(() => {
    lister.stop();
    clearInterval(alive);
  });
  started.length = 0;
  const ends = async (number: number, cause: () => void) => {
    const child = started[number];
    assert.ok(child);
    cause();
    await once(child, 'exit');
    await settle();
  };
  return { lister, home: tempFolder(t), ends };
}

test('a database that never answers costs one deadline and one process, and is read once it does', async (t) => {
  const { lister, home, ends } = setUp(t);
  const codexHome = path.join(home, 'codex');
  mkdirSync(codexHome);
  createCodexState(path.join(codexHome, 'state_5.sqlite')).close();
  const journal = path.join(codexHome, 'state_5.sqlite-journal');
  execFileSync('mkfifo', [journal]);
  const threadsAfter = (ms: number) => {
    const threads = lister.codexThreads(codexHome, 0);
    t.mock.timers.tick(ms);
    return threads;
  };

  await assert.rejects(threadsAfter(LONGEST_OPERATION_MS), LATE);
  assert.deepEqual(await lister.entries(home, '.jsonl'), [{ kind: 'folder', name: 'codex' }]);
  await assert.rejects(threadsAfter(0), LATE);
  assert.equal(started.length, 2);

  await ends(0, () => t.mock.timers.tick(2 * LONGEST_OPERATION_MS));
  await assert.rejects(threadsAfter(1000), LATE);
  rmSync(journal);
  await ends(2, () => t.mock.timers.tick(3 * LONGEST_OPERATION_MS));
  assert.deepEqual(await threadsAfter(0), []);
});

test('one process answers while it is asked, another follows one that died, and none outlives the stop', async (t) => {
  const { lister, home, ends } = setUp(t);
  const ask = (folder = home) => lister.entries(folder, '.jsonl');
  await ask();
  await assert.rejects(ask(path.join(home, 'missing')), { code: 'ENOENT' });
  assert.equal(started.length, 1);
  await ends(0, () => t.mock.timers.tick(15_000));

  const killed = assert.rejects(ask(), /ended/);
  await ends(1, () => started[1]?.kill('SIGKILL'));
  await killed;

  const stopped = assert.rejects(ask(), /ended/);
  await ends(2, () => lister.stop());
  await stopped;
  await assert.rejects(ask(), /stopped/);
});
