import assert from 'node:assert/strict';
import { test } from 'node:test';
import { compileExcludeGlobs, pruneDirNames } from '../../../src/core/files/excludeGlobs.js';

test('a glob excludes whole relative paths', () => {
  const cases: [glob: string, excluded: string[], kept: string[]][] = [
    ['**/node_modules/**', ['node_modules', 'src/node_modules/x/.y'], ['node_modules2/a']],
    ['*.log', ['a.log', '.log', 'line\nend.log'], ['x/a.log', 'a.LOG']],
    ['**/~$*', ['x/~$report.docx'], ['x/~report']],
    ['[!.]?', ['ab'], ['.b', 'a/']],
    ['{a,b}/c', ['a/c', 'b/c'], ['ab/c']],
    ['{a,b', ['{a,b'], ['a']],
    ['!a (1|2)+"', ['!a (1|2)+"'], ['b', '!a 1']],
    ['[z-a]', [], ['m']],
    ['', [], ['a']],
  ];
  for (const [glob, excluded, kept] of cases) {
    assert.deepEqual([...excluded, ...kept].filter(compileExcludeGlobs(['[z-a]', glob])), excluded, glob);
  }
});

test('only a plain name that is excluded everywhere is not entered', () => {
  assert.deepEqual(pruneDirNames([' **/bin/** ', '**/.vs/**', '**/x/y/**', '**/*.tmp', '**/b*/**', '**/../**']), [
    '.vs',
    'bin',
  ]);
});
