import assert from 'node:assert/strict';
import { test } from 'node:test';
import { RemoteHostSchema, slugFromAlias } from '../../../src/shared/config/remoteHosts.js';

test('an alias becomes a readable id that no other host bears', () => {
  const letters = 'abcdefghijklmnopqrstuvwxyzabcdefghijklmn';
  const cases: [alias: string, existing: string[], id: string][] = [
    ['user@devbox', [], 'devbox'],
    ['Dev Box.local', [], 'dev-box-local'],
    ['Bürö', [], 'buro'],
    ['a@b@c', [], 'c'],
    ['@', [], 'host'],
    ['local', [], 'local-2'],
    ['devbox', ['DevBox'], 'devbox-2'],
    ['devbox', ['devbox', 'devbox-2'], 'devbox-3'],
    [letters, [], letters.slice(0, 32)],
    [`${letters.slice(0, 31)}-x`, [], letters.slice(0, 31)],
    [letters, [letters.slice(0, 32)], `${letters.slice(0, 30)}-2`],
    [`${letters.slice(0, 29)}-xyz`, [`${letters.slice(0, 29)}-xy`], `${letters.slice(0, 29)}-2`],
  ];
  for (const [alias, existing, id] of cases) {
    assert.equal(slugFromAlias(alias, existing), id, alias);
  }
});

test('a host needs its id, alias and label, and gets defaults for the rest', () => {
  const host = RemoteHostSchema.parse({ id: 'a', sshAlias: 'me@a', label: ' A ' });
  assert.equal(host.label, 'A');
  assert.equal(host.git.enabled, true);
  assert.equal(host.files.enabled, false);
  assert.equal(host.sessions.pollSec, 300);
  assert.equal(host.importHistory, true);

  const cases: [host: object, messages: string[]][] = [
    [{ id: 'local', sshAlias: 'a', label: 'A' }, ['id: „local“ ist reserviert']],
    [{ id: 'Dev', sshAlias: 'a', label: 'A' }, ['id: a-z, 0-9 und „-“, höchstens 32 Zeichen']],
    [{ id: 'a', sshAlias: '-oProxyCommand=x', label: 'A' }, ['Der SSH-Host darf nicht mit „-“ beginnen.']],
    [
      { id: 'a', sshAlias: 'a\u00a0b', label: 'A' },
      ['Der SSH-Host darf keine Leerzeichen oder Steuerzeichen enthalten.'],
    ],
  ];
  for (const [input, messages] of cases) {
    const { error } = RemoteHostSchema.safeParse(input);
    assert.deepEqual(
      error?.issues.map(({ message }) => message),
      messages,
    );
  }
  assert.equal(RemoteHostSchema.safeParse({}).error?.issues.length, 3);
});
