import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { RemoteSettings } from '../../../src/main/channels/ipcContext.js';
import { START_MS } from '../../core/runtime/machine.js';
import { signal } from '../../support/signals.js';
import { openWindow, runtimeOf } from './testWindow.js';

const CONFIG = {
  remote: {
    hosts: ['build', 'web'].map((id) => ({ id, sshAlias: id, label: id, enabled: false })),
  },
};

async function withHostData(t: Parameters<typeof openWindow>[0]) {
  const window = await openWindow(t, { config: CONFIG });
  const { store } = window.runtime;
  store.upsertMany([signal({ beginMs: START_MS, source: 'build' }), signal({ beginMs: START_MS + 1, source: 'web' })]);
  store.kvSet('remote.build.home', '/home/kim');
  return window;
}

test('a removed host leaves its data, or takes it along', async (t) => {
  const { ask, host } = await withHostData(t);
  const kept = await ask('remote:remove', { id: 'web', deleteData: false });
  assert.ok(kept.ok && !('deleted' in kept.value));
  const gone = await ask('remote:remove', { id: 'build', deleteData: true });
  assert.ok(gone.ok);
  assert.deepEqual([gone.value.deleted, gone.value.config.remote.hosts], [{ rows: 1, keys: 1 }, []]);
  const { store } = runtimeOf(host);
  assert.deepEqual([store.count('web'), store.count('build')], [1, 0]);
  assert.deepEqual(await ask('remote:remove', { id: 'build', deleteData: true }), {
    ok: false,
    message: 'This machine does not exist (any more).',
  });
});

test('a deletion that failed is made up for when the tracker records again', async (t) => {
  const window = await withHostData(t);
  const { ask, host } = window;
  window.startFailure = new Error('no memory');
  const removed = await ask('remote:remove', { id: 'build', deleteData: true });
  assert.ok(removed.ok);
  assert.match(removed.value.warning ?? '', /no memory.*The signals of the remote machine could not be deleted: /);
  window.startFailure = null;
  await ask('tracker:config-save', { config: { ...removed.value.config, retentionDays: 30 } });
  assert.deepEqual([runtimeOf(host).store.count('build'), runtimeOf(host).store.kvKeys('remote.build.')], [0, []]);
});

test('the card connects only where it may', async (t) => {
  const asked: unknown[] = [];
  const answer = async (...args: unknown[]) => {
    asked.push(args);
    throw Object.assign(new Error('refused'), { hint: 'Is the key loaded?' });
  };
  const remoteSettings: RemoteSettings = {
    listSshHosts: async () => ['build'],
    isAllowed: async (alias, configured) => configured.includes(alias),
    test: answer,
    listDir: answer,
    suggestRepos: answer,
    checkRoot: answer,
    closeAll: () => asked.push('closed'),
  };
  const { ask, remove } = await openWindow(t, { config: CONFIG, remoteSettings });
  assert.deepEqual(await ask('remote:listDir', { alias: 'elsewhere' }), {
    ok: false,
    message: 'Check this remote machine with “Test connection” first.',
  });
  assert.deepEqual(await ask('remote:listDir', { alias: 'build' }), {
    ok: false,
    message: 'refused Is the key loaded?',
  });
  await ask('remote:test', { alias: 'elsewhere', claudeProjectsDir: null, codexSessionsDir: '~/codex' });
  assert.equal((await ask('remote:test', { alias: 'elsewhere', codexSessionsDir: '' })).ok, false);
  remove();
  assert.deepEqual(asked, [['build', '~'], ['elsewhere', { codexSessionsDir: '~/codex' }], 'closed']);
});

test('a new host gets an id of its own and every default', async (t) => {
  const { ask } = await openWindow(t, { config: CONFIG });
  const made = await ask('remote:newHost', { alias: 'kim@build', existingIds: ['build-2'] });
  assert.ok(made.ok);
  const { id, label, git, importHistory } = made.value;
  assert.deepEqual([id, label, git.enabled, importHistory], ['build-3', 'kim@build', true, true]);
});
