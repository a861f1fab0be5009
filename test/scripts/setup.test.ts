import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { pathToFileURL } from 'node:url';
import { tempFolder } from '../support/tempFolder.js';

const { runEach } = await import(pathToFileURL('scripts/setup.mjs').href);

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
