import assert from 'node:assert/strict';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { GitCollector } from '../../../src/core/git/gitCollector.js';
import { GitUnavailableError, type RunGit } from '../../../src/core/git/runGit.js';
import { gitCommitId, sha1Hex } from '../../../src/core/model/signalIds.js';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { defaultRunGit } from '../../../src/platform/git/defaultRunGit.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import type { SignalData, StoredSignal } from '../../../src/shared/model/signals.js';
import { GitRepo } from '../../support/gitRepo.js';
import { tempFolder } from '../../support/tempFolder.js';

const NOW = Date.parse('2026-09-15T08:00:00.000Z');
const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** The repository `main` with a linked worktree on each side of it in the order of their names. */
function setUp(t: TestContext) {
  const root = tempFolder(t);
  const store = SqliteStore.open(':memory:');
  t.after(() => store.close());
  const main = GitRepo.create(path.join(root, 'main'), NOW - HOUR);
  const base = main.commit('base', 'src/base.ts');
  main.git('worktree', 'add', '--quiet', '../a');
  main.git('worktree', 'add', '--quiet', '../z');
  const madeInA = new GitRepo(path.join(root, 'a'), NOW - HOUR).commit('made in a');
  const row = (name: string, sha: string, data: SignalData = {}, beginMs = NOW - HOUR): StoredSignal => {
    const ArtifactUri = path.join(root, name);
    const id = gitCommitId(ArtifactUri, sha);
    return { id, type: 'git.commit', beginMs, endMs: null, data: { Id: sha, Changes: null, ArtifactUri, ...data } };
  };
  const collector = (runGit: RunGit = defaultRunGit) =>
    new GitCollector({ store, clock: new FakeClock(NOW), runGit, roots: [root], sinceMs: NOW });
  return { store, base, madeInA, row, collector };
}

test('of a commit recorded under several worktrees one row stays', async (t) => {
  const { store, madeInA, row, collector } = setUp(t);
  // Work trees whose row has a branch are marked with a +.
  const cases = [
    [madeInA, 'main a z+', 'a'],
    [sha1Hex('1'), 'main a z+', 'z'],
    [sha1Hex('2'), 'a main z', 'main'],
    [sha1Hex('3'), 'z a', 'main'],
    [sha1Hex('4'), 'a', 'main'],
    [sha1Hex('5'), 'a+', 'a'],
    [sha1Hex('6'), 'gone', 'gone'],
  ] as const;
  for (const [sha, names] of cases) {
    const branchOf = (name: string) => (name.endsWith('+') ? { branch: 'feat' } : {});
    store.upsertMany(names.split(' ').map((name) => row(name.replace('+', ''), sha, branchOf(name))));
  }
  const remote = { ...row('a', sha1Hex('4')), id: 'host|1', source: 'host' };
  store.upsert(remote);

  const { deduplicated, reattributed } = await collector().poll();
  assert.deepEqual({ deduplicated, reattributed }, { deduplicated: 7, reattributed: 2 });
  const rows = store.queryRange({ fromMs: 0, toMs: NOW, source: 'local' });
  for (const [sha, names, keeper] of cases) {
    const kept = rows.filter(({ data }) => data['Id'] === sha).map(({ id, data }) => [id, data['ArtifactUri']]);
    const expected = row(keeper, sha);
    assert.deepEqual(kept, [[expected.id, expected.data['ArtifactUri']]], names);
  }
  assert.deepEqual(store.get(remote.id), remote);
});

test('older commits get their line counts as soon as there is a git, and only once', async (t) => {
  const { store, base, row, collector } = setUp(t);
  const old = row('main', sha1Hex('old'), { Changes: 1 }, NOW - 91 * DAY);
  const unknown = row('main', sha1Hex('unknown'), { Changes: 1 });
  store.upsertMany([row('main', base, { Changes: 9 }), old, unknown]);
  await assert.rejects(collector(() => Promise.reject(new GitUnavailableError())).poll(), GitUnavailableError);
  assert.equal((await collector().poll()).enriched, 1);
  const folders = [{ path: 'src', count: 1 }];
  const complete = row('main', base, { Changes: 1, insertions: 1, deletions: 0, folders });
  assert.deepEqual(store.get(complete.id), complete);
  assert.deepEqual([store.get(old.id), store.get(unknown.id)], [old, unknown]);
  store.upsert(row('main', base, { Changes: 9 }));
  assert.equal((await collector().poll()).enriched, 0);
});
