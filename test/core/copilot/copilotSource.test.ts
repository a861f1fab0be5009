import assert from 'node:assert/strict';
import { appendFileSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { AgentCollector } from '../../../src/core/agents/agentCollector.js';
import { COPILOT_SOURCE, listCopilotLogs } from '../../../src/core/copilot/copilotSource.js';
import { parseCopilotWorkspace } from '../../../src/core/copilot/workspaceFile.js';
import { localFs } from '../../../src/core/fs/localFs.js';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { tempFolder } from '../../support/tempFolder.js';

test('a session is a folder with an event log', async (t) => {
  const stateDir = tempFolder(t);
  for (const name of ['ABC-123/events.jsonl', 'empty/workspace.yaml', '.locks/events.jsonl', '_x/events.jsonl']) {
    mkdirSync(path.dirname(path.join(stateDir, name)), { recursive: true });
    writeFileSync(path.join(stateDir, name), '');
  }
  const logs = await listCopilotLogs(localFs, stateDir, []);
  assert.deepEqual(
    logs.map(({ sessionId }) => sessionId),
    ['abc-123'],
  );
});

test('the metadata file is read as far as its form is known', () => {
  for (const [text, expected] of [
    ['name: Fix#12 # a comment', { name: 'Fix#12' }],
    ["name: 'it''s fine'", { name: "it's fine" }],
    ['name: "two\\nlines"', { name: 'two\nlines' }],
    ['name: "cut', { unreadable: true }],
    ['name: >-\n  folded', { unreadable: true }],
    ['name:\r\nclient_name: vscode-agent-host\r\n', { client: 'vscode-agent-host' }],
    ['name: ~', {}],
    ['name: # only a comment', {}],
    ['name: one\n  name: nested\nname: two', { name: 'two' }],
  ] as const) {
    assert.deepEqual(
      parseCopilotWorkspace(text),
      { name: undefined, client: undefined, unreadable: false, ...expected },
      text,
    );
  }
});

test('a session follows its metadata file, and loses its title only when the file is gone for good', async (t) => {
  const sessionStateDir = tempFolder(t);
  const folder = path.join(sessionStateDir, 's');
  mkdirSync(folder);
  const workspace = path.join(folder, 'workspace.yaml');
  const event = (type: string, data: object) =>
    `${JSON.stringify({ type, data, id: 'e', timestamp: '2026-09-15T08:00:00.000Z', parentId: null })}\n`;
  writeFileSync(
    path.join(folder, 'events.jsonl'),
    event('session.start', { context: { cwd: '/work/demo' } }) + event('user.message', { content: 'prompt' }),
  );
  const store = SqliteStore.open(':memory:');
  t.after(() => store.close());
  const copilot = new AgentCollector({ store, dir: sessionStateDir, source: COPILOT_SOURCE });
  const titleAfterScan = async (text?: string) => {
    if (text !== undefined) writeFileSync(workspace, text);
    const { errors } = await copilot.scan();
    assert.deepEqual(errors, []);
    const [row] = store.queryRange({ fromMs: 0, toMs: Number.MAX_SAFE_INTEGER });
    return row?.data['title'];
  };
  assert.equal(await titleAfterScan(), 'prompt');
  assert.equal(await titleAfterScan('id: s\nname: first\n'), 'first');
  assert.equal(await titleAfterScan('name: still being written\n'), 'first');
  assert.equal(await titleAfterScan('id: s\nname: "unreadable\n'), 'first');
  assert.equal(await titleAfterScan('id: s\nname: second\nclient_name: cli\n'), 'second');
  assert.equal(copilot.getSessions(0, Number.MAX_SAFE_INTEGER)[0]?.client, 'cli');
  rmSync(workspace);
  assert.equal(await titleAfterScan(), 'second');
  assert.equal(await titleAfterScan(), 'prompt');
  assert.equal(await titleAfterScan('id: s\nname: back\n'), 'back');

  await copilot.seedAtEnd();
  store.kvDelete('copilot.session.s');
  copilot.dropCaches();
  appendFileSync(path.join(folder, 'events.jsonl'), event('user.message', { content: 'next prompt' }));
  assert.equal(await titleAfterScan(), 'next prompt');
});

test('a fork counts nothing from before its start, and a clock that is set back later loses nothing', async (t) => {
  const dir = tempFolder(t);
  mkdirSync(path.join(dir, 'fork'));
  const store = SqliteStore.open(':memory:');
  t.after(() => store.close());
  const event = (type: string, minute: number, data: object = {}) =>
    `${JSON.stringify({ type, data, id: `e${minute}`, timestamp: new Date(minute * 60_000), parentId: null })}\n`;
  const turn = (minute: number) =>
    event('user.message', minute, { content: `at ${minute}` }) +
    event('assistant.message', minute) +
    event('session.usage_record', minute, { usage: { model: 'm', outputTokens: minute } });
  const sumsAfter = async (text: string) => {
    appendFileSync(path.join(dir, 'fork', 'events.jsonl'), text);
    const copilot = new AgentCollector({ store, dir, source: COPILOT_SOURCE });
    await copilot.scan();
    const [session] = copilot.getSessions(0, Number.MAX_SAFE_INTEGER);
    return session && [session.title, session.prompts.length, session.tokens['copilot/m']?.output];
  };
  assert.equal(await sumsAfter(event('session.start', 100) + turn(1)), undefined);
  assert.deepEqual(await sumsAfter(turn(2) + turn(100)), ['at 100', 1, 100]);
  assert.deepEqual(await sumsAfter(turn(50)), ['at 100', 2, 150]);
});
