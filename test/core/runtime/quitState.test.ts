import assert from 'node:assert/strict';
import { test } from 'node:test';
import { QuitState, shuttingDownError } from '../../../src/core/runtime/quitState.js';
import { isShuttingDownError } from '../../../src/shared/model/shuttingDown.js';

test('the first reason to quit stays', () => {
  const quit = new QuitState();
  assert.equal(quit.isQuitting, false);
  assert.equal(quit.beginQuit('shutdown'), true);
  assert.equal(quit.beginQuit('quit'), false);
  assert.equal(quit.reason, 'shutdown');
  assert.equal(quit.isQuitting, true);
});

test('a page recognises the refusal of a quitting program', () => {
  const { message } = shuttingDownError();
  assert.equal(message, 'Der Tracker wird beendet. [tracker:shutting-down]');
  assert.equal(isShuttingDownError(new Error(`channel: ${message}`)), true);
  assert.equal(isShuttingDownError(message), true);
  for (const other of [new Error('untrusted sender'), 0, null, undefined]) {
    assert.equal(isShuttingDownError(other), false);
  }
});
