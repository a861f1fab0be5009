import assert from 'node:assert/strict';
import { test } from 'node:test';
import { remoteSourcesWithSessions } from '../../../src/core/remote/remoteSessions.js';
import { markRemoteWiped } from '../../../src/core/remote/remoteState.js';
import { createScopedStore, deleteSourceData } from '../../../src/core/remote/scopedStore.js';
import { MemoryStore } from '../../../src/core/store/memoryStore.js';
import { signal } from '../../support/signals.js';

const EVERYTHING = { fromMs: 0, toMs: 1000 };

test('hosts keep rows of the same id apart, and each sees its own as local', () => {
  const base = new MemoryStore();
  const a = createScopedStore(base, 'a');
  const b = createScopedStore(base, 'b');
  const row = signal({ id: 'x|1', beginMs: 1 });
  a.upsert(row);
  b.upsertMany([row, signal({ id: 'x|2', beginMs: 2 })]);
  base.upsert(row);

  assert.deepEqual(
    base.queryRange(EVERYTHING).map(({ id, source }) => [id, source]),
    [
      ['a|x|1', 'a'],
      ['b|x|1', 'b'],
      ['x|1', undefined],
      ['b|x|2', 'b'],
    ],
  );
  assert.deepEqual(a.queryRange({ ...EVERYTHING, source: 'local' }), [row]);
  assert.deepEqual(a.get('x|1'), row);
  assert.deepEqual(a.queryRange({ ...EVERYTHING, source: 'b' }), []);
  assert.equal(a.latestOfType('window.active', 'b'), null);
  assert.equal(a.deleteAll('b'), 0);
  assert.equal(b.deleteIds(['x|1']), 1);
  assert.equal(base.count(), 3);
});

test('a host keeps its values under its own prefix', () => {
  const base = new MemoryStore();
  const scope = createScopedStore(base, 'a');
  scope.kvSet('claude.session.1', { x: 1 });
  assert.deepEqual(base.kvGet('remote.a.claude.session.1'), { x: 1 });
  assert.deepEqual(scope.kvKeys('claude.'), ['claude.session.1']);

  markRemoteWiped(base, 'b');
  assert.deepEqual(scope.kvKeys('remote.'), []);
  assert.equal(base.kvKeys('remote.b.remote.seedPending.').length, 5);
  base.kvSet('remote.Bad.claude.session.1', {});
  assert.deepEqual(remoteSourcesWithSessions(base), ['a']);
});

test('removing a host deletes what it left and nothing else', () => {
  const base = new MemoryStore();
  base.upsert(signal({ beginMs: 1 }));
  createScopedStore(base, 'a').upsert(signal({ beginMs: 1 }));
  createScopedStore(base, 'a').kvSet('key', 1);
  createScopedStore(base, 'a-b').kvSet('key', 1);
  assert.deepEqual(deleteSourceData(base, 'a'), { rows: 1, keys: 1 });
  assert.equal(base.count(), 1);
  assert.deepEqual(base.kvKeys(), ['remote.a-b.key']);
  assert.throws(() => deleteSourceData(base, 'local'), TypeError);
});
