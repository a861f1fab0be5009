import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LockHolds, SamplerLifecycle } from '../../../src/core/runtime/sampler.js';
import { WindowVisibilityPush } from '../../../src/core/runtime/windowVisibilityPush.js';

function recordingSampler(calls: string[], name: string) {
  return { start: () => void calls.push(`start ${name}`), stop: () => void calls.push(`stop ${name}`) };
}

test('after a suspend only the samplers with a running timer start again', () => {
  const calls: string[] = [];
  const names = ['microphone', 'wifi'];
  const lifecycle = new SamplerLifecycle(names.map((name) => ({ name, sampler: recordingSampler(calls, name) })));
  lifecycle.halt();
  assert.deepEqual(
    lifecycle.resume((name) => name === 'microphone'),
    ['microphone'],
  );
  assert.deepEqual(calls, ['stop microphone', 'stop wifi', 'start microphone']);
});

test('a lock stops a sampler once, and the unlock starts only what it stopped', () => {
  const calls: string[] = [];
  const holds = new LockHolds();
  const microphone = recordingSampler(calls, 'microphone');
  const skipped = [true, true, false, false].map((locked) => holds.skip('microphone', microphone, locked));
  assert.deepEqual(skipped, [true, true, false, false]);
  assert.deepEqual(calls, ['stop microphone', 'start microphone']);
});

test('the page hears of every load, and otherwise only of changes', () => {
  const sent: boolean[] = [];
  const push = new WindowVisibilityPush((visible) => sent.push(visible));
  push.changed(true);
  push.changed(false);
  push.changed(false);
  push.loaded(false);
  push.loaded(true);
  push.changed(true);
  assert.deepEqual(sent, [false, false, true]);
});
