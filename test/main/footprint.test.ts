import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { type TestContext, test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { tempFolder } from '../support/tempFolder.js';
import { MAIN } from './realProgram.js';

const REPORT = `
  import { registerHooks } from 'node:module';
  import { getHeapSpaceStatistics } from 'node:v8';
  const files = [];
  registerHooks({ load: (url, context, next) => (files.push(url), next(url, context)) });
  process.on('exit', () => {
    const youngBytes = getHeapSpaceStatistics().find((space) => space.space_name === 'new_space').space_size;
    console.log(JSON.stringify({ youngBytes, files, builtIn: process.moduleLoadList }));
  });`;

test('loading the program neither grows the young heap nor loads the web client of Node.js', (t) => {
  // A profile without a name ends it as soon as everything is loaded.
  const { youngBytes, files, builtIn } = footprintOf(t, MAIN, '--profile');
  assert.ok(files.some((file) => file.endsWith('apiServer.js')));
  assert.ok(youngBytes <= 8 * 2 ** 20, `${youngBytes} bytes`);
  assert.equal(
    builtIn.find((name) => name.includes('undici')),
    undefined,
  );
});

test('the thread that computes loads no library', (t) => {
  const { files } = footprintOf(t, fileURLToPath(new URL('../../src/core/worker/computations.js', import.meta.url)));
  assert.equal(
    files.find((file) => file.includes('/node_modules/')),
    undefined,
  );
});

function footprintOf(t: TestContext, ...args: string[]): { youngBytes: number; files: string[]; builtIn: string[] } {
  const home = tempFolder(t);
  const report = `data:text/javascript,${encodeURIComponent(REPORT)}`;
  const env = { HOME: home, XDG_CONFIG_HOME: home };
  const { stdout } = spawnSync(process.execPath, ['--import', report, ...args], { env, encoding: 'utf8' });
  return JSON.parse(stdout.trim().split('\n').at(-1) ?? '');
}
