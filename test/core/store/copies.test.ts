import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { createScopedStore, hostTracePattern } from '../../../src/core/remote/scopedStore.js';
import { findCopiesWith } from '../../../src/core/store/copies.js';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { signal } from '../../support/signals.js';
import { tempFolder } from '../../support/tempFolder.js';

test('a host is found by a key or a row, also across the end of a chunk, and not by its neighbour', async (t) => {
  const folder = tempFolder(t);
  const backup = path.join(folder, 'signals-2026-07-06.sqlite');
  for (const [text, isFound] of [
    ['remote.nas.ssh.sinceMs', true],
    ['nas|file:', true],
    ['remote.nas-2.ssh.sinceMs nas-2|file: my-nas|file: nas|', false],
  ] as const) {
    writeFileSync(backup, '\0'.repeat(2 ** 16 - 2) + text);
    assert.deepEqual(await findCopiesWith(hostTracePattern('nas'), folder, folder), isFound ? [backup] : [], text);
  }
});

test('a host is found in a database by its rows, whatever the length of its id, and never by that of a longer one', async (t) => {
  const folder = tempFolder(t);
  const backup = path.join(folder, 'signals-2026-07-06.sqlite');
  const lengths = Array.from({ length: 32 }, (_, i) => i + 1);
  const isThere = (length: number) => length % 2 === 0;
  const store = SqliteStore.open(backup);
  for (const length of lengths.filter(isThere)) createScopedStore(store, 'a'.repeat(length)).upsert(signal());
  store.close();
  const found: number[] = [];
  for (const length of lengths) {
    const copies = await findCopiesWith(hostTracePattern('a'.repeat(length)), folder, folder);
    if (copies.length > 0) found.push(length);
  }
  assert.deepEqual(found, lengths.filter(isThere));
});
