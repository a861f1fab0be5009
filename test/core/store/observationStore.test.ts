import assert from 'node:assert/strict';
import { readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { Backlog } from '../../../src/core/store/backlog.js';
import { MemoryStore } from '../../../src/core/store/memoryStore.js';
import { ObservationStore } from '../../../src/core/store/observationStore.js';
import { signal } from '../../support/signals.js';
import { tempFolder } from '../../support/tempFolder.js';

test('refused rows wait in their latest version, and a row that is never taken holds up no other', (t) => {
  const refused = new Set(['open', 'broken']);
  class PickyStore extends MemoryStore {
    override upsertMany(signals: Parameters<MemoryStore['upsertMany']>[0]): void {
      if (signals.some(({ id }) => refused.has(id))) throw new Error('refused');
      super.upsertMany(signals);
    }
  }
  const store = new PickyStore();
  const reports: string[] = [];
  const backlog = new Backlog(path.join(tempFolder(t), 'backlog.json'));
  const observations = new ObservationStore(store, backlog, (failure) =>
    reports.push(failure === null ? 'ok' : 'failed'),
  );

  observations.upsert(signal({ id: 'open', beginMs: 10, endMs: 20 }));
  observations.upsert(signal({ id: 'open', beginMs: 10, endMs: 30 }));
  assert.equal(observations.latestOfType('window.active')?.endMs, 30);
  refused.delete('open');
  observations.flush();
  assert.equal(store.get('open')?.endMs, 30);

  observations.upsert(signal({ id: 'broken', beginMs: 40 }));
  observations.upsert(signal({ id: 'next', beginMs: 50 }));
  assert.notEqual(store.get('next'), null);
  refused.clear();
  observations.upsert(signal({ id: 'last', beginMs: 60 }));
  assert.equal(store.count(), 4);
  assert.deepEqual(reports, ['failed', 'failed', 'failed', 'failed', 'ok']);
});

test('the copy of a backlog that a kill left half written does not stay', (t) => {
  const folder = tempFolder(t);
  for (const name of ['backlog.json.4711.tmp', 'config.json']) writeFileSync(path.join(folder, name), '{"rows":[');
  assert.ok(new Backlog(path.join(folder, 'backlog.json')).isEmpty);
  assert.deepEqual(readdirSync(folder), ['config.json']);
});
