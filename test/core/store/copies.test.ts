import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { hostTracePattern } from '../../../src/core/remote/scopedStore.js';
import { findCopiesWith } from '../../../src/core/store/copies.js';
import { tempFolder } from '../../support/tempFolder.js';

test('a host is found by a key or a row, also across the end of a chunk, and not by its neighbour', async (t) => {
  const folder = tempFolder(t);
  const backup = path.join(folder, 'signals-2026-07-06.sqlite');
  for (const [text, isFound] of [
    ['remote.nas.ssh.sinceMs', true],
    ['nas|file:', true],
    ['remote.nas-2.ssh.sinceMs nas-2|file: nas|', false],
  ] as const) {
    writeFileSync(backup, '\0'.repeat(2 ** 16 - 2) + text);
    assert.deepEqual(await findCopiesWith(hostTracePattern('nas'), folder, folder), isFound ? [backup] : [], text);
  }
});
