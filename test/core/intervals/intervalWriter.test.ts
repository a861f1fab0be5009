import assert from 'node:assert/strict';
import { test } from 'node:test';
import { IntervalWriter, recoverOpenInterval } from '../../../src/core/intervals/intervalWriter.js';
import { at, span } from '../../support/at.js';
import { recorded, recorder } from '../../support/recorded.js';
import { signal } from '../../support/signals.js';

test('an interval reaches the store once it spans the minimum, and every change from then on', () => {
  const { store } = recorder();
  const writer = new IntervalWriter(store, 'user.active', { minDurationMs: 1000 });
  const rows = () => recorded(store, 'user.active', (data) => data['endReason']);

  writer.openAt(at('09:00'), { endReason: null });
  writer.extendTo(at('09:00:00.999'));
  assert.deepEqual([rows(), writer.isPersisted], [[], false]);
  assert.equal(writer.close(at('09:00:00.5'))?.endMs, at('09:00:00.5'), 'the caller learns of the interval anyway');
  assert.deepEqual(rows(), []);

  writer.openAt(at('10:00'), { endReason: null });
  writer.extendTo(at('10:00:05'));
  const generation = store.generation;
  writer.extendTo(at('10:00:02'));
  assert.equal(store.generation, generation, 'a poll that finds nothing new writes nothing');
  writer.close(at('09:59'), { endReason: 'idle' });
  assert.deepEqual(rows(), ['10:00:00-10:00:00 idle'], 'never before the begin');
});

test('a second interval cannot open over the first', () => {
  const { store } = recorder();
  const writer = new IntervalWriter(store, 'computer.active');
  writer.openAt(1.5, {});
  assert.throws(() => writer.openAt(5, {}), /^Error: computer\.active: an interval is already open/);
  assert.equal(writer.open?.id, 'computer.active:2');
});

test('a deletion never brings its rows back through the interval that is still open', () => {
  // open interval, deleted range, time of the deletion, what is stored after the next extension to that time
  const cases = [
    ['08:00-10:29:50', '10:00-11:00', '10:30', ['10:30:00-10:30:00']],
    ['08:00-10:29:50', '10:30-11:00', '10:45', ['08:00:00-10:29:50', '10:45:00-10:45:00']],
    ['09:10-10:29:50', '09:00-09:30', '10:30', ['09:30:00-10:30:00']],
    ['09:10-10:29:50', '08:00-09:10', '10:30', ['09:10:00-10:30:00']],
    ['09:10-10:29:50', '11:00-12:00', '10:30', ['09:10:00-10:30:00']],
  ] as const;
  for (const [open, deleted, now, expected] of cases) {
    const { store } = recorder();
    const writer = new IntervalWriter(store, 'session.locked');
    const { beginMs, endMs } = span(open);
    writer.openAt(beginMs, {});
    writer.extendTo(endMs);
    const range = span(deleted);
    store.deleteRange(range.beginMs, range.endMs);
    writer.restartAfterDeletion(range.beginMs, range.endMs, at(now));
    writer.extendTo(at(now));
    assert.deepEqual(recorded(store, 'session.locked'), expected, `${open} after the deletion of ${deleted}`);
  }
});

test('only the interval that a dead run left open is marked', () => {
  const { store } = recorder();
  assert.equal(recoverOpenInterval(store, 'user.active', 'unclean'), null);
  const row = (begin: string, data: object) =>
    signal({ type: 'user.active', beginMs: at(begin), endMs: at('12:00'), data: { ...data } });
  for (const [data, expected] of [
    [{ endReason: 'quit' }, 'quit'],
    [{}, undefined],
    [{ endReason: null }, 'unclean'],
  ] as const) {
    store.deleteAll();
    store.upsertMany([row('08:00', { endReason: null }), row('09:00', data)]);
    const found = recoverOpenInterval(store, 'user.active', 'unclean');
    assert.deepEqual(found?.data, data, 'answered as it was found');
    assert.deepEqual(store.latestOfType('user.active')?.data['endReason'], expected);
  }
});
