import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { test } from 'node:test';
import { MAIN } from '../../realProgram.js';

test('the self test passes, and misses nothing but git', () => {
  const { status, stdout } = spawnSync(process.execPath, [MAIN, '--selftest', '--seconds', '3'], { encoding: 'utf8' });
  assert.equal(status, 0, stdout);
  const { errors, countsInStore, tempDirRemoved } = JSON.parse(/^SELFTEST_RESULT (.*)$/m.exec(stdout)?.[1] ?? '');
  assert.deepEqual(errors, ['git: Error: git init: the program is not installed']);
  assert.ok(countsInStore['file.changed'] > 0, stdout);
  assert.equal(tempDirRemoved, true);
});
