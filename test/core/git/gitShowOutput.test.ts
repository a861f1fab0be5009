import assert from 'node:assert/strict';
import { test } from 'node:test';
import { commitFolders } from '../../../src/core/git/commitFolders.js';
import { parseGitShowOutput } from '../../../src/core/git/gitShowOutput.js';

const SHA = 'a'.repeat(40);
const DATE = '2026-09-15T10:00:00+02:00';
const DATE_MS = Date.parse(DATE);

function record({ sha = SHA, authorDate = DATE, commitDate = DATE, subject = 'fix', lines = '' }): string {
  return `\u001e${[sha, authorDate, commitDate, 'ada@example.com', 'Ada', subject].join('\u001f')}\n${lines}`;
}

test('broken records are skipped and cost the others nothing', () => {
  const output = [
    '\u001eonly\u001ffive\u001ffields\u001fin\u001fhere\n',
    record({ sha: SHA.toUpperCase() }),
    record({ authorDate: 'yesterday' }),
    record({ subject: 'a\t"b" $c\u001fd', commitDate: 'soon', lines: '\n5\t1\tsrc/a.ts\r\n-\t-\tlogo.png\nnoise\n' }),
    record({ subject: '' }),
  ].join('');
  assert.deepEqual(parseGitShowOutput(output), [
    {
      sha: SHA,
      authorDateMs: DATE_MS,
      commitDateMs: DATE_MS,
      authorEmail: 'ada@example.com',
      authorName: 'Ada',
      subject: 'a\t"b" $c\u001fd',
      changes: 2,
      insertions: 5,
      deletions: 1,
      paths: ['src/a.ts', 'logo.png'],
    },
    {
      sha: SHA,
      authorDateMs: DATE_MS,
      commitDateMs: DATE_MS,
      authorEmail: 'ada@example.com',
      authorName: 'Ada',
      subject: '',
      changes: null,
      insertions: null,
      deletions: null,
      paths: [],
    },
  ]);
  assert.deepEqual(parseGitShowOutput(''), []);
});

test('a changed file goes by the name it has after the commit', () => {
  const cases = [
    ['src/{old.txt => new.txt}', 'src/new.txt'],
    ['a/{ => sub}/b', 'a/sub/b'],
    ['a/{sub => }/b', 'a/b'],
    ['old.txt => new.txt', 'new.txt'],
    [String.raw`"caf\303\251/a b\t\"1\".txt"`, 'café/a b\t"1".txt'],
    [String.raw`"src/sch\303\266n.txt" => "lib/sch\303\266n.txt"`, 'lib/schön.txt'],
    [String.raw`"src/sch\303\266n.txt" => lib/plain.txt`, 'lib/plain.txt'],
    [String.raw`src/plain.txt => "lib/sch\303\266n.txt"`, 'lib/schön.txt'],
    [String.raw`"a => \303\266.txt"`, 'a => ö.txt'],
  ] as const;
  for (const [printed, path] of cases) {
    assert.deepEqual(parseGitShowOutput(record({ lines: `\n1\t1\t${printed}\n` }))[0]?.paths, [path], printed);
  }
});

test('the folders of a commit are the few that tell where its files lie', () => {
  const many = (folder: string, count: number) => Array.from({ length: count }, (_, i) => `${folder}/${i}`);
  const cases: readonly (readonly [readonly string[], string])[] = [
    [['app/src/core/a', 'app/src/core/b', 'app//src/core/c'], 'app/src/core 3'],
    [['app/src/a', 'app/test/a', 'app/src/b', 'app/test/b'], 'app/src 2, app/test 2'],
    [['lib/x/a', 'docs/a', 'lib/x/b', 'lib/x/c'], 'lib/x 3, docs 1'],
    [['Src/a', 'src/b'], 'Src 2'],
    [['a', 'b', ''], ''],
    [[], ''],
    // Sub-folders that hold half of a folder do not stand for it.
    [[...many('app/a', 5), ...many('app', 5)], 'app 10'],
    [many('1/2/3/4/5/6/7/8/9', 2), '1/2/3/4/5/6/7/8 2'],
  ];
  for (const [paths, folders] of cases) {
    assert.equal(
      commitFolders(paths)
        .map(({ path, count }) => `${path} ${count}`)
        .join(', '),
      folders,
    );
  }
});
