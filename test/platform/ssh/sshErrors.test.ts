import assert from 'node:assert/strict';
import { test } from 'node:test';
import { sshExecutable } from '../../../src/platform/ssh/sshClient.js';
import { classifySshError } from '../../../src/platform/ssh/sshErrors.js';
import { sshConfigName } from '../../../src/shared/config/sshConfigName.js';

test('the first rule that any line meets tells why the client ended', () => {
  const cases: [stderr: string, exitCode: number | null, kind: string, message: RegExp, detail: string][] = [
    [
      'Host key for a has changed\r\nHost key verification failed.',
      255,
      'hostKey',
      /geändert/,
      'Host key for a has changed',
    ],
    ['Connection closed by 10.0.0.1\nk@a: Permission denied', 255, 'auth', /abgelehnt/, 'k@a: Permission denied'],
    ['Permission denied\nLoad key: bad permissions', 255, 'config', /Rechte/, 'Load key: bad permissions'],
    [
      'terminating, 2 bad configuration options',
      255,
      'config',
      /fehlerhaft/,
      'terminating, 2 bad configuration options',
    ],
    [
      `Connection timed out ${'x'.repeat(400)}`,
      255,
      'network',
      /erreichbar/,
      `Connection timed out ${'x'.repeat(278)}…`,
    ],
    ['odd\ndebug1: Permission denied\nWarning: Permanently added', 255, 'unknown', /fehlgeschlagen/, 'odd'],
    ['', 1, 'unknown', /mit Code 1 beendet/, ''],
    ['', null, 'unknown', /wurde beendet/, ''],
  ];
  for (const [stderr, exitCode, kind, message, detail] of cases) {
    const found = classifySshError(stderr, exitCode, 'lab');
    assert.deepEqual([found.kind, found.detail], [kind, detail]);
    assert.match(found.message, message);
  }
});

test('on Windows the client of the system goes first', () => {
  const env = { SystemRoot: 'D:\\Win' };
  assert.equal(
    sshExecutable('win32', env, () => true),
    'D:\\Win\\System32\\OpenSSH\\ssh.exe',
  );
  assert.equal(
    sshExecutable('win32', env, () => false),
    'ssh',
  );
});

test('a hint names the SSH configuration as this system writes it', () => {
  for (const stderr of ['Bad configuration option', 'No route to host']) {
    assert.match(classifySshError(stderr, 255, 'lab').hint, / in ~\/\.ssh\/config /);
  }
  assert.equal(sshConfigName('win32'), '%USERPROFILE%\\.ssh\\config');
});
