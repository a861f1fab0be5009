import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  applyExclusions,
  compileExclusions,
  DEFAULT_EXCLUSIONS,
  type ExclusionRule,
  globToRegExp,
  NO_EXCLUSIONS,
  type WindowIdentity,
} from '../../../src/shared/config/exclusions.js';
import { TrackerConfigSchema } from '../../../src/shared/config/schema.js';

test('a glob knows stars, question marks and both slashes, and nothing else', () => {
  const cases: [glob: string, path: string, matches: boolean][] = [
    ['**/x', 'x', true],
    ['**/x', 'a/b/x', true],
    ['***/x', 'a\\b\\x', true],
    ['a/**/b', 'a/b', true],
    ['a/**/b', 'a/x/y/b', true],
    ['a**b', 'a/c/b', true],
    ['*.exe', 'a.exe', true],
    ['*.exe', 'dir/a.exe', false],
    ['a?b', 'a/b', false],
    ['[ab].exe', '[ab].exe', true],
    ['[ab].exe', 'a.exe', false],
    ['a.b', 'axb', false],
  ];
  for (const [glob, path, matches] of cases) {
    assert.equal(globToRegExp(glob).test(path), matches, `${glob} on ${path}`);
  }
});

test('a rule matches when everything it names matches', () => {
  const cases: [match: ExclusionRule['match'], win: WindowIdentity, matches: boolean][] = [
    [{ name: 'NOTEPAD.EXE' }, { processName: 'Notepad' }, true],
    [{ name: 'notepad', titleRegex: 'secret' }, { processName: 'notepad.exe', title: 'Secret plan' }, true],
    [{ name: 'notepad', titleRegex: 'secret' }, { processName: 'notepad.exe', title: 'plan' }, false],
    [{ bundleId: 'com.example.app' }, { processName: 'app' }, false],
    [{ pathGlob: 'C:\\Tools\\**' }, { path: 'c:\\tools\\x.exe' }, true],
    [{ pathGlob: 'C:\\Tools\\**' }, { path: 'C:\\Tools' }, false],
    [{ pathGlob: '**/Code/**' }, { path: 'C:\\Users\\me\\code\\x.exe' }, true],
    [{ pathGlob: '**/Code/**' }, { path: '/home/me/code/x' }, false],
  ];
  for (const [match, win, matches] of cases) {
    const compiled = compileExclusions([{ match, mode: 'drop' }]);
    assert.equal(applyExclusions(win, compiled).action, matches ? 'drop' : 'keep', JSON.stringify([match, win]));
  }
});

test('the first matching rule decides', () => {
  const compiled = compileExclusions(DEFAULT_EXCLUSIONS);
  const actionFor = (win: WindowIdentity | null) => applyExclusions(win, compiled).action;
  assert.equal(actionFor({ processName: 'KeePassXC', title: 'Orvane Novlet' }), 'redact');
  assert.equal(actionFor({ processName: 'browser', title: 'News - inprivate' }), 'redact');
  assert.equal(actionFor({ processName: 'node', title: 'Orvane Novlet' }), 'drop');
  assert.equal(actionFor({ processName: 'browser', title: '' }), 'keep');
  assert.equal(actionFor(null), 'drop');
  assert.equal(applyExclusions({}, NO_EXCLUSIONS).action, 'keep');
});

test('broken rules are skipped, and refused in the configuration', () => {
  const good = { match: { name: 'a' }, mode: 'drop' };
  const rules = [null, { match: {}, mode: 'drop' }, good, { match: { titleRegex: '(' }, mode: 'drop' }];
  assert.deepEqual(
    compileExclusions(rules).rules.map(({ rule }) => rule),
    [good],
  );

  const { error } = TrackerConfigSchema.safeParse({ windows: { exclusions: rules.slice(1) } });
  assert.deepEqual(
    error?.issues.map(({ path, message }) => `${path.join('.')}: ${message}`),
    [
      'windows.exclusions.0.match: match needs at least one of name, pathGlob, bundleId, titleRegex',
      'windows.exclusions.2.match.titleRegex: titleRegex must be a valid regular expression',
    ],
  );
});
