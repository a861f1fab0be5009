import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { PowerEvent } from '../../../src/core/providers/ports.js';
import { type PowerMonitor, ShellIdleProvider, ShellPowerEvents } from '../../../src/platform/power/shellPower.js';

function monitor(seconds = 0, state: ReturnType<PowerMonitor['idleState']> = 'active') {
  const listeners = new Map<PowerEvent, () => void>();
  return {
    listeners,
    idleSeconds: () => seconds,
    idleState: () => state,
    on(event: PowerEvent, run: () => void) {
      listeners.set(event, run);
      return () => assert.ok(listeners.delete(event), 'removed once');
    },
  };
}

test('an unknown presence is never taken for an answer', () => {
  for (const [seconds, expected] of [
    [-3, 0],
    [Number.NaN, 0],
    [7.5, 7.5],
  ] as const) {
    assert.equal(new ShellIdleProvider(monitor(seconds), 300).getIdleSeconds(), expected);
  }
  for (const [state, expected] of [
    ['locked', true],
    ['unknown', null],
    ['idle', false],
    ['active', false],
  ] as const) {
    assert.equal(new ShellIdleProvider(monitor(0, state), 300, 'win32').isLocked(), expected);
    assert.equal(new ShellIdleProvider(monitor(0, state), 300, 'linux').isLocked(), null);
  }
});

test('a listener that fails hears the next event, and is removed once', () => {
  const power = monitor();
  const heard: PowerEvent[] = [];
  const off = new ShellPowerEvents(power, 'linux').on((event) => {
    heard.push(event);
    throw new Error('closed');
  });
  power.listeners.get('suspend')?.();
  power.listeners.get('shutdown')?.();
  assert.deepEqual(heard, ['suspend', 'shutdown']);
  off();
  off();
  assert.equal(power.listeners.size, 0);
  new ShellPowerEvents(power, 'win32').on(() => {});
  assert.deepEqual([...power.listeners.keys()], ['suspend', 'resume', 'lock', 'unlock']);
});
