import assert from 'node:assert/strict';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { createAssistant } from '../../../src/core/brain/assistant.js';
import { DEFAULT_BRAIN_SETTINGS } from '../../../src/core/brain/settingsStore.js';
import { FakeShell } from '../../../src/shell/fake/fakeShell.js';
import { answer, modelServer } from '../../support/modelServer.js';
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
  save({ provider: 'claude', apiKey: 'of-claude' });
  save({ baseUrl: `${first.url}/v1///`, apiKey: ' of-first ' });
  assert.equal(assistant.settings().baseUrl, `${first.url}/v1`);
  for (const name of readdirSync(folder)) assert.doesNotMatch(readFileSync(path.join(folder, name), 'utf8'), /of-/);

  save({ baseUrl: `${first.url}/other`, apiKey: '  ' });
  await assistant.models();
  assert.equal(first.heard[0]?.headers.authorization, 'Bearer of-first');

  const { hasKey, hasClaudeKey } = save({ baseUrl: second.url });
  await assistant.models();
  assert.deepEqual([hasKey, hasClaudeKey, second.heard[0]?.headers.authorization], [false, true, undefined]);
  assert.equal(save({ provider: 'claude', apiKey: null }).hasClaudeKey, false);
});

test('a key whose address was lost with its file does not go to the default one', (t) => {
  const { save, folder } = open(t);
  save({ baseUrl: 'https://models.example/v1', apiKey: 'key' });
  writeFileSync(path.join(folder, 'brain.json'), '{');
  assert.equal(save({}).hasKey, false);
});

test('a change that is refused writes nothing', (t) => {
  const { save, secrets, folder } = open(t);
  secrets.isAvailable = false;
  const cases = [
    [{ apiKey: 'key' }, /no encryption is available/],
    [{ provider: 'other' }, /one of openai, claude/],
    [{ jsonMode: 'yes' }, /true or false/],
    [{ baseUrl: 'ftp://host' }, /http or https/],
    [{ baseUrl: '127.0.0.1:1234' }, /not a URL/],
    [{ baseUrl: 'https://me:secret@host' }, /must not carry credentials/],
    [{ model: ' '.repeat(201) }, /model is too long/],
    [{ apiKey: 5 }, /apiKey must be text/],
  ] as const;
  for (const [change, message] of cases) assert.throws(() => save(change), message);
  assert.deepEqual(readdirSync(folder), []);
});

test('broken files cost only what is broken in them', (t) => {
  const { assistant, save, secrets, folder } = open(t);
  save({ apiKey: 'key' });
  t.mock.method(secrets, 'decrypt', () => assert.fail('of another user'));
  for (const [stored, model] of [
    ['{"model": "m", "provider": "x", "jsonMode": "no", "baseUrl": 1}', 'm'],
    ['null', ''],
    ['{', ''],
  ] as const) {
    writeFileSync(path.join(folder, 'brain.json'), stored);
    const keys = { hasKey: false, keyUnreadable: true, hasClaudeKey: false, claudeKeyUnreadable: false };
    assert.deepEqual(assistant.settings(), { ...DEFAULT_BRAIN_SETTINGS, model, ...keys, encryptionAvailable: true });
  }
});
