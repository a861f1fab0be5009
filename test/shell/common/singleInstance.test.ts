import assert from 'node:assert/strict';
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { SingleInstance } from '../../../src/shell/common/singleInstance.js';

const MODULE = new URL('../../../src/shell/common/singleInstance.js', import.meta.url).href;

let folder: string;
let instances: SingleInstance[];
const log: string[] = [];

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'ov-instance-'));
  instances = [];
  log.length = 0;
});

afterEach(() => {
  for (const instance of instances) instance.close();
  rmSync(folder, { recursive: true, force: true });
});

function instanceIn(dataFolder: string): SingleInstance {
  const instance = new SingleInstance(
    () => dataFolder,
    (message) => log.push(message),
  );
  instances.push(instance);
  return instance;
}

/** The program started once more: answers what its lock request said. */
function script(dataFolder: string, data: string, then: string): string[] {
  const code = `import { SingleInstance } from ${JSON.stringify(MODULE)};
    const instance = new SingleInstance(() => ${JSON.stringify(dataFolder)}, console.error);
    console.log(instance.tryLock(${data}));
    ${then}`;
  return ['--input-type=module', '-e', code];
}

async function startHolder(dataFolder: string): Promise<ChildProcess> {
  const holder = spawn(process.execPath, script(dataFolder, '', ''), { stdio: ['ignore', 'pipe', 'inherit'] });
  assert.ok(holder.stdout);
  const [said] = await once(holder.stdout, 'data');
  assert.equal(String(said), 'locked\n');
  return holder;
}

test('every further start is refused and heard with its data, however deep the folder lies', async () => {
  const deep = path.join(folder, 'a'.repeat(120), 'b'.repeat(120));
  mkdirSync(deep, { recursive: true, mode: 0o700 });
  const instance = instanceIn(deep);
  assert.equal(instance.tryLock(), 'locked');

  const twice = `console.log(instance.tryLock({ ask: 'quit' })); process.exit();`;
  const second = spawnSync(process.execPath, script(deep, '', twice), { encoding: 'utf8' });
  assert.equal(second.stdout, 'running\nrunning\n');
  const heard: unknown[] = [];
  const bothHeard = new Promise<void>((resolve) => {
    instance.onSecondStart((data) => {
      heard.push(data);
      if (heard.length === 2) resolve();
    });
  });
  await bothHeard;
  assert.deepEqual(heard, [undefined, { ask: 'quit' }]);
});

test('the lock of a killed instance is free at once', async () => {
  const holder = await startHolder(folder);
  const next = instanceIn(folder);
  assert.equal(next.tryLock(), 'running');
  const gone = once(holder, 'exit');
  holder.kill('SIGKILL');
  await gone;
  assert.equal(next.tryLock(), 'locked');

  const late = spawnSync(process.execPath, script(folder, '', 'process.exit();'), { encoding: 'utf8' });
  assert.equal(late.stdout, 'running\n');
  await new Promise<void>((resolve) => next.onSecondStart(() => resolve()));
  assert.deepEqual(log, []);
});

test('a start reaches the running one however long its thread takes to begin, and else knows that it did not', () => {
  const slowThreads = path.join(folder, 'slowThreads.cjs');
  const wait = 'Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1500)';
  writeFileSync(slowThreads, `if (!require('node:worker_threads').isMainThread) ${wait};`);
  const instance = instanceIn(folder);
  instance.tryLock();
  const env = { ...process.env, NODE_OPTIONS: `--require ${slowThreads}` };
  const ask = `console.log(instance.tryLock()); process.exit();`;
  const { stdout } = spawnSync(process.execPath, script(folder, '{}, 100', ask), { env, encoding: 'utf8' });
  assert.equal(stdout, 'unreached\nrunning\n');
});
