import assert from 'node:assert/strict';
import { test } from 'node:test';
import { assignSharedColours, closestConflict, resolvePins } from '../../../src/shared/colours/contextColours.js';
import { createContextResolver } from '../../../src/shared/colours/contextResolver.js';
import { colourPathKey, createPathMatcher } from '../../../src/shared/colours/pathMatcher.js';
import { assignDistinctColorIndexes } from '../../../src/shared/day/legend.js';
import { colorIndexForKey } from '../../../src/shared/day/timeline.js';

test('Windows paths are compared without regard to letter case, POSIX paths with it', () => {
  const cases: [unknown, string][] = [
    ['C:\\Work\\Repo\\', 'c:/work/repo'],
    ['\\\\Server\\Share', '/server/share'],
    [' /srv//App/ ', '/srv/App'],
    ['C:\\', 'c:'],
    ['/', ''],
    [7, ''],
  ];
  for (const [path, key] of cases) assert.equal(colourPathKey(path), key);
});

test('a path belongs to its deepest folder, one around folders to the nearest of them', () => {
  const owners = [
    { key: 'sub', paths: ['C:\\repo\\sub'] },
    { key: 'repo', paths: ['C:\\repo'] },
    { key: 'b', paths: ['/srv/x/one'] },
    { key: 'a', paths: ['/srv/x/two'] },
    { key: 'heavy', paths: ['/srv/x/two/'], weight: 2 },
    { key: 'deep', paths: ['/srv/x/y/z'], weight: 9 },
  ];
  const cases: [string, string | null, string | null][] = [
    ['c:/REPO/sub/a.ts', 'sub', 'sub'],
    ['C:\\repo', 'repo', 'repo'],
    ['C:\\repo2\\a.ts', null, null],
    ['/srv/x/two/a', 'heavy', 'heavy'],
    ['/srv/x', null, 'heavy'],
    ['/SRV/x', null, null],
    ['/', null, null],
  ];
  for (const ordered of [owners, owners.toReversed()]) {
    const match = createPathMatcher(ordered);
    for (const [path, key, containing] of cases) {
      assert.deepEqual([match(path), match(path, { containing: true })], [key, containing], path);
    }
  }
});

test('a window finds its context by name, first the one that was worked in', () => {
  const context = (key: string, label: string, evidence: boolean, aliases: string[] = []) => {
    return { key, label, kind: 'workspace' as const, aliases, roots: [], evidence };
  };
  const resolver = createContextResolver([
    context('repo:acme/web', 'web', false),
    context('repo:beta/web', 'Web', true, ['site']),
    context('repo:gamma/web', 'web', true),
  ]);
  assert.equal(resolver.forWindowContext('arbeitsbereich: WEB '), 'repo:beta/web');
  assert.equal(resolver.forWindowContext('arbeitsbereich:site'), 'repo:beta/web');
  assert.equal(resolver.forWindowContext('repo:acme/web'), 'repo:acme/web');
  assert.equal(resolver.forWindowContext('web'), null);
});

test('pins of absent contexts and unreadable pins take no colour', () => {
  const byContext = {
    d: { colour: 'w3' },
    c: { colour: '#C8102E' },
    b: { colour: 'blue' },
    a: { colour: '#c8102e' },
    absent: { colour: '#00ff00' },
  };
  const pins = resolvePins(byContext, new Set(['a', 'b', 'c', 'd']));
  assert.deepEqual(pins.freeColours, ['#c8102e']);
  assert.deepEqual(
    [...pins.indexByContext],
    [
      ['a', 10],
      ['c', 10],
      ['d', 3],
    ],
  );
  const all = resolvePins(byContext, null);
  assert.deepEqual(
    [all.freeColours.length, all.indexByContext.get('absent'), all.indexByContext.get('c')],
    [2, 11, 10],
  );
});

test('every key keeps its preferred colour unless that one is taken, pinned or like a pinned one', () => {
  // Both names prefer slot 0.
  assert.deepEqual(
    [...assignSharedColours(['code'], ['a', 'code'])],
    [
      ['code', 0],
      ['a', 1],
    ],
  );
  const pinned = (colour: string) => assignSharedColours(['x', 'a'], [], 10, resolvePins({ x: { colour } }, null));
  assert.deepEqual([...pinned('w0').values()], [0, 1]);
  // The free colour looks like slot 0.
  assert.deepEqual([...pinned('#25a0db').values()], [10, 1]);
  assert.deepEqual([...pinned('#00ff00').values()], [10, 0]);

  const keys = Array.from({ length: 11 }, (_, i) => `key ${i}`);
  const unpinned = assignDistinctColorIndexes(keys, (key) => colorIndexForKey(key));
  assert.deepEqual(assignSharedColours(keys.slice(0, 4), keys.slice(4)), unpinned);
});

test('the most similar colour is named, the first of equals', () => {
  const others = [
    { name: 'far', hex: '#00ff00' },
    { name: 'near', hex: ' #25A0DF ' },
    { name: 'nearest', hex: '#25a0db' },
    { name: 'same as nearest', hex: '#25a0db' },
    { name: 'broken', hex: 'w0' },
  ];
  assert.equal(closestConflict('#25a0da', others)?.name, 'nearest');
  assert.equal(closestConflict('#c8102e', others), null);
  assert.equal(closestConflict('#fff', others), null);
});
