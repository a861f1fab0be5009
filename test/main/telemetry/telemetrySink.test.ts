import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import https from 'node:https';
import { type TestContext, test } from 'node:test';
import { setImmediate as settle } from 'node:timers/promises';
import { createTelemetrySink } from '../../../src/main/telemetry/telemetrySink.js';
import { HOUR_MS } from '../../../src/shared/base/time.js';
import { tempFolder } from '../../support/tempFolder.js';
import { telemetryListener } from '../telemetryListener.js';

const PATIENCE_MS = 30_000;

async function sinkTo(t: TestContext, status: number | null) {
  const listener = await telemetryListener(t, status);
  const storageDirectory = tempFolder(t);
  const sink = await createTelemetrySink({
    connectionString: listener.connectionString,
    storageDirectory,
    appVersion: '1.0.0',
    installId: 'id',
  });
  const queued = () => readdirSync(storageDirectory, { recursive: true }).filter((name) => `${name}`.endsWith('.json'));
  return { ...listener, sink, queued };
}

test('the exporter never asks the site of its maker for settings', async (t) => {
  const outside = t.mock.method(https, 'request', () => assert.fail('a request left the machine'));
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const { sink } = await sinkTo(t, 200);
  t.mock.timers.tick(HOUR_MS);
  for (let turn = 0; turn < 20; turn++) await settle();
  await sink.shutdown(PATIENCE_MS, 'flush');
  assert.equal(outside.mock.callCount(), 0);
});

test('after a no, what was still batched is neither sent nor kept', async (t) => {
  const { sink, requests, queued } = await sinkTo(t, 200);
  sink.emit('telemetry_enabled', {});
  await sink.shutdown(PATIENCE_MS, 'discard');
  assert.deepEqual([requests, queued()], [[], []]);
});

test('after a no, what the service refused is not tried again', async (t) => {
  const { sink, requests, nextRequest, queued } = await sinkTo(t, 500);
  sink.emit('telemetry_enabled', {});
  await nextRequest();
  await sink.shutdown(PATIENCE_MS, 'discard');
  assert.deepEqual([requests.length, queued()], [1, []]);
});

test('what the service cannot take now waits in the queue folder', async (t) => {
  const { sink, queued } = await sinkTo(t, 429);
  sink.emit('telemetry_enabled', {});
  await sink.shutdown(PATIENCE_MS, 'flush');
  assert.equal(queued().length, 1);
});

test('a service that never answers does not hold the quit', async (t) => {
  const { sink, nextRequest } = await sinkTo(t, null);
  sink.emit('telemetry_enabled', {});
  await Promise.all([nextRequest(), sink.shutdown(10, 'flush')]);
});
