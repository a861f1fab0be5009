import assert from 'node:assert/strict';
import { test } from 'node:test';
import { DEFAULT_AGENT_OPTIONS } from '../../../../src/core/agents/agentOptions.js';
import { deriveSession } from '../../../../src/core/agents/deriveSession.js';
import { MemoryStore } from '../../../../src/core/store/memoryStore.js';
import { Dice, timesOf } from '../../../../src/main/checks/sweep/syntheticDay/dayGrid.js';
import { seededProcessNames, seedSyntheticDay } from '../../../../src/main/checks/sweep/syntheticDay/seed.js';
import { claudeSessions, codexSession } from '../../../../src/main/checks/sweep/syntheticDay/sessions.js';
import { DAY_MS } from '../../../../src/shared/base/time.js';
import type { SignalType } from '../../../../src/shared/model/signals.js';

const dayStartMs = Date.UTC(2026, 8, 21);
const store = new MemoryStore();
const seeded = seedSyntheticDay(store, { dayStartMs });
const rowsOf = (type: SignalType) => store.queryRange({ fromMs: dayStartMs, toMs: dayStartMs + DAY_MS, types: [type] });
const clock = (ms: number | null) => new Date(ms ?? 0).toISOString().slice(11, 19);

test('the day has the rows that the checks count on, also when it is written twice', () => {
  assert.deepEqual(seeded, {
    'computer.active': 2,
    'user.active': 14,
    'session.locked': 2,
    'window.active': 187,
    'window.active:Code': 48,
    'window.active:Google Chrome': 35,
    'window.active:Microsoft Visual Studio': 29,
    'window.active:WindowsTerminal': 27,
    'window.active:Microsoft Outlook': 13,
    'window.active:ms-teams': 13,
    'window.active:claude': 11,
    'window.active:explorer': 6,
    'window.active:Slack': 4,
    'window.active:redacted': 1,
    'file.changed': 145,
    'git.commit': 9,
    'git.event': 5,
    'git.checkout': 3,
    'agent.block': 9,
    'audio.capture': 4,
    'wifi.connected': 4,
    'wifi.scan': 32,
    'tracker.paused': 1,
    'tracker.error': 1,
    'ssh.session': 1,
    'remote.devbox': 5,
    'claude.sessions': 4,
    'claude.sessionWorkspaces': 3,
    'codex.sessions': 1,
    'codex.sessionWorkspaces': 1,
  });
  assert.deepEqual(seedSyntheticDay(store, { dayStartMs }), seeded);
  assert.deepEqual([store.count('local'), store.count('devbox')], [414, 5]);
  assert.equal(seededProcessNames(seeded).length, 9);
});

test('windows, commits and prompts draw in their order', () => {
  const windows = rowsOf('window.active');
  assert.ok(windows.every((row, index) => row.beginMs >= (windows[index - 1]?.endMs ?? 0)));
  assert.equal(clock(windows.at(-1)?.beginMs ?? null), '18:28:26');
  assert.deepEqual(
    rowsOf('git.commit').map(({ data }) => data['Changes']),
    [12, 7, 12, 10, 9, 11, 11, 1, 2],
  );
  assert.deepEqual(
    rowsOf('agent.block').map(
      ({ beginMs, endMs, data }) => `${clock(beginMs)}-${clock(endMs)} ${data['promptCount']} ${data['title']}`,
    ),
    [
      '07:20:00-08:35:00 5 Ladezeiten der Kundenliste messen',
      '08:02:00-08:16:20 2 Kundenliste: Filter über mehrere Spalten',
      '10:38:00-11:47:20 6 Kundenliste: Filter über mehrere Spalten',
      '11:00:00-11:03:20 1 Zeitplan: Rundung auf Viertelstunden (WI 6021)',
      '11:07:00-11:10:20 1 Aurora.Web: Saldenliste',
      '13:10:00-14:23:20 6 Kundenliste: Filter über mehrere Spalten',
      '13:28:00-14:47:20 7 Zeitplan: Rundung auf Viertelstunden (WI 6021)',
      '16:00:00-17:35:00 1 Zeitplan: Rundung auf Viertelstunden (WI 6021)',
      '18:41:00-18:56:20 3 Aurora.Api: Healthcheck',
    ],
  );
});

test('a subagent is booked once, and the usage of Codex gets through its parser', () => {
  const at = timesOf(dayStartMs);
  for (const state of claudeSessions(at, new Dice())) {
    const { tokens, prompts } = deriveSession(state, DEFAULT_AGENT_OPTIONS);
    assert.equal(tokens['claude-haiku-4-5']?.output ?? 0, Math.floor(prompts.length / 3) * 700);
  }
  const { input, cacheRead, output } =
    deriveSession(codexSession(at), DEFAULT_AGENT_OPTIONS).tokens['gpt-test-1'] ?? {};
  assert.deepEqual([input, cacheRead, output], [20_000, 70_000, 2300]);
});
