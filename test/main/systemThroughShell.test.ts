import assert from 'node:assert/strict';
import { globSync, readFileSync } from 'node:fs';
import { test } from 'node:test';

test('above the shell and the providers nobody asks the process which system this is', () => {
  const files = globSync('src/{main,core,shared}/**/*.ts');
  assert.ok(files.length > 0);
  assert.deepEqual(
    files.filter((file) => /\b(process|os)\.platform\b/.test(readFileSync(file, 'utf8'))),
    [],
  );
});
