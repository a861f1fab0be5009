import assert from 'node:assert/strict';
import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { AgentCollector } from '../../../src/core/agents/agentCollector.js';
import { CODEX_SOURCE, listCodexRollouts } from '../../../src/core/codex/codexSource.js';
import { localFs } from '../../../src/core/fs/localFs.js';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { tempFolder } from '../../support/tempFolder.js';

const UUID = '0199A213-81C0-7800-8AA1-BBAB2A035A53';

test('rollouts lie in folders by day, and their names say the session', async (t) => {
  const sessions = tempFolder(t);
  const names = [
    `2026/10/01/rollout-2026-10-01T08-00-00-${UUID}.jsonl`,
    '2026/13/01/rollout-abc.jsonl',
    '2026/10/01/ROLLOUT-x.jsonl',
    '2026/10/01/notes.txt',
    '202/10/01/rollout-a.jsonl',
    '2026/1/01/rollout-b.jsonl',
    '2026/10/001/rollout-c.jsonl',
  ];
  for (const name of names) {
    mkdirSync(path.dirname(path.join(sessions, name)), { recursive: true });
    writeFileSync(path.join(sessions, name), '');
  }
  const errors: string[] = [];
  const files = await listCodexRollouts(localFs, sessions, errors);
  assert.deepEqual(files.map(({ sessionId }) => sessionId).sort(), [UUID.toLowerCase(), 'abc']);
  assert.deepEqual(await listCodexRollouts(localFs, path.join(sessions, 'none'), errors), []);
  assert.deepEqual(errors, []);
});

test('the lines after a seed know what the begin of the file says', async (t) => {
  const sessionsDir = tempFolder(t);
  const folder = path.join(sessionsDir, '2026/10/01');
  mkdirSync(folder, { recursive: true });
  const file = path.join(folder, 'rollout-s.jsonl');
  const line = (type: string, payload: object) =>
    `${JSON.stringify({ timestamp: '2026-10-01T08:00:00.000Z', type, payload })}\n`;
  const count = (total: number, last: number) =>
    line('event_msg', {
      type: 'token_count',
      info: {
        total_token_usage: { total_tokens: total, output_tokens: total },
        last_token_usage: { output_tokens: last },
      },
    });
  writeFileSync(
    file,
    line('session_meta', { id: 's', cwd: '/work/demo' }) +
      line('turn_context', { model: 'gpt-6-sol' }) +
      count(100, 100) +
      line('event_msg', { type: 'task_started' }),
  );
  const store = SqliteStore.open(':memory:');
  t.after(() => store.close());
  const codex = new AgentCollector({ store, dir: sessionsDir, source: CODEX_SOURCE });
  assert.deepEqual(await codex.seedAtEnd(), { filesSeen: 1, filesSeeded: 1, errors: [] });
  appendFileSync(file, line('response_item', { type: 'reasoning' }) + count(900, 30));
  await codex.scan();
  const [session] = codex.getSessions(0, Number.MAX_SAFE_INTEGER);
  assert.equal(session?.project, '/work/demo');
  assert.equal(session?.tokens['gpt-6-sol']?.output, 30);
  // The next scan begins in the middle of the file and compares with the total before it.
  appendFileSync(file, count(1000, 1));
  await codex.scan();
  assert.equal(codex.getSessions(0, Number.MAX_SAFE_INTEGER)[0]?.tokens['gpt-6-sol']?.output, 130);
});
