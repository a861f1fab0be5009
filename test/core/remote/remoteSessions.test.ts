import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  RemoteSessionStates,
  remoteAgentSessions,
  remoteAgentStates,
} from '../../../src/core/remote/remoteSessions.js';
import { createScopedStore } from '../../../src/core/remote/scopedStore.js';
import { MemoryStore } from '../../../src/core/store/memoryStore.js';

const MINUTE_MS = 60_000;

test('sessions of remote hosts are read with the block gap of their agent', () => {
  const base = new MemoryStore();
  const times = [MINUTE_MS, 21 * MINUTE_MS];
  const state = { messageTimes: times, promptTimes: times };
  createScopedStore(base, 'b').kvSet('codex.session.s', state);
  createScopedStore(base, 'a').kvSet('claude.session.s', state);
  createScopedStore(base, 'a').kvSet('claude.tail.x', 1);

  const stored = new RemoteSessionStates(base);
  const sessions = remoteAgentSessions(stored, { blockGapMinutes: 30 }, 0, 60 * MINUTE_MS, {
    codex: { blockGapMinutes: 10 },
  });
  assert.deepEqual(
    sessions.map(({ id, agent, source, blocks }) => [id, agent, source, blocks.length]),
    [
      ['s', 'claude-code', 'a', 1],
      ['s', 'codex', 'b', 2],
    ],
  );
  assert.deepEqual(remoteAgentSessions(stored, { blockGapMinutes: 30 }, 60 * MINUTE_MS, 90 * MINUTE_MS), []);
  assert.deepEqual(
    remoteAgentStates(stored).map(({ sourceId, agent }) => [sourceId, agent]),
    [
      ['a', 'claude-code'],
      ['b', 'codex'],
    ],
  );
});
