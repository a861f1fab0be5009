import assert from 'node:assert/strict';
import { test } from 'node:test';
import { keepRunningSettings } from '../../../src/core/config/configChanges.js';

test('the settings form keeps the sections that are saved elsewhere', () => {
  const running = { api: { port: 1 }, telemetry: { asked: true } };
  assert.deepEqual(keepRunningSettings({ api: { port: 2 }, ui: {} }, running), { ...running, ui: {} });
  assert.equal(keepRunningSettings(null, running), null);
});
