import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ForegroundTracker } from '../../../src/core/foreground/foregroundTracker.js';
import type { ActiveWindowInfo } from '../../../src/core/providers/ports.js';
import { compileExclusions, DEFAULT_EXCLUSIONS } from '../../../src/shared/config/exclusions.js';
import { at } from '../../support/at.js';
import { recorded, recorder } from '../../support/recorded.js';

const PRESENT = { userActive: true, locked: false };

function win(processName: string, title = processName, more: Partial<ActiveWindowInfo> = {}): ActiveWindowInfo {
  return { processId: 7, processName, path: `/usr/bin/${processName}`, title, ...more };
}

function setUp({ minSegmentSec = 30, mergeGapSec = 5, recordTitles = true } = {}) {
  const { store, clock, setClock } = recorder();
  const exclusions = compileExclusions([...DEFAULT_EXCLUSIONS, { match: { name: 'game' }, mode: 'drop' }]);
  const tracker = new ForegroundTracker({ store, clock, minSegmentSec, mergeGapSec, recordTitles, exclusions });
  return {
    store,
    tracker,
    setClock,
    rows: () => recorded(store, 'window.active', (data) => `${data['ProcessName']} ${data['WindowTitle']}`),
    /** Samples the same window every two seconds, both ends included. */
    see(sample: ActiveWindowInfo | null, from: string, to = from, context = PRESENT) {
      for (let ms = at(from); ms <= at(to); ms += 2000) {
        clock.set(ms);
        tracker.sample(sample, context);
      }
    },
  };
}

test('a short interruption by nothing does not cut a segment, another window does', () => {
  for (const [between, expected] of [
    [null, ['09:00:00-09:00:50 editor editor']],
    [win('LogonUI.exe'), ['09:00:00-09:00:50 editor editor']],
    [win('game'), ['09:00:00-09:00:50 editor editor']],
    [win('chat'), []],
  ] as const) {
    const day = setUp();
    day.see(win('editor'), '09:00:00', '09:00:20');
    day.see(between, '09:00:22');
    day.see(win('editor'), '09:00:24', '09:00:50');
    assert.deepEqual(day.rows(), expected, `interrupted by ${between?.processName}`);
  }
  const late = setUp();
  late.see(win('editor'), '09:00:00', '09:00:40');
  late.see(null, '09:00:42');
  late.see(win('editor'), '09:00:48', '09:01:20');
  assert.equal(late.rows().length, 2);
});

test('rules keep the identity of a window out of every field', () => {
  const day = setUp();
  day.see(win('KeePassXC', 'Bank', { bundleId: 'org.keepassxc' }), '09:00:00', '09:00:20');
  day.see(win('firefox', 'Cinema — Private Browsing'), '09:00:22', '09:00:40');
  day.see(win('program', 'Orvane Novlet'), '09:00:42', '09:02:00');
  assert.deepEqual(day.store.latestOfType('window.active'), {
    id: `window.active:${at('09:00')}`,
    type: 'window.active',
    beginMs: at('09:00'),
    endMs: at('09:00:42'),
    data: { ProcessId: null, ProcessName: 'redacted', WindowTitle: '', FileName: '', redacted: true },
  });
  assert.equal(day.store.count(), 1);
});

test('without titles the rules still see them', () => {
  const day = setUp({ recordTitles: false });
  day.see(win('program', 'Orvane Novlet'), '09:00:00', '09:01:00');
  day.see(win('editor', 'one'), '09:02:00', '09:02:30');
  day.see(win('editor', 'two'), '09:02:32', '09:03:00');
  assert.deepEqual(day.rows(), ['09:02:00-09:03:00 editor']);
});

test('no window is read while nobody could be looking', async () => {
  const day = setUp();
  day.see(win('editor'), '09:00:00', '09:01:00');
  day.setClock('09:01:10');
  for (const context of [
    { userActive: false, locked: false },
    { userActive: true, locked: true },
  ]) {
    await day.tracker.sampleFrom(() => assert.fail('read'), context);
  }
  assert.deepEqual(day.rows(), ['09:00:00-09:01:10 editor editor']);
});

test('a window that was read before a pause does not come back during it', async () => {
  const day = setUp();
  day.see(win('editor'), '09:00:00', '09:01:00');
  let answer = (_window: ActiveWindowInfo) => {};
  const read = new Promise<ActiveWindowInfo>((resolve) => {
    answer = resolve;
  });
  const sampled = day.tracker.sampleFrom(() => read, PRESENT);
  day.tracker.stop();
  answer(win('editor'));
  await sampled;
  assert.equal(day.tracker.currentSegmentId, null);
  day.see(win('editor'), '10:00:00', '10:01:00');
  assert.deepEqual(day.rows(), ['09:00:00-09:01:00 editor editor', '10:00:00-10:01:00 editor editor']);
});

test('failed reads are bridged, a machine that slept is not', async () => {
  const day = setUp();
  day.see(win('editor'), '09:00:00', '09:01:00');
  await assert.rejects(
    day.tracker.sampleFrom(() => Promise.reject(new Error('helper')), PRESENT),
    /helper/,
  );
  day.see(win('editor'), '09:02:00');
  day.setClock('17:00');
  day.tracker.stopAtLastSample();
  day.see(win('editor'), '17:00:00', '17:01:00');
  assert.deepEqual(day.rows(), ['09:00:00-09:02:00 editor editor', '17:00:00-17:01:00 editor editor']);
});

test('a deleted segment does not come back with the next look at its window', () => {
  const day = setUp();
  day.see(win('editor'), '09:00:00', '09:01:00');
  day.tracker.stop();
  day.store.deleteAll();
  day.tracker.restartAfterDeletion(Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER);
  day.see(win('editor'), '09:01:02', '09:02:00');
  assert.deepEqual(day.rows(), ['09:01:02-09:02:00 editor editor']);
});

test('a title begins a segment of its own only when it lasts', () => {
  const day = setUp();
  for (let second = 0; second < 60; second += 2)
    day.see(win('terminal', `busy ${second}`), `09:00:${`${second}`.padStart(2, '0')}`);
  day.see(win('terminal', 'done'), '09:01:00', '09:01:28');
  day.see(win('editor', 'untitled'), '09:01:30', '09:01:32');
  day.see(win('editor', 'a.ts'), '09:01:34', '09:03:00');
  day.see(win('editor', 'b.ts'), '09:03:02', '09:03:10');
  day.see(win('editor', 'a.ts'), '09:03:12', '09:04:00');
  assert.deepEqual(day.rows(), [
    '09:00:00-09:01:00 terminal busy 0',
    '09:01:00-09:01:30 terminal done',
    '09:01:30-09:04:00 editor a.ts',
  ]);
});

test('an endless title is recorded by its start and its end, where the rules still find their words', () => {
  const day = setUp();
  const endless = 'word '.repeat(1_000_000);
  day.see(win('editor', `${endless}- Editor`), '09:00:00', '09:00:30');
  day.see(win('firefox', `${endless}Private Browsing`), '09:00:32', '09:01:02');
  const [first = '', second] = day.rows();
  assert.match(first, /editor word .{700,1000}….{200,300}- Editor$/);
  assert.equal(second, '09:00:32-09:01:02 redacted');
});

test('even the shortest pause is not bridged', () => {
  const day = setUp();
  day.see(win('editor'), '09:00:00', '09:01:00');
  day.tracker.stop();
  day.see(win('editor'), '09:01:03', '09:01:33');
  assert.deepEqual(day.rows(), ['09:00:00-09:01:00 editor editor', '09:01:03-09:01:33 editor editor']);
});
