import assert from 'node:assert/strict';
import { test } from 'node:test';
import { asAgentKind, describeSignal, isRemoteSourceId } from '../../../src/shared/model/signals.js';

test('a signal is described in one line', () => {
  const long = 'x'.repeat(120);
  const cases: [type: string, data: unknown, description: string][] = [
    ['window.active', { ProcessName: ' code ', WindowTitle: 'file' }, 'code – file'],
    ['window.active', { ProcessName: 7, WindowTitle: ' ' }, '7'],
    ['window.active', { WindowTitle: 'secret', redacted: true }, 'Unknown application (redacted)'],
    ['file.changed', { FilePath: '/a', count: 1 }, '/a (1 change)'],
    ['file.changed', { FilePath: '/a', count: 0 }, '/a (0 changes)'],
    ['file.changed', { count: '3' }, 'Unknown path'],
    [
      'file.changed',
      {
        FilePath: 'C:\\Repo\\',
        count: 9,
        burst: true,
        folders: [{ path: 'c:\\repo\\release\\Win' }, { path: 'D:\\x' }, { path: 'C:\\Repo' }, { path: ' ' }, 1],
      },
      'C:\\Repo\\ (9 changes), burst in release\\Win, D:\\x, C:\\Repo',
    ],
    ['file.changed', { FilePath: '/a', burst: true, folders: [] }, '/a, burst'],
    ['git.commit', { ChangeSetComment: ' \r\n\n Fix it \r\nbody' }, 'Fix it'],
    ['git.commit', { ChangeSetComment: long }, long],
    ['git.commit', { ChangeSetComment: `${long}x` }, `${long.slice(0, 119)}…`],
    ['git.commit', { ChangeSetComment: `${long.slice(0, 118)}🙂🙂` }, `${long.slice(0, 118)}…`],
    ['git.commit', { Id: '0123456789' }, 'Commit 01234567'],
    ['git.checkout', { to: 'main' }, 'checkout ? → main'],
    ['git.event', { kind: 'push', ref: '' }, 'push'],
    ['agent.block', { agent: 'codex', project: '/a' }, 'Codex: /a'],
    ['agent.block', {}, 'Claude Code session'],
    ['audio.capture', { ProcessName: 'redacted' }, 'Microphone in use'],
    ['wifi.connected', { SSID: '' }, 'Connected to a hidden WLAN'],
    ['wifi.scan', { networks: [1] }, 'WLAN scan: 1 network in reach'],
    [
      'ssh.session',
      { user: 'me', tty: 'pts/1', from: '10.0.0.1', endReason: null },
      'SSH login me on pts/1, still logged in',
    ],
    ['ssh.session', { tty: 'pts/1' }, 'SSH login pts/1'],
    ['tracker.paused', { reason: 'manual' }, 'Tracker paused: manual'],
    ['tracker.error', { collector: 'git', code: 'x' }, 'Collector git failed: x'],
    ['tracker.error', { code: 'x' }, 'Collector failed'],
    ['window.active', null, 'Unknown application'],
    ['other', {}, 'Signal'],
  ];
  for (const [type, data, description] of cases) assert.equal(describeSignal({ type, data }), description);
  assert.equal(describeSignal(undefined), 'Signal');
});

test('the id of a remote host is a short slug, and not the name of this machine', () => {
  for (const id of ['box', '1', 'box-', 'a'.repeat(32)]) assert.equal(isRemoteSourceId(id), true, id);
  for (const id of ['local', '', 'Box', '-box', 'a'.repeat(33), 'box\n', null])
    assert.equal(isRemoteSourceId(id), false);
  assert.deepEqual(['codex', 'Codex', undefined].map(asAgentKind), ['codex', 'claude-code', 'claude-code']);
});
