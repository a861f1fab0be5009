import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildContextCatalog } from '../../../src/shared/attribution/contextCatalog.js';
import { contextFolding } from '../../../src/shared/topics/contextFolding.js';
import { collectDayMaterial } from '../../../src/shared/topics/dayMaterial.js';
import { wordsOfFactory } from '../../../src/shared/topics/topicWords.js';
import { buildWordStatistics } from '../../../src/shared/topics/wordStatistics.js';
import { signal } from '../../support/signals.js';

const DAY_MS = 86_400_000;

function repository(name: string) {
  return { workTree: `C:\\work\\${name}`, key: `git/${name}`, isMain: true };
}

function commit(repo: string, ChangeSetComment: string) {
  return signal({ type: 'git.commit', beginMs: 1, data: { ArtifactUri: `C:\\work\\${repo}`, ChangeSetComment } });
}

function window(WindowTitle: string, fields = {}) {
  return signal({ beginMs: 1, endMs: 2, data: { ProcessName: 'x', WindowTitle }, ...fields });
}

function statisticsOf(signals: ReturnType<typeof signal>[], repos = ['alpha', 'bravo']) {
  const catalog = buildContextCatalog({ signals, sessions: [], repos: repos.map(repository) });
  const materials = [collectDayMaterial(signals, 0, DAY_MS)];
  const folding = contextFolding(catalog);
  return buildWordStatistics({ materials, sessions: [], catalog, folding, wordsOf: wordsOfFactory(new Set()) });
}

test('a word belongs to a context that holds four fifths of its texts, else it is noise', () => {
  const four = Array.from({ length: 4 }, () => commit('alpha', 'invoice'));
  const owned = statisticsOf([...four, commit('bravo', 'invoice')]);
  assert.deepEqual(owned.ownership('invoice'), { context: 'repo:git/alpha', share: 0.8, texts: 5 });
  assert.equal(owned.ownerOf('invoice'), 'repo:git/alpha');
  assert.equal(owned.isNoise('invoice'), false);

  const split = statisticsOf([...four.slice(1), commit('bravo', 'invoice')]);
  assert.deepEqual([split.ownerOf('invoice'), split.isNoise('invoice')], [null, true]);
  assert.equal(statisticsOf(four.slice(2)).ownerOf('invoice'), null);
});

test('every recorded row of a file ties its words to the context', () => {
  const change = () =>
    signal({ type: 'file.changed', beginMs: 1, data: { FilePath: 'C:\\work\\alpha\\ledger\\a.ts' } });
  assert.equal(statisticsOf([change(), change(), change()]).ownership('ledger')?.texts, 3);
});

test('a word of a repository’s name stands for it, unless two repositories share the word', () => {
  const statistics = statisticsOf([], ['alpha.portal', 'bravo-portal', 'charlie', 'charlie_hotfix']);
  const owners = ['alpha', 'portal', 'charlie', 'hotfix'].map((word) => statistics.ownerOf(word));
  assert.deepEqual(owners, ['repo:git/alpha.portal', null, 'repo:git/charlie', 'repo:git/charlie']);
});

test('without enough tied texts a word is noise when many titles hold it', () => {
  const titles = Array.from({ length: 250 }, (_, i) => window(`title ${'abcdefghij'.charAt(i % 10)}x${i} common`));
  const statistics = statisticsOf([...titles.slice(1), window('zebra common')]);
  assert.equal(statistics.windowTexts, 250);
  assert.deepEqual(['zebra', 'common'].map(statistics.isNoise), [false, true]);
  assert.equal(statisticsOf(titles.slice(1)).isNoise('common'), true);
});

test('the material of a day leaves out redacted rows and those that began before it', () => {
  const rows = [
    window('kept - Google Chrome', { data: { ProcessName: 'chrome', WindowTitle: 'kept - Google Chrome' } }),
    window('secret', { data: { WindowTitle: 'secret', redacted: true } }),
    window('yesterday', { beginMs: -1 }),
    window('tomorrow', { beginMs: DAY_MS }),
  ];
  assert.deepEqual(collectDayMaterial(rows, 0, DAY_MS).windowTexts, ['kept']);
});
