import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { chmodSync, cpSync, mkdirSync, renameSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { LocalFs } from '../../../src/core/fs/localFs.js';
import { rememberDeletedGitRange } from '../../../src/core/git/deletedRanges.js';
import { GitCollector, type GitCollectorOptions } from '../../../src/core/git/gitCollector.js';
import { GIT_TIMEOUT_MS, GitUnavailableError, gitCallError, type RunGit } from '../../../src/core/git/runGit.js';
import { recoverDatabase } from '../../../src/core/store/recovery.js';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { defaultRunGit } from '../../../src/platform/git/defaultRunGit.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import { GitRepo } from '../../support/gitRepo.js';
import { tempFolder } from '../../support/tempFolder.js';

const NOW = Date.parse('2026-09-15T08:00:00.000Z');
const HOUR = 3_600_000;
const DAY = 24 * HOUR;

function setUp(t: TestContext) {
  const folder = tempFolder(t);
  const root = path.join(folder, 'src');
  const store = SqliteStore.open(':memory:');
  t.after(() => store.close());
  const clock = new FakeClock(NOW);
  const gitCalls: string[] = [];
  const runGit: RunGit = (args, workTree) => {
    gitCalls.push(args[0] ?? '');
    return defaultRunGit(args, workTree);
  };
  const collector = (options: Partial<GitCollectorOptions> = {}) =>
    new GitCollector({ store, clock, roots: [root], runGit, ...options });
  /** The rows by time, such as `git.commit fix main`. */
  const rows = () =>
    store.queryRange({ fromMs: 0, toMs: Number.MAX_SAFE_INTEGER }).map(({ type, data }) => {
      const { ChangeSetComment, branch, from, to, kind, ref } = data;
      return [type.slice(4), ChangeSetComment, branch, from, to, kind, ref]
        .filter((each) => each !== undefined)
        .join(' ');
    });
  const repo = (name: string, ...options: string[]) => GitRepo.create(path.join(root, name), NOW - HOUR, ...options);
  /** A clone below the root of a repository that is not. */
  const cloned = () => {
    const upstream = GitRepo.create(path.join(folder, 'upstream'), NOW - 2 * HOUR);
    upstream.commit('base');
    upstream.git('clone', '--quiet', '.', path.join(root, 'work'));
    return { upstream, work: new GitRepo(path.join(root, 'work'), NOW - HOUR) };
  };
  return { store, clock, gitCalls, collector, rows, repo, cloned };
}

test('what a work tree did within the window is recorded once', async (t) => {
  const { store, gitCalls, collector, rows, repo } = setUp(t);
  const work = repo('work');
  work.nowMs = NOW - 91 * DAY;
  work.commit('too old');
  work.git('switch', '--quiet', '-c', 'feat');
  work.nowMs = NOW - HOUR;
  const sha = work.commit('fix', 'src/schön/a.ts');
  work.commit('of Bob', 'b.ts', '--author=Bob <bob@example.com>');
  work.git('config', 'user.email', 'ADA@example.com');

  const git = collector();
  const { errors, backfilled, reflogLines } = await git.poll();
  assert.deepEqual({ errors, backfilled, reflogLines }, { errors: [], backfilled: 1, reflogLines: 4 });
  const [row] = store.queryRange({ fromMs: 0, toMs: Number.MAX_SAFE_INTEGER });
  assert.equal(row?.beginMs, NOW - HOUR + 2000);
  assert.deepEqual(row?.data, {
    Id: sha,
    ChangeSetComment: 'fix',
    Committer: 'Ada <ada@example.com>',
    Changes: 1,
    ArtifactUri: work.path,
    branch: 'feat',
    insertions: 1,
    deletions: 0,
    folders: [{ path: 'src/schön', count: 1 }],
  });
  assert.deepEqual(rows(), ['commit fix feat']);

  gitCalls.length = 0;
  const { generation } = store;
  await git.poll();
  assert.deepEqual([gitCalls, store.generation], [[], generation]);

  work.git('switch', '--quiet', 'main');
  work.git('merge', '--quiet', 'feat');
  work.git('reset', '--quiet', '--hard', 'HEAD~1');
  work.commit('on main');
  // After a restart the branch is still known.
  await collector().poll();
  assert.deepEqual(rows().slice(1), [
    'checkout feat main',
    'event merge feat',
    'event reset HEAD~1',
    'commit on main main',
  ]);
});

test('an address that the user corrects counts from the next commit on', async (t) => {
  const { collector, rows, repo } = setUp(t);
  const work = repo('work');
  work.git('config', 'user.email', 'adda@example.com');
  work.commit('of a stranger');
  const git = collector();
  await git.poll();
  work.git('config', 'user.email', 'ada@example.com');
  work.commit('own');
  await git.poll();
  assert.deepEqual(rows(), ['commit own']);
});

test('nothing is lost while git is missing or the store refuses', async (t) => {
  const { store, collector, rows, repo } = setUp(t);
  repo('a').commit('in a');
  const b = repo('b');
  b.commit('in b');
  b.git('switch', '--quiet', '-c', 'feat');
  const missing: RunGit = () => Promise.reject(new GitUnavailableError());
  const git = collector({ runGit: missing });
  for (const _ of [1, 2]) await assert.rejects(git.poll(), { code: 'git_unavailable' });
  assert.deepEqual(rows(), ['checkout main feat']);

  const { upsertMany } = store;
  store.upsertMany = () => {
    throw new Error('disk full');
  };
  const recovered = collector();
  const { errors } = await recovered.poll();
  assert.deepEqual(
    errors.map(({ message }) => message),
    ['disk full', 'disk full'],
  );
  store.upsertMany = upsertMany;
  assert.deepEqual((await recovered.poll()).errors, []);
  assert.deepEqual(rows().sort(), ['checkout main feat', 'commit in a', 'commit in b']);
});

test('a commit that git cannot show and a repository that is broken do not hold up the others', async (t) => {
  const { collector, rows, repo } = setUp(t);
  const broken = repo('a-broken');
  broken.commit('unreadable');
  rmSync(path.join(broken.path, '.git', 'HEAD'));
  const work = repo('work');
  const lost = work.commit('lost');
  const corrupt = work.commit('corrupt');
  const shas = ['one', 'two', 'three'].map((subject) => work.commit(subject));
  const objectFile = (sha: string) => path.join(work.path, '.git', 'objects', sha.slice(0, 2), sha.slice(2));
  rmSync(objectFile(lost));
  chmodSync(objectFile(corrupt), 0o644);
  writeFileSync(objectFile(corrupt), 'garbage');
  // The tree of the last commit is gone, so its files cannot be listed.
  rmSync(objectFile(work.git('rev-parse', `${shas[2]}^{tree}`)));

  const git = collector();
  const { errors } = await git.poll();
  assert.deepEqual(
    errors.map((error) => path.basename(error.workTree)),
    ['a-broken', 'work'],
  );
  assert.match(errors[0]?.message ?? '', /^git show failed in .*a-broken: fatal: not a git repository/);
  assert.match(errors[1]?.message ?? '', /^git log failed in .*work: error: /);
  assert.deepEqual(rows(), ['commit one', 'commit two', 'commit three']);
  assert.equal((await git.poll()).errors.length, 1);
});

test('a rebasing pull is one event, and a push or stash is one row for all worktrees', async (t) => {
  const { collector, rows, cloned } = setUp(t);
  const { upstream, work } = cloned();
  upstream.commit('made elsewhere', 'b.txt');
  work.commit('mine', 'mine.txt');
  work.git('pull', '--quiet', '--rebase');
  work.git('worktree', 'add', '--quiet', '-b', 'feat/x', '../linked');
  work.git('push', '--quiet', 'origin', 'feat/x');
  writeFileSync(path.join(work.path, 'mine.txt'), 'more');
  work.git('stash');
  const git = collector();
  await git.poll();
  assert.deepEqual(rows().sort(), [
    'commit mine',
    'commit mine main',
    'event pull ',
    'event push origin/feat/x',
    'event stash main',
  ]);
  const [linked, main] = git.repoIdentities;
  assert.equal(linked?.key, main?.key);
});

test('history that is left out stays away when git rewrites its reflogs, and nothing new is left out', async (t) => {
  const { clock, collector, rows, cloned, repo } = setUp(t);
  const { work } = cloned();
  work.commit('before');
  work.git('push', '--quiet', 'origin', 'HEAD:old');
  const git = collector({ sinceMs: NOW });
  await git.poll();

  work.nowMs = NOW;
  work.commit('after');
  work.git('push', '--quiet', 'origin', 'HEAD:new');
  writeFileSync(path.join(work.path, 'file.txt'), 'more');
  work.git('stash');
  const later = repo('made later');
  later.nowMs = work.nowMs;
  later.commit('before its first look');
  clock.advance(HOUR);
  await git.discover();
  await git.poll();
  const recorded = ['commit after', 'event push origin/new', 'event stash main', 'commit before its first look'];
  assert.deepEqual(rows(), recorded);

  // Drops only the line of the clone, as git does on its own after 90 days.
  work.git('reflog', 'expire', '--all', `--expire=${new Date(NOW - HOUR).toISOString()}`);
  assert.equal((await git.poll()).reflogLines, 3);
  assert.deepEqual(rows(), recorded);
});

test('nothing is skipped when git drops lines from the middle of a reflog', async (t) => {
  const { collector, rows, repo } = setUp(t);
  const work = repo('work');
  work.commit('one');
  const stash = (subject: string) => {
    writeFileSync(path.join(work.path, 'file.txt'), subject);
    work.git('stash', 'push', '-m', subject);
  };
  for (const subject of ['1', '2', '3']) stash(subject);
  for (const subject of ['a', 'b', 'c']) work.git('commit', '--quiet', '--amend', '-m', subject);
  const git = collector();
  await git.poll();
  const recorded = rows();

  // Drops what no branch leads to any more, as git does on its own after 30 days.
  work.git('reflog', 'expire', '--expire=never', `--expire-unreachable=${new Date(NOW).toISOString()}`, 'HEAD');
  work.git('stash', 'drop');
  stash('4');
  const subjects = ['d', 'e', 'f', 'g', 'h', 'i'];
  for (const subject of subjects) work.commit(subject);
  await git.poll();
  assert.deepEqual(rows(), [...recorded, 'event stash main', ...subjects.map((subject) => `commit ${subject}`)]);
});

test('a commit carries the name of the branch that it was made on', async (t) => {
  const { collector, rows, repo } = setUp(t);
  const work = repo('work');
  const git = collector();
  work.commit('one');
  work.git('switch', '--quiet', '-c', 'feat');
  work.commit('two', 'two.txt');
  work.git('switch', '--quiet', 'main');
  work.commit('three');
  await git.poll();

  work.git('rebase', '--quiet', 'main', 'feat');
  work.commit('after the rebase');
  work.git('branch', '--move', 'feat', 'topic');
  work.commit('after the renaming');
  work.git('switch', '--quiet', '--orphan', 'docs');
  work.commit('on a branch that no line names');
  work.git('switch', '--quiet', 'main');
  work.git('rebase', '--quiet', 'main', 'topic');
  work.commit('after a rebase without commits');
  await git.poll();

  // As git does on its own after 90 days.
  work.git('reflog', 'expire', '--all', `--expire=${new Date(work.nowMs + 1000).toISOString()}`);
  work.commit('long after the switch');
  await git.poll();
  assert.deepEqual(rows(), [
    'commit one',
    'checkout main feat',
    'commit two feat',
    'commit two feat',
    'checkout feat main',
    'commit three main',
    'event rebase feat',
    'commit after the rebase feat',
    'commit after the renaming topic',
    'commit on a branch that no line names',
    'checkout docs main',
    'commit after a rebase without commits topic',
    'commit long after the switch topic',
  ]);
});

test('what the user deleted does not come back, unless it is made again', async (t) => {
  const { store, clock, collector, rows, repo } = setUp(t);
  const work = repo('work');
  work.commit('one');
  work.commit('deleted');
  work.git('switch', '--quiet', '-c', 'feat');
  const missing: RunGit = () => Promise.reject(new GitUnavailableError());
  await assert.rejects(collector({ runGit: missing }).poll());
  const range = { fromMs: NOW - HOUR + 5000, untilMs: NOW, deletedMs: NOW };
  store.deleteRange(range.fromMs, range.untilMs);
  rememberDeletedGitRange(store, range);
  const git = collector();
  await git.poll();
  assert.deepEqual(rows(), ['commit one']);

  work.git('reflog', 'expire', '--all', `--expire=${new Date(NOW - HOUR + 4000).toISOString()}`);
  assert.equal((await git.poll()).reflogLines, 2);
  assert.deepEqual(rows(), ['commit one']);

  clock.advance(HOUR);
  work.nowMs = NOW;
  work.git('commit', '--quiet', '--amend', '-m', 'amended');
  await git.poll();
  assert.deepEqual(rows(), ['commit one', 'commit amended feat']);
});

test('a pipe or an endless device in place of a file of git is not read', async (t) => {
  const { collector, rows, repo } = setUp(t);
  const [pipe, zero] = [repo('pipe'), repo('zero')].map((each) => path.join(each.path, '.git'));
  for (const name of ['config', 'commondir', 'logs']) rmSync(`${pipe}/${name}`, { force: true });
  execFileSync('mkfifo', [`${pipe}/config`, `${pipe}/commondir`]);
  rmSync(`${zero}/config`);
  symlinkSync('/dev/zero', `${zero}/config`);
  repo('work').commit('x'.repeat(50_000));
  assert.deepEqual((await collector().poll()).errors, []);
  assert.deepEqual(rows(), [`commit ${'x'.repeat(1000)}`]);
});

test('a commit on which git runs out of time costs two waits, and many of them cost their repository its turn', async (t) => {
  const { clock, collector, rows, repo } = setUp(t);
  const work = repo('work');
  const slow = new Set([work.commit('slow 1')]);
  for (const subject of ['a', 'b', 'c']) work.commit(subject);
  const runGit: RunGit = async (args, workTree) => {
    if (!args.includes('--numstat') || !args.some((each) => slow.has(each))) return defaultRunGit(args, workTree);
    clock.advance(GIT_TIMEOUT_MS);
    throw gitCallError(args, workTree, 'no answer', true);
  };
  const git = collector({ runGit });
  assert.deepEqual((await git.poll()).errors, []);
  assert.deepEqual([rows().length, clock.now() - NOW], [4, 2 * GIT_TIMEOUT_MS]);

  for (let count = 2; count <= 6; count++) slow.add(work.commit(`slow ${count}`));
  assert.match((await git.poll()).errors[0]?.message ?? '', /too slow here, 2 commit/);
  const leftOutMs = clock.now();
  assert.deepEqual([(await git.poll()).errors.length, clock.now()], [1, leftOutMs]);
  await git.discover();
  assert.deepEqual([(await git.poll()).errors, rows().length], [[], 9]);
});

test('a folder that was renamed tells its history once, a copy tells it for itself', async (t) => {
  const { collector, rows, repo } = setUp(t);
  const app = repo('app');
  app.commit('one');
  app.git('switch', '--quiet', '-c', 'feat');
  app.git('reset', '--quiet', '--hard', 'main');
  await collector().poll();
  const shop = new GitRepo(`${app.path}-shop`, app.nowMs);
  renameSync(app.path, shop.path);
  shop.commit('two');
  await collector().poll();
  assert.deepEqual(rows(), ['commit one', 'checkout main feat', 'event reset main', 'commit two feat']);
  cpSync(shop.path, `${app.path}-copy`, { recursive: true });
  await collector().poll();
  assert.equal(rows().filter((row) => row === 'commit two feat').length, 2);
});

test('a clone or worktree that was set aside for a new one tells its history once', async (t) => {
  const { collector, rows, cloned } = setUp(t);
  const { upstream, work } = cloned();
  work.commit('one');
  work.git('push', '--quiet', 'origin', 'HEAD:pushed');
  work.git('worktree', 'add', '--quiet', '--detach', '../linked');
  const linked = new GitRepo(path.join(work.path, '../linked'), work.nowMs);
  linked.commit('two');
  linked.git('switch', '--quiet', '-c', 'feat');
  await collector().poll();
  assert.equal(rows().length, 4);

  work.nowMs = linked.nowMs;
  work.git('worktree', 'move', '../linked', '../linked-old');
  work.git('worktree', 'add', '--quiet', '--detach', '../linked');
  linked.nowMs = work.nowMs;
  linked.git('reset', '--quiet', '--hard', 'HEAD~1');
  await collector().poll();
  const recorded = rows();
  assert.equal(recorded.length, 5);

  const old = new GitRepo(`${work.path}-old`, linked.nowMs);
  renameSync(work.path, old.path);
  upstream.nowMs = old.nowMs;
  upstream.git('clone', '--quiet', '.', work.path);
  await collector().poll();
  old.git('worktree', 'repair', '../linked', '../linked-old');
  await collector().poll();
  assert.deepEqual(rows(), recorded);
  old.git('reflog', 'delete', 'HEAD@{1}');
  old.commit('three');
  await collector().poll();
  assert.deepEqual(rows(), [...recorded, 'commit three']);
});

test('a worktree that is moved or deleted costs neither a commit nor an error', async (t) => {
  const { store, collector, repo } = setUp(t);
  const main = repo('main');
  main.commit('base');
  // Those beside the clone are found by the search too.
  const folders = ['../moved', '../deleted', 'in/moved', 'in/deleted'];
  const linked = (folder: string) => new GitRepo(path.join(main.path, folder), NOW - HOUR / 2);
  for (const folder of folders) main.git('worktree', 'add', '--quiet', '--detach', folder);
  const git = collector();
  await git.poll();
  for (const folder of folders) {
    if (folder.endsWith('moved')) main.git('worktree', 'move', folder, `${folder}-away`);
    linked(folder.endsWith('moved') ? `${folder}-away` : folder).commit(folder);
    if (folder.endsWith('deleted')) rmSync(linked(folder).path, { recursive: true });
  }
  main.commit('later');
  for (const _ of [1, 2, 3]) assert.deepEqual((await git.poll()).errors, []);
  const commits = store.queryRange({ fromMs: 0, toMs: NOW, types: ['git.commit'] });
  assert.deepEqual(
    commits
      .map(({ data }) => `${data['ChangeSetComment']}: ${path.relative(main.path, String(data['ArtifactUri']))}`)
      .sort(),
    [
      '../deleted: ../deleted',
      '../moved: ../moved-away',
      'base: ',
      'in/deleted: in/deleted',
      'in/moved: in/moved-away',
      'later: ',
    ],
  );
});

test('a worktree that is deleted while git looks into it keeps its commits', async (t) => {
  const { collector, rows, repo } = setUp(t);
  const main = repo('main');
  main.commit('base');
  main.git('worktree', 'add', '--quiet', '../agent');
  new GitRepo(path.join(path.dirname(main.path), 'agent'), main.nowMs).commit('of the agent');
  const runGit: RunGit = (args, workTree) => {
    if (workTree.endsWith('agent')) main.git('worktree', 'remove', '--force', workTree);
    return defaultRunGit(args, workTree);
  };
  assert.deepEqual((await collector({ runGit }).poll()).errors, []);
  assert.deepEqual(rows(), ['commit base', 'commit of the agent']);
});

test('a repository with long hashes has its commits', async (t) => {
  const { collector, rows, repo } = setUp(t);
  const work = repo('work', '--object-format=sha256');
  work.commit('one');
  await collector().poll();
  assert.deepEqual(rows(), ['commit one']);
});

test('a worktree that lives between two searches is recorded under its own folder, and costs an idle poll nothing', async (t) => {
  const { store, gitCalls, collector, repo } = setUp(t);
  const work = repo('work');
  work.commit('base');
  const git = collector();
  const folders = async () => {
    assert.deepEqual((await git.poll()).errors, []);
    return git.repos.map(({ workTree }) => path.relative(work.path, workTree)).sort();
  };
  assert.deepEqual(await folders(), ['']);
  const added = ['.claude/worktrees/agent', '../beside', '../../outside'];
  for (const folder of added) {
    work.git('worktree', 'add', '--quiet', folder);
    new GitRepo(path.join(work.path, folder), work.nowMs).commit(folder);
  }
  const known = ['', '../beside', '.claude/worktrees/agent'];
  assert.deepEqual(await folders(), known);
  await git.discover();
  assert.deepEqual(await folders(), known);
  gitCalls.length = 0;
  await git.poll();
  assert.deepEqual(gitCalls, []);
  for (const folder of added) work.git('worktree', 'remove', folder);
  assert.deepEqual(await folders(), ['', '../beside']);
  const commits = store.queryRange({ fromMs: 0, toMs: NOW, types: ['git.commit'] });
  assert.deepEqual(
    commits.map(({ data }) => [data['ChangeSetComment'], path.relative(work.path, String(data['ArtifactUri']))]),
    ['base', ...added.slice(0, 2)].map((subject, at) => [subject, at === 0 ? '' : subject]),
  );
});

test('a recovery keeps the commits of a worktree that is gone, and what is read again changes nothing', async (t) => {
  const { collector, repo } = setUp(t);
  const file = path.join(tempFolder(t), 'signals.sqlite');
  const withStore = async (work: (store: SqliteStore) => Promise<unknown>) => {
    const store = SqliteStore.open(file);
    await work(store);
    const stored = store.queryRange({ fromMs: 0, toMs: Number.MAX_SAFE_INTEGER });
    store.close();
    return stored;
  };
  const work = repo('work');
  work.commit('deleted');
  const firstMs = work.nowMs;
  work.commit('base');
  const recorded = await withStore(async (store) => {
    const git = collector({ store });
    for (const [agent, folder] of ['../one', '../two', '../two'].entries()) {
      work.git('worktree', 'add', '--quiet', '-b', `agent-${agent}`, folder);
      const linked = new GitRepo(path.join(work.path, folder), work.nowMs);
      linked.commit(`of agent ${agent}`);
      await git.poll();
      work.nowMs = linked.nowMs;
      // The last one stays, in a folder that an earlier one had.
      if (agent < 2) work.git('worktree', 'remove', folder);
    }
    const range = { fromMs: 0, untilMs: firstMs, deletedMs: NOW };
    store.deleteRange(range.fromMs, range.untilMs);
    rememberDeletedGitRange(store, range);
  });
  assert.deepEqual(
    recorded.map(({ data }) => data['ChangeSetComment']),
    ['base', 'of agent 0', 'of agent 1', 'of agent 2'],
  );
  recoverDatabase(file, new FakeClock(NOW));
  assert.deepEqual(await withStore((store) => collector({ store }).poll()), recorded);
});

test('a worktree that was only half made when it was listed is found by the next poll', async (t) => {
  const { collector, rows, repo } = setUp(t);
  const main = repo('main');
  main.git('commit', '--quiet', '--allow-empty', '-m', 'base');
  const git = collector();
  await git.poll();
  main.git('worktree', 'add', '--quiet', '../agent');
  const lists = path.join(main.path, '.git', 'worktrees');
  const [pointer, aside] = [path.join(lists, 'agent', 'gitdir'), path.join(main.path, 'gitdir')];
  renameSync(pointer, aside);
  utimesSync(lists, NOW / 1000, NOW / 1000);
  await git.poll();
  renameSync(aside, pointer);
  new GitRepo(path.join(path.dirname(main.path), 'agent'), main.nowMs).commit('of the agent');
  await git.pollWorktrees();
  assert.deepEqual(rows(), ['commit base', 'commit of the agent']);
});

test('git is asked for the reflogs of a repository that has no files for them', async (t) => {
  const { gitCalls, collector, rows, cloned } = setUp(t);
  const { work } = cloned();
  work.git('worktree', 'add', '--quiet', '-b', 'feat/x', '../linked');
  const linked = new GitRepo(path.join(path.dirname(work.path), 'linked'), work.nowMs);
  // The git of the tests still writes the files. Only its answers can be seen.
  class ReftableFs extends LocalFs {
    override stat(file: string) {
      return file.includes(`${path.sep}logs${path.sep}`) ? Promise.resolve(null) : super.stat(file);
    }
  }
  const changed = () => {
    for (const folder of ['.git', '.git/worktrees/linked']) {
      mkdirSync(path.join(work.path, folder, 'reftable'), { recursive: true });
      writeFileSync(path.join(work.path, folder, 'reftable', 'tables.list'), String(work.nowMs));
    }
  };
  const stash = (subject: string) => {
    writeFileSync(path.join(work.path, 'file.txt'), subject);
    work.git('stash', 'push', '-m', subject);
  };
  const restarted = (options: Partial<GitCollectorOptions> = {}) => collector({ fs: new ReftableFs(), ...options });

  work.commit('one');
  work.git('push', '--quiet', 'origin', 'HEAD:pushed');
  for (const subject of ['1', '2', '3']) stash(subject);
  linked.nowMs = work.nowMs;
  linked.commit('two');
  changed();
  const git = restarted();
  assert.deepEqual((await git.poll()).errors, []);
  const recorded = ['commit one', 'event push origin/pushed', ...Array(3).fill('event stash main'), 'commit two'];
  assert.deepEqual(rows(), recorded);
  gitCalls.length = 0;
  await git.poll();
  assert.deepEqual(gitCalls, []);

  work.nowMs = linked.nowMs;
  work.git('stash', 'drop');
  stash('4');
  work.commit('three');
  changed();
  const tooOld: RunGit = () => Promise.reject(new Error('unknown repository extension'));
  assert.equal((await restarted({ runGit: tooOld }).poll()).errors.length, 2);
  assert.deepEqual((await restarted().poll()).errors, []);
  assert.deepEqual(rows(), [...recorded, 'event stash main', 'commit three']);
});

test('nothing is imported that is older than the retention', async (t) => {
  const { collector, rows, repo } = setUp(t);
  const work = repo('work');
  work.nowMs = NOW - 60 * DAY;
  work.commit('old');
  work.git('switch', '--quiet', '-c', 'feat');
  work.nowMs = NOW - HOUR;
  work.git('commit', '--quiet', '--amend', '-m', 'written long ago');
  work.commit('new');
  await collector({ retentionDays: 7 }).poll();
  assert.deepEqual(rows(), ['commit new feat']);
});
