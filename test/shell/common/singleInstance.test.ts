import assert from 'node:assert/strict';
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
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
  assert.equal(String(said), 'true\n');
  return holder;
}

test('every further start is refused and heard with its data, however deep the folder lies', async () => {
  const deep = path.join(folder, 'a'.repeat(120), 'b'.repeat(120));
  mkdirSync(deep, { recursive: true, mode: 0o700 });
  const instance = instanceIn(deep);
  assert.equal(instance.tryLock(), true);

  const twice = `console.log(instance.tryLock({ ask: 'quit' })); process.exit();`;
  const second = spawnSync(process.execPath, script(deep, '', twice), { encoding: 'utf8' });
  assert.equal(second.stdout, 'false\nfalse\n');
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
  assert.equal(next.tryLock(), false);
  const gone = once(holder, 'exit');
  holder.kill('SIGKILL');
  await gone;
  assert.equal(next.tryLock(), true);

  const late = spawnSync(process.execPath, script(folder, '', 'process.exit();'), { encoding: 'utf8' });
  assert.equal(late.stdout, 'false\n');
  await new Promise<void>((resolve) => next.onSecondStart(() => resolve()));
  assert.deepEqual(log, []);
});
