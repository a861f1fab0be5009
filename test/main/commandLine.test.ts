import assert from 'node:assert/strict';
import { test } from 'node:test';
import { devUserDataFolder, parseDevProfile, resultFilePath, selftestSeconds } from '../../src/main/commandLine.js';

test('a profile is a plain name, never a path', () => {
  const folder = (...argv: string[]) => devUserDataFolder('dev', parseDevProfile(argv));
  assert.equal(folder(), 'dev');
  assert.equal(folder('--profile', ' New '), 'dev-new');
  assert.equal(folder('--profile', 'a'.repeat(40)), `dev-${'a'.repeat(40)}`);
  for (const value of [[], ['a b'], ['--spike'], ['-x'], ['../x'], ['a'.repeat(41)]]) {
    const profile = parseDevProfile(['--profile', ...value]);
    assert.equal(profile.kind, 'invalid', value[0]);
    assert.ok(profile.kind === 'invalid' && profile.message.startsWith(`--profile ${JSON.stringify(value[0] ?? '')}:`));
  }
});

test('the values of the check flags', () => {
  for (const [value, seconds] of [
    [undefined, 25],
    ['abc', 25],
    ['10.7', 10],
    ['-5', 3],
    ['100', 45],
  ] as const) {
    assert.equal(selftestSeconds(value === undefined ? [] : ['--seconds', value]), seconds);
  }
  assert.equal(resultFilePath(['--out', 'x.txt']), 'x.txt');
  for (const argv of [[], ['--out'], ['--out', '--selftest'], ['--out', ' ']]) assert.equal(resultFilePath(argv), null);
});
