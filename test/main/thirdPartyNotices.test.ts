import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { test } from 'node:test';

test('the build names what the program contains of others, and none of the tools that built it', () => {
  const notices = readFileSync(new URL('../../src/THIRD-PARTY-NOTICES.txt', import.meta.url), 'utf8');
  for (const part of [/^better-sqlite3 \d/m, /^zod \d/m, /^node-\S+ 2\d\./m, /SIL Open Font License/]) {
    assert.match(notices, part);
  }
  assert.doesNotMatch(notices, /^(typescript|esbuild|@biomejs\S+) \d/m);
});
