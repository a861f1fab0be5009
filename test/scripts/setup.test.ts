import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { pathToFileURL } from 'node:url';
import { toolFolder } from '../support/standIn.js';
import { tempFolder } from '../support/tempFolder.js';

const SETUP = pathToFileURL('scripts/setup.mjs').href;
const { runEach } = await import(SETUP);

test('a run that fails does not keep the next from running, but a wish to end does', async (t) => {
  for (const [first, code, goesOn] of [
    ['0', 0, true],
    ['process.exit(3)', 1, true],
    ['process.kill(process.ppid, "SIGHUP"); setTimeout(() => {}, 60_000)', 1, false],
  ] as const) {
    const mark = path.join(tempFolder(t), 'ran');
    const answer = await runEach([
      ['-e', first],
      ['-e', 'fs.writeFileSync(process.argv[1], "")', mark],
    ]);
    assert.deepEqual([answer, existsSync(mark)], [code, goesOn], first);
  }
});

test('a start goes on without a browser, and says how to get one, but not where the program finds its own', (t) => {
  const tools = toolFolder(t);
  const start = (environment = {}) => {
    const script = `(await import(${JSON.stringify(SETUP)})).prepareToRun()`;
    const env = { PATH: tools.path, ...environment };
    const { status, stderr } = spawnSync(process.execPath, ['--input-type=module', '-e', script], { env });
    assert.equal(status, 0, String(stderr));
    return String(stderr);
  };
  tools.write('apt-get', 'exit 100');
  assert.match(start(), /installing Chrome or Edge\.\n$/);
  tools.write('apt-get', '[ "$2" = --simulate ]');
  assert.match(start(), /sudo apt-get install chromium\n$/);
  assert.equal(start({ NOVLET_BROWSER: '/bin/sh' }), '');
  tools.write('vivaldi', '');
  assert.equal(start(), '');
});
