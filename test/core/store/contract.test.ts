import assert from 'node:assert/strict';
import { describe, test } from 'node:test';
import type { SignalChange } from '../../../src/core/store/contract.js';
import { MemoryStore } from '../../../src/core/store/memoryStore.js';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import type { StoredSignal } from '../../../src/shared/model/signals.js';
import { note, signal } from '../../support/signals.js';

const HOUR = 3_600_000;

const stores = [
  { name: 'MemoryStore', open: () => new MemoryStore() },
  { name: 'SqliteStore', open: () => SqliteStore.open(':memory:') },
];

for (const { name, open } of stores) {
  describe(name, () => {
    const storeWith = (...signals: StoredSignal[]) => {
      const store = open();
      store.upsertMany(signals);
      return store;
    };
    const changesOf = (store: ReturnType<typeof open>) => {
      const changes: SignalChange[] = [];
      store.onSignalsChanged((change) => changes.push(change));
      return changes;
    };

    test('a range selects what overlaps it', () => {
      const selects: [row: [beginMs: number, endMs: number | null], range: [number, number], expected: boolean][] = [
        [[100, null], [100, 200], true],
        [[200, null], [100, 200], false],
        [[50, 100], [100, 200], false],
        [[50, 101], [100, 200], true],
        [[200, 300], [100, 200], false],
        // A range without length lies in another one only strictly inside.
        [[100, 100], [50, 150], true],
        [[100, 100], [100, 150], false],
        // An inverted range.
        [[0, 200], [100, 50], true],
        [[70, null], [100, 50], false],
        [[0, 11 * HOUR], [10 * HOUR, 5], true],
        [[10, 11 * HOUR], [10 * HOUR, 5], false],
        // Around the hour that an index looks back.
        [[0, 30 * HOUR], [20 * HOUR, 21 * HOUR], true],
        [[0, HOUR + 1], [HOUR, 2 * HOUR], true],
        [[0, HOUR + 2], [HOUR + 1, 2 * HOUR], true],
        [[0, HOUR + 1], [HOUR + 1, 2 * HOUR], false],
        // A row that ends before it begins.
        [[150, 120], [100, 200], true],
        [[150, 90], [100, 200], false],
      ];
      for (const [[beginMs, endMs], [fromMs, toMs], expected] of selects) {
        const store = storeWith(signal({ beginMs, endMs }));
        const label = `${beginMs}-${endMs} in ${fromMs}-${toMs}`;
        assert.equal(store.queryRange({ fromMs, toMs }).length, expected ? 1 : 0, label);
        assert.equal(store.queryRange({ fromMs, toMs, types: ['window.active'], source: 'local' }).length, +expected);
        assert.equal(store.countsByTypeInRange(fromMs, toMs).get('window.active'), expected ? 1 : undefined, label);
        assert.equal(store.deleteRange(fromMs, toMs), expected ? 1 : 0, label);
      }
    });

    test('an answer is ordered by begin and id, and the limit cuts that order', () => {
      const store = storeWith(
        signal({ id: 'b', beginMs: 9 * HOUR }),
        signal({ id: 'a', beginMs: 9 * HOUR }),
        signal({ id: 'long', beginMs: 0, endMs: 10 * HOUR }),
      );
      const ids = (limit?: number) =>
        store.queryRange({ fromMs: 8 * HOUR, toMs: 10 * HOUR, limit }).map((row) => row.id);
      assert.deepEqual(ids(), ['long', 'a', 'b']);
      assert.deepEqual(ids(Number.NaN), ['long', 'a', 'b']);
      assert.deepEqual(ids(2.7), ['long', 'a']);
      assert.deepEqual(ids(1), ['long']);
      assert.deepEqual(ids(-1), []);
      assert.deepEqual(store.queryRange({ fromMs: 0, toMs: 10 * HOUR, types: [] }), []);
      assert.equal(store.deleteRange(0, 10 * HOUR, []), 0);
    });

    test('a row is copied in and out, and a row of this machine carries no source', () => {
      const store = open();
      const data = { ProcessName: 'editor', gone: undefined, nested: { list: [1] } };
      store.upsert(signal({ id: 'a', data, source: 'local' }));
      data.nested.list.push(2);
      const read = store.get('a');
      assert.deepEqual(read, signal({ id: 'a', data: { ProcessName: 'editor', nested: { list: [1] } } }));
      store.upsert(signal({ id: 'b', source: 'box' }));
      assert.equal(store.get('b')?.source, 'box');
      assert.equal(store.get('c'), null);
    });

    test('an invalid row is refused with its reason and costs the whole batch', () => {
      const refused: [fields: object, message: RegExp][] = [
        [{ id: '' }, /signal\.id must be a non-empty string$/],
        [{ type: '' }, /signal\.type must be a non-empty string \(id x\)/],
        [{ beginMs: 1.5 }, /signal\.beginMs must be an integer/],
        [{ endMs: undefined }, /signal\.endMs must be null or an integer/],
        [{ source: null }, /signal\.source must be absent/],
        [{ source: 'LOCAL' }, /signal\.source must be absent/],
      ];
      const store = open();
      for (const [fields, message] of refused) {
        const invalid = { ...signal({ id: 'x' }), ...fields } as StoredSignal;
        assert.throws(() => store.upsertMany([signal(), invalid]), { name: 'TypeError', message });
      }
      assert.equal(store.count(), 0);
      assert.equal(store.generation, 0);
    });

    test('a source selects its own rows, and the latest row is one of this machine', () => {
      const store = storeWith(
        signal({ id: 'a', beginMs: 1 }),
        signal({ id: 'b', beginMs: 1 }),
        signal({ id: 'c', beginMs: 2, source: 'box' }),
      );
      assert.deepEqual([store.count(), store.count('local'), store.count('box'), store.count('other')], [3, 2, 1, 0]);
      assert.equal(store.latestOfType('window.active')?.id, 'b');
      assert.equal(store.latestOfType('window.active', 'box')?.id, 'c');
      assert.equal(store.latestOfType('git.commit'), null);
      assert.deepEqual(store.countsByType('local'), new Map([['window.active', 2]]));
      assert.equal(store.deleteIds(['c'], 'local'), 0);
      assert.equal(store.deleteAll('box'), 1);
      assert.equal(store.deleteIds(['a', 'missing']), 1);
      assert.equal(store.count(), 1);
    });

    test('retention goes by the end of a range and the begin of a point', () => {
      const store = storeWith(
        signal({ id: 'old point', beginMs: 999 }),
        signal({ id: 'point', beginMs: 1000 }),
        signal({ id: 'old range', beginMs: 0, endMs: 999 }),
        signal({ id: 'range', beginMs: 0, endMs: 1000 }),
        signal({ id: 'inverted', beginMs: 2000, endMs: 999 }),
        signal({ id: 'remote', beginMs: 0, source: 'box' }),
      );
      assert.equal(store.pruneBefore(1000, 'local'), 3);
      const left = store.queryRange({ fromMs: -1, toMs: 5000 }).map((row) => row.id);
      assert.deepEqual(left, ['range', 'remote', 'point']);
    });

    test('a change report names every row that moved, appeared or went', () => {
      const store = storeWith(signal({ id: 'a', beginMs: 1 }));
      const changes = changesOf(store);
      const type = 'window.active';
      store.upsert(signal({ id: 'a', beginMs: 2 }));
      store.upsert(signal({ id: 'a', beginMs: 2, endMs: 3 }));
      store.upsertMany([signal({ id: 'b', beginMs: 4 }), signal({ id: 'b', beginMs: 5 })]);
      store.deleteIds(['a', 'missing']);
      store.deleteIds(['missing']);
      store.pruneBefore(6);
      store.deleteAll();
      store.upsert(signal({ id: 'c', beginMs: 7 }));
      store.deleteAll('local');
      const rows = (...begins: number[]) => ({ kind: 'rows', rows: begins.map((beginMs) => ({ type, beginMs })) });
      assert.deepEqual(changes, [
        rows(1, 2),
        rows(2),
        rows(4, 4, 5),
        rows(2),
        { kind: 'before', cutoffMs: 6 },
        rows(7),
        { kind: 'all' },
      ]);
    });

    test('a listener that throws or leaves disturbs neither the write nor the others', () => {
      const store = open();
      const calls: string[] = [];
      const listener = () => calls.push('twice');
      store.onSignalsChanged(() => {
        throw new Error('broken cache');
      });
      const leave = store.onSignalsChanged(listener);
      store.onSignalsChanged(listener);
      store.upsert(signal());
      leave();
      leave();
      store.upsert(signal());
      assert.equal(calls.length, 3);
      assert.equal(store.count(), 1);
    });

    test('a value comes back as its JSON, and a prefix has no wildcards', () => {
      const store = open();
      for (const key of ['a.', 'a.b', 'A.b', 'a%', 'a_c', 'aXc', '\u{ffff}', '\u{1f600}']) store.kvSet(key, key);
      assert.deepEqual(store.kvKeys('a.'), ['a.', 'a.b']);
      assert.deepEqual(store.kvKeys('a_'), ['a_c']);
      assert.deepEqual(store.kvKeys().slice(-2), ['\u{1f600}', '\u{ffff}']);
      store.kvSet('a.b', undefined);
      assert.equal(store.kvGet('a.b'), null);
      store.kvDelete('a.b');
      assert.equal(store.kvGet('a.b'), undefined);
      const { generation } = store;
      store.kvDelete('a.b');
      assert.equal(store.generation, generation);
    });

    test('a new note ends the running one, or says why it cannot', () => {
      const store = open();
      const day = 24 * HOUR;
      store.saveNote(note({ id: 'open', time: 1000 }));
      store.saveNote(note({ id: 'ended', time: 1000, endMs: 1500 }));
      store.saveNote(note({ id: 'point', time: 1000, noEnd: true }));
      const { generation } = store;
      const refused: [fields: Parameters<typeof note>[0], closeId: string, reason: string][] = [
        [{ time: 2000, endMs: 3000 }, 'missing', 'close_needs_point'],
        [{ time: 2000 }, 'missing', 'close_unknown'],
        [{ time: 2000 }, 'ended', 'close_already_ended'],
        [{ time: 2000 }, 'point', 'close_no_end'],
        [{ time: 1000 }, 'open', 'close_not_before'],
        [{ time: 1001 + day }, 'open', 'close_too_long'],
      ];
      for (const [fields, closeId, reason] of refused) {
        assert.deepEqual(store.saveNote(note({ id: 'new', ...fields }), closeId), { ok: false, reason });
      }
      assert.throws(() => store.saveNote(note({ id: 'ended', time: 2000 }), 'open'));
      assert.equal(store.getNote('open')?.endMs, null);
      assert.equal(store.generation, generation);

      assert.deepEqual(store.saveNote(note({ id: 'new', time: 1000 + day }), 'open'), { ok: true });
      const { endMs, updatedMs } = store.getNote('open') ?? {};
      assert.deepEqual({ endMs, updatedMs }, { endMs: 1000 + day, updatedMs: 1000 + day });
      assert.equal(store.generation, generation + 1);
    });

    test('a patch keeps the rules of a note', () => {
      const store = open();
      store.saveNote(note({ id: 'a', time: 1000, noEnd: true, workspace: 'repo:x' }));
      assert.equal(store.updateNote('missing', { text: 'new' }, 2), null);
      const changed = store.updateNote('a', { endMs: 2000, workspace: null }, 2);
      assert.deepEqual(changed, note({ id: 'a', time: 1000, endMs: 2000, updatedMs: 2 }));
      assert.throws(
        () => store.updateNote('a', { endMs: 1001 + 24 * HOUR }, 3),
        /^TypeError: invalid note \(endMs\): /,
      );
      assert.throws(() => store.updateNote('a', { noEnd: true }, 3), /invalid note \(noEnd\)/);
      assert.deepEqual(store.getNote('a'), changed);
    });

    test('notes are listed and deleted by their time alone', () => {
      const store = open();
      for (const fields of [{ time: 900, endMs: 1500 }, { time: 1000 }, { time: 2000 }]) store.saveNote(note(fields));
      assert.deepEqual(
        store.notesBetween(1000, 2000).map((each) => each.time),
        [1000],
      );
      assert.equal(store.deleteNotesBetween(1000, 2000), 1);
      assert.equal(store.deleteNote('note-900'), true);
      assert.equal(store.deleteNote('note-900'), false);
      assert.equal(store.notesBetween(0, 5000).length, 1);
    });

    test('a transaction reports once, after all of its writes', () => {
      const store = open();
      const seen: unknown[] = [];
      store.onSignalsChanged((change) => seen.push([change, store.count(), store.kvGet('key')]));
      const answer = store.transaction(() => {
        store.upsert(signal({ beginMs: 1 }));
        store.transaction(() => store.upsert(signal({ beginMs: 2 })));
        store.kvSet('key', 'value');
        return 'done';
      });
      assert.equal(answer, 'done');
      const rows = [1, 2].map((beginMs) => ({ type: 'window.active', beginMs }));
      assert.deepEqual(seen, [[{ kind: 'rows', rows }, 2, 'value']]);
    });

    test('a transaction that throws leaves nothing but a new generation', () => {
      const store = storeWith(signal({ id: 'kept', beginMs: 5 }));
      const changes = changesOf(store);
      let generationInside = 0;
      const failing = () =>
        store.transaction(() => {
          store.upsert(signal());
          store.kvSet('key', 1);
          store.saveNote(note());
          store.deleteIds(['kept']);
          generationInside = store.generation;
          throw new Error('no');
        });
      assert.throws(failing, /^Error: no$/);
      assert.deepEqual(
        store.queryRange({ fromMs: 0, toMs: 10 }).map((row) => row.id),
        ['kept'],
      );
      assert.equal(store.kvGet('key'), undefined);
      assert.deepEqual(store.notesBetween(0, 5000), []);
      assert.deepEqual(changes, []);
      assert.ok(store.generation > generationInside, 'what was read inside must not pass for current');
    });

    test('a part of a transaction that failed is undone by itself', () => {
      const store = open();
      const changes = changesOf(store);
      store.transaction(() => {
        store.upsert(signal({ id: 'a' }));
        assert.throws(() =>
          store.transaction(() => {
            store.upsert(signal({ id: 'b' }));
            throw new Error('no');
          }),
        );
      });
      assert.equal(store.count(), 1);
      assert.equal(changes.length, 1);
    });
  });
}
