import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildContextCatalog, type ContextCatalogInput } from '../../../src/shared/attribution/contextCatalog.js';
import { agentSession, captureRow, commitRow, fileRow, windowRow } from '../../support/dayRows.js';

const repo = (workTree: string, key = '', isMain = true) => ({ workTree, key, isMain });

function catalogOf(input: Partial<ContextCatalogInput>) {
  return buildContextCatalog({ signals: [], sessions: [], ...input });
}

/** The contexts as `key`, with a minus in front of those that nothing spoke for. */
function keysOf(input: Partial<ContextCatalogInput>): string[] {
  return catalogOf(input).contexts.map(({ key, evidence }) => (evidence ? key : `-${key}`));
}

test('the checkouts of a repository are one context named after the main one', () => {
  const repos = [repo('C:\\src\\base', 'host/acme', false), repo('C:\\src\\Acme.Billing', 'Host/Acme')];
  assert.deepEqual(catalogOf({ repos }).contexts, [
    {
      key: 'repo:host/acme',
      label: 'Acme.Billing',
      kind: 'workspace',
      aliases: ['Acme.Billing', 'base'],
      roots: ['C:\\src\\base', 'C:\\src\\Acme.Billing'],
      evidence: false,
    },
  ]);
});

test('commits, changed files, sessions and titles speak for a repository', () => {
  const repos = [repo('C:\\src\\web')];
  const speaks = (input: Partial<ContextCatalogInput>) =>
    assert.deepEqual(keysOf({ repos, ...input }), ['repo:c:/src/web']);
  assert.deepEqual(keysOf({ repos }), ['-repo:c:/src/web']);
  speaks({ signals: [commitRow('10:00', 'c:/src/web/')] });
  for (const type of ['git.checkout', 'git.event'])
    speaks({ signals: [{ ...commitRow('10:00', 'c:/src/web'), type }] });
  speaks({ signals: [fileRow('10:00-10:01', 'C:\\src\\web\\a.ts')] });
  speaks({ sessions: [agentSession('C:\\src\\web\\api')] });
  speaks({ signals: [windowRow('10:00-10:01', 'devenv', 'Web - Microsoft Visual Studio')] });
  speaks({ signals: [windowRow('10:00-10:01', 'chrome', 'Issues of web - Google Chrome')] });
});

test('a repository that only its commits name is a context too', () => {
  assert.deepEqual(keysOf({ signals: [commitRow('10:00', '/srv/App')] }), ['repo:/srv/app']);
});

test('sessions outside every repository share the workspace of the outermost folder', () => {
  const [context, ...others] = catalogOf({
    sessions: [agentSession('D:\\play'), agentSession('D:\\play\\sub'), agentSession('')],
  }).contexts;
  assert.deepEqual(others, []);
  assert.deepEqual(
    [context?.key, context?.aliases, context?.roots],
    ['arbeitsbereich:play', ['play', 'sub'], ['D:\\play', 'D:\\play\\sub']],
  );
});

test('applications that say nothing about the work are no contexts', () => {
  const windows: [string, string][] = [
    ['chrome', 'News - Google Chrome'],
    ['WindowsTerminal', 'bash'],
    ['explorer', 'Downloads'],
    ['claude', 'Claude'],
    ['electron', 'Orvane Novlet – Demo'],
    ['orvane-novlet', ''],
    ['notepad', 'notes'],
    ['ms-teams', 'Chat | Microsoft Teams'],
    ['ms-teams', 'Weekly | Microsoft Teams'],
    ['outlook', 'Inbox - Outlook'],
    ['devenv', 'ab - Microsoft Visual Studio'],
  ];
  const signals = windows.map(([process, title]) => windowRow('10:00-10:01', process, title));
  const redacted = windowRow('10:00-10:01', 'devenv', 'Secret - Microsoft Visual Studio', { redacted: true });
  assert.deepEqual(keysOf({ signals: [...signals, redacted, null] }), [
    'arbeitsbereich:ab',
    'besprechung:weekly',
    'mail',
    'app:notepad',
    'app:teams',
  ]);
});

test('a call makes a context of its own once it has ended', () => {
  const running = { ...captureRow('11:00-11:00', 'slack'), endMs: null };
  const signals = [captureRow('10:00-10:10', 'zoom'), captureRow('12:00-12:00:20', 'webex'), running];
  assert.deepEqual(keysOf({ signals }), ['besprechung:app:zoom']);
});

test('between repositories of one name the one that was worked in gets the time', () => {
  const repos = [repo('C:\\acme\\web'), repo('C:\\beta\\Web')];
  const work = [commitRow('10:00', 'C:\\beta\\Web'), fileRow('10:00-10:01', 'C:\\beta\\Web\\a.ts')];
  for (const row of work) {
    const signals = [
      windowRow('10:00-10:30', 'devenv', 'web - Microsoft Visual Studio'),
      windowRow('10:30-11:00', 'chrome', 'web issues - Google Chrome'),
      row,
    ];
    const catalog = catalogOf({ repos, signals });
    assert.equal(catalog.byKey.get('repo:c:/acme/web')?.evidence, false);
    assert.equal(catalog.keyForTitle('web issues'), 'repo:c:/beta/web');
  }
  assert.equal(catalogOf({ repos }).keyForTitle('web issues'), 'repo:c:/acme/web');
});

test('a path belongs to the deepest root that holds it', () => {
  const catalog = catalogOf({ repos: [repo('C:\\src'), repo('C:\\src\\app\\tree', 'host/tree')] });
  const cases: [string | undefined, string][] = [
    ['C:\\src\\app\\tree\\a.ts', 'repo:host/tree'],
    ['c:/SRC/app/tree', 'repo:host/tree'],
    ['C:\\src\\app\\tree2\\a.ts', 'repo:c:/src'],
    ['C:\\srcs\\a.ts', ''],
    [' ', ''],
    [undefined, ''],
    [`C:\\src${'\\x'.repeat(100_000)}`, 'repo:c:/src'],
  ];
  for (const [path, key] of cases) assert.equal(catalog.keyForPath(path), key, path?.slice(0, 80));
});

test('a repository at the root of the file system joins its other clones', () => {
  assert.deepEqual(keysOf({ repos: [repo('/', 'host/etc'), repo('/src/etc', 'host/etc')] }), ['-repo:host/etc']);
});

test('a title finds a repository whose name a Mac wrote with marks of their own', () => {
  const catalog = catalogOf({ repos: [repo('/src/Prüfung'.normalize('NFD'), 'host/test')] });
  assert.equal(catalog.keyForTitle('Prüfung - Notes'), 'repo:host/test');
});
