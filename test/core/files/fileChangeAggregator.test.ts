import assert from 'node:assert/strict';
import { test } from 'node:test';
import { FileChangeAggregator, MAX_DISCARDED_RANGES } from '../../../src/core/files/fileChangeAggregator.js';
import type { FileChangeEvent } from '../../../src/core/providers/ports.js';
import { createScopedStore } from '../../../src/core/remote/scopedStore.js';
import type { SignalStore } from '../../../src/core/store/contract.js';
import { at } from '../../support/at.js';
import { recorded, recorder } from '../../support/recorded.js';

const ROOT = '/work/app';

function change(time: string, path: string, kind: FileChangeEvent['kind'] = 'update', root = ROOT): FileChangeEvent {
  return { path, kind, atMs: at(time), root };
}

/** So many distinct files. */
function files(time: string, count: number, folder = ROOT, root = ROOT): FileChangeEvent[] {
  return Array.from({ length: count }, (_, index) => change(time, `${folder}/${index}.txt`, 'create', root));
}

function aggregatorOver(store: SignalStore) {
  return new FileChangeAggregator({ store, bucketMinutes: 5, burstThreshold: 200 });
}

function setUp() {
  const { store } = recorder();
  return { store, aggregator: aggregatorOver(store), rows: () => rowsOf(store) };
}

function rowsOf(store: SignalStore) {
  return recorded(
    store,
    'file.changed',
    (data) => `${data['FilePath']} ${data['count']}${data['burst'] ? ' burst' : ''}`,
  );
}

test('the changes of one path in one bucket are one row, under its first spelling', () => {
  const { store, aggregator, rows } = setUp();
  const windows = 'D:\\Work';
  aggregator.add([
    change('09:00', 'D:\\Work\\Plan.txt', 'create', windows),
    change('09:01', 'd:/work/PLAN.TXT', 'update', windows),
    change('09:02', `${ROOT}/Read.me`),
    change('09:03', `${ROOT}/read.me`),
    change('09:04:59.999', `${ROOT}/edge`),
    change('09:05', `${ROOT}/edge`),
    change('09:05', ''),
    { ...change('09:05', 'x'), atMs: Number.NaN },
  ]);
  assert.equal(aggregator.flush(at('09:05')), 5);
  const expected = [
    '09:00:00-09:01:00 D:\\Work\\Plan.txt 2',
    `09:02:00-09:02:00 ${ROOT}/Read.me 1`,
    `09:03:00-09:03:00 ${ROOT}/read.me 1`,
    `09:04:59.999-09:04:59.999 ${ROOT}/edge 1`,
    `09:05:00-09:05:00 ${ROOT}/edge 1`,
  ];
  assert.deepEqual(rows(), expected);
  assert.equal(aggregator.flush(at('09:05:30')), 0, 'what did not change is not written again');
  assert.deepEqual(store.queryRange({ fromMs: 0, toMs: at('09:01') })[0]?.data, {
    FilePath: 'D:\\Work\\Plan.txt',
    count: 2,
    burst: false,
    kinds: { create: 1, update: 1, delete: 0 },
  });
});

test('a root that touches too many paths becomes one row, and only its own rows go', () => {
  const { store, aggregator, rows } = setUp();
  const remote = createScopedStore(store, 'lab7');
  for (const each of [aggregator, aggregatorOver(remote)]) {
    each.add([change('09:04', `${ROOT}/before.txt`), change('09:05', '/other/x', 'update', '/other')]);
    each.add(files('09:05', 200));
    each.flush(at('09:06'));
  }
  assert.equal(store.count(), 2 * 202);
  aggregator.add([change('09:07', `${ROOT}/one-more`, 'delete')]);
  aggregator.flush(at('09:07'));
  assert.equal(store.count('lab7'), 202);
  store.deleteAll('lab7');
  assert.deepEqual(rows().sort(), [
    `09:04:00-09:04:00 ${ROOT}/before.txt 1`,
    '09:05:00-09:05:00 /other/x 1',
    `09:05:00-09:07:00 ${ROOT} 201 burst`,
  ]);
});

test('an earlier run and this one count into the same rows', () => {
  const { store, aggregator, rows } = setUp();
  aggregator.add([
    change('09:01', `${ROOT}/a`),
    change('09:01', `${ROOT}/a`),
    change('09:01', '/other/b', 'update', '/other'),
  ]);
  aggregator.add(files('09:01', 150, `${ROOT}/lib`));
  aggregator.flush(at('09:01'));

  const second = aggregatorOver(store);
  second.add([change('09:02', `${ROOT}/a`)]);
  second.flush(at('09:02'));
  assert.ok(rows().includes(`09:01:00-09:02:00 ${ROOT}/a 3`));
  second.add(files('09:03', 100, `${ROOT}/bin`));
  second.flush(at('09:03'));
  assert.deepEqual(rows().sort(), ['09:01:00-09:01:00 /other/b 1', `09:01:00-09:03:00 ${ROOT} 253 burst`]);

  const third = aggregatorOver(store);
  third.add(files('09:04', 7, `${ROOT}/lib`));
  third.flush(at('09:04'));
  const collective = store.queryRange({ fromMs: 0, toMs: at('10:00') }).find((row) => row.data['burst']);
  assert.deepEqual(collective?.data['folders'], [
    { path: `${ROOT}/lib`, count: 157, kinds: { create: 157, update: 0, delete: 0 } },
    { path: `${ROOT}/bin`, count: 100, kinds: { create: 100, update: 0, delete: 0 } },
  ]);
});

test('late changes still count for two buckets, and memory holds no more', () => {
  const { aggregator, rows } = setUp();
  aggregator.add([change('09:00', '/a'), change('09:05', '/b'), change('09:10', '/c'), change('09:00', '/a')]);
  assert.equal(aggregator.pendingBucketCount, 3);
  aggregator.add([change('09:15', '/d'), change('09:01', '/a')]);
  assert.equal(aggregator.pendingBucketCount, 3);
  assert.deepEqual(rows(), ['09:00:00-09:00:00 /a 2'], 'stored before it left memory, also without a flush');
  aggregator.flush(at('09:40'));
  assert.equal(aggregator.pendingBucketCount, 0);
});

test('a clock that ran ahead does not stop the recording once it is set back', () => {
  const { aggregator, rows } = setUp();
  aggregator.add([change('12:00', '/ahead')]);
  aggregator.flush(at('09:00'));
  aggregator.add([change('09:01', '/a')]);
  aggregator.flush(at('09:01'));
  assert.deepEqual(rows(), ['09:01:00-09:01:00 /a 1', '12:00:00-12:00:00 /ahead 1']);
});

test('deleted changes never return, late ones included', () => {
  const { store, aggregator, rows } = setUp();
  aggregator.add([
    change('09:00', '/a'),
    change('09:01', '/a'),
    change('09:03', '/b'),
    ...files('09:03', 201, '/other', '/other'),
  ]);
  aggregator.flush(at('09:03'));
  const nowMs = at('09:03:30');
  store.deleteRange(at('09:01'), at('10:00'));
  aggregator.discardRange(at('09:01'), at('10:00'), nowMs);
  aggregator.add([change('09:02', '/late'), change('09:04', '/a')]);
  aggregator.flush(at('09:04'));
  // A row that ends where the range begins lies outside it.
  assert.deepEqual(rows(), ['09:00:00-09:04:00 /a 3']);

  for (let index = 0; index < MAX_DISCARDED_RANGES; index++) aggregator.discardRange(index, index + 1);
  aggregator.add([change('09:02', '/late')]);
  aggregator.clear();
  assert.equal(aggregator.flush(at('09:05')), 0);
});

test('a write that fails is made up for by the next flush', () => {
  const { store } = recorder();
  let locked = true;
  const transaction: SignalStore['transaction'] = (run) =>
    store.transaction(() => {
      const result = run();
      if (locked) throw new Error('database is locked');
      return result;
    });
  const faulty = new Proxy(store, {
    get: (target, key) => {
      const value = key === 'transaction' ? transaction : Reflect.get(target, key, target);
      return typeof value === 'function' ? value.bind(target) : value;
    },
  });
  const aggregator = aggregatorOver(faulty);
  aggregator.add(files('09:00', 3));
  assert.throws(() => aggregator.flush(at('09:00')), /locked/);
  assert.equal(store.count(), 0);
  assert.throws(() => aggregator.add(files('09:20', 3)), /locked/, 'the old bucket has to leave memory');
  locked = false;
  aggregator.flush(at('09:21'));
  assert.equal(store.count(), 6);
});
