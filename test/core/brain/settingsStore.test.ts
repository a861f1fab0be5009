import assert from 'node:assert/strict';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { setImmediate as turn } from 'node:timers/promises';
import { type Assistant, createAssistant } from '../../../src/core/brain/assistant.js';
import { DEFAULT_BRAIN_SETTINGS } from '../../../src/core/brain/settingsStore.js';
import { KeySecrets, VaultLockedError } from '../../../src/shell/common/keySecrets.js';
import { FakeShell } from '../../../src/shell/fake/fakeShell.js';
import { answer, chatAnswer, modelServer } from '../../support/modelServer.js';
import { tempFolder } from '../../support/tempFolder.js';

function open(t: TestContext) {
  const folder = tempFolder(t);
  const { secrets } = new FakeShell();
  const assistant = createAssistant(folder, secrets);
  return {
    folder,
    secrets,
    assistant,
    save: (change: object) => assistant.save({ ...DEFAULT_BRAIN_SETTINGS, ...change }),
  };
}

test('a key goes only to the server it was entered for', async (t) => {
  const { assistant, save, folder } = open(t);
  const [first, second] = [await modelServer(t, answer(200, {})), await modelServer(t, answer(200, {}))];
  await save({ provider: 'claude', apiKey: 'of-claude' });
  await save({ baseUrl: `${first.url}/v1///`, apiKey: ' of-first ' });
  assert.equal((await assistant.settings()).baseUrl, `${first.url}/v1`);
  for (const name of readdirSync(folder)) assert.doesNotMatch(readFileSync(path.join(folder, name), 'utf8'), /of-/);

  await save({ baseUrl: `${first.url}/other`, apiKey: '  ' });
  await assistant.models();
  assert.equal(first.heard[0]?.headers.authorization, 'Bearer of-first');

  const { hasKey, hasClaudeKey } = await save({ baseUrl: second.url });
  await assistant.models();
  assert.deepEqual([hasKey, hasClaudeKey, second.heard[0]?.headers.authorization], [false, true, undefined]);
  assert.equal((await save({ provider: 'claude', apiKey: null })).hasClaudeKey, false);
});

test('a key whose address was lost with its file does not go to the default one', async (t) => {
  const { save, folder } = open(t);
  await save({ baseUrl: 'https://models.example/v1', apiKey: 'key' });
  writeFileSync(path.join(folder, 'brain.json'), '{');
  assert.equal((await save({})).hasKey, false);
});

test('a change that is refused writes nothing', async (t) => {
  const { save, secrets, folder } = open(t);
  secrets.isAvailable = false;
  const cases = [
    [{ apiKey: 'key' }, /keine Verschlüsselung verfügbar/],
    [{ provider: 'other' }, /one of openai, claude/],
    [{ jsonMode: 'yes' }, /true or false/],
    [{ baseUrl: 'ftp://host' }, /http or https/],
    [{ baseUrl: '127.0.0.1:1234' }, /not a URL/],
    [{ baseUrl: 'https://me:secret@host' }, /must not carry credentials/],
    [{ model: ' '.repeat(201) }, /model is too long/],
    [{ apiKey: 5 }, /apiKey must be text/],
  ] as const;
  for (const [change, message] of cases) await assert.rejects(save(change), message);
  assert.deepEqual(readdirSync(folder), []);
});

test('broken files cost only what is broken in them', async (t) => {
  const { assistant, save, secrets, folder } = open(t);
  await save({ apiKey: 'key' });
  t.mock.method(secrets, 'decrypt', () => assert.fail('of another user'));
  for (const [stored, model] of [
    ['{"model": "m", "provider": "x", "jsonMode": "no", "baseUrl": 1}', 'm'],
    ['null', ''],
    ['{', ''],
  ] as const) {
    writeFileSync(path.join(folder, 'brain.json'), stored);
    const keys = { hasKey: false, keyUnreadable: true, hasClaudeKey: false, claudeKeyUnreadable: false };
    assert.deepEqual(await assistant.settings(), {
      ...DEFAULT_BRAIN_SETTINGS,
      model,
      ...keys,
      encryptionAvailable: true,
      vaultLocked: false,
    });
  }
});

test('whatever needs the key first after the vault was opened has it', async (t) => {
  const folder = tempFolder(t);
  const { url, heard } = await modelServer(t, chatAnswer('Yes.'), answer(200, {}));
  // As after a start with a locked vault: nobody holds the master key, and it comes a moment after the question.
  const started = (): Assistant => createAssistant(folder, new KeySecrets(() => turn(Buffer.alloc(32, 1))));
  await started().save({ ...DEFAULT_BRAIN_SETTINGS, baseUrl: url, model: 'm', apiKey: 'key' });
  const { hasKey, encryptionAvailable } = await started().settings();
  assert.deepEqual([hasKey, encryptionAvailable], [true, true]);

  const recording = { store: { queryRange: () => [] }, agentSessions: () => [] };
  await started().ask(
    { question: 'Why?', fromDayKey: '1970-01-01', toDayKey: '1970-01-01', dayStarts: [0] },
    { read: async (question) => question(recording), repos: [], nowMs: 0, signal: new AbortController().signal },
  );
  await started().models();
  assert.deepEqual(
    heard.map(({ headers }) => headers.authorization),
    ['Bearer key', 'Bearer key'],
  );
});

test('behind a locked vault a key counts as stored, and only what needs it asks for the password', async (t) => {
  const folder = tempFolder(t);
  const { url, heard } = await modelServer(t, answer(200, {}), answer(200, {}));
  const vault = { isLocked: false, questions: 0, answer: async () => {} };
  const started = (): Assistant => {
    const fetchKey = async () => {
      if (vault.isLocked) throw new VaultLockedError();
      return Buffer.alloc(32, 1);
    };
    const unlock = () => {
      vault.questions += 1;
      return vault.answer();
    };
    return createAssistant(folder, new KeySecrets(fetchKey, unlock));
  };
  const change = { ...DEFAULT_BRAIN_SETTINGS, baseUrl: url, model: 'm' };
  await started().save({ ...change, apiKey: 'key' });

  Object.assign(vault, { isLocked: true, questions: 0 });
  const assistant = started();
  const { hasKey, keyUnreadable, vaultLocked } = await assistant.save({ ...change, model: 'n' });
  assert.deepEqual([hasKey, keyUnreadable, vaultLocked, vault.questions], [true, false, true, 0]);
  await assert.rejects(assistant.save({ ...change, apiKey: 'new' }), /Passwortspeicher deines Systems ist gesperrt/);
  await assert.rejects(assistant.models(), /Passwortspeicher deines Systems ist gesperrt/);
  assert.deepEqual([vault.questions, heard.length], [2, 0]);

  const request = new AbortController();
  vault.answer = () => new Promise(() => request.abort());
  const material = { read: () => assert.fail('cancelled'), repos: [], nowMs: 0, signal: request.signal };
  await assert.rejects(assistant.propose({ dayStartMs: 0, topics: [] }, material), { problem: 'cancelled' });

  vault.answer = async () => {
    vault.isLocked = false;
  };
  const unlocked = started();
  await unlocked.models();
  assert.equal(heard[0]?.headers.authorization, 'Bearer key');

  await unlocked.save({ ...change, apiKey: null });
  Object.assign(vault, { isLocked: true, questions: 0 });
  await started().models();
  assert.deepEqual([vault.questions, heard[1]?.headers.authorization], [0, undefined]);
});

test('a vault that never answers holds up the settings once, for a second', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const assistant = createAssistant(tempFolder(t), new KeySecrets(() => new Promise(() => {})));
  const first = assistant.settings();
  t.mock.timers.tick(1_000);
  for (const view of [await first, await assistant.settings()]) assert.equal(view.encryptionAvailable, false);
});
