import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { localFs } from '../src/core/fs/localFs.js';
import { GitCollector } from '../src/core/git/gitCollector.js';
import { SqliteStore } from '../src/core/store/sqliteStore.js';
import { systemClock } from '../src/shared/model/clock.js';
import { printRatio } from '../test/support/benchmark.js';
import { benchFolder } from './support/database.js';
import { longestStallMs } from './support/eventLoop.js';

const REPOS = 200;
const REMOTE_BRANCHES = 100;
const POLLS = 5;

const folder = benchFolder();
const root = path.join(folder, 'src');
const who = `Ada <ada@example.com> ${Math.floor(Date.now() / 1000)} +0000`;
for (let repo = 0; repo < REPOS; repo++) {
  const logs = path.join(root, `repo-${repo}`, '.git', 'logs');
  mkdirSync(path.join(logs, 'refs/remotes/origin'), { recursive: true });
  const line = (message: string) => `${'0'.repeat(40)} ${'a'.repeat(40)} ${who}\t${message}\n`;
  writeFileSync(path.join(logs, 'HEAD'), line('clone: from elsewhere').repeat(200));
  for (let branch = 0; branch < REMOTE_BRANCHES; branch++) {
    writeFileSync(path.join(logs, `refs/remotes/origin/branch-${branch}`), line('fetch origin: fast-forward'));
  }
}

const store = SqliteStore.open(path.join(folder, 'signals.sqlite'));
const runGit = () => Promise.reject(new Error('git was called'));
const git = new GitCollector({ store, clock: systemClock, runGit, roots: [root] });
const firstStallMs = await longestStallMs(() => git.poll());
printRatio(`Longest stall of the first poll of ${REPOS} repositories`, firstStallMs, 'the 50 ms allowed', 50, 1);
await git.poll();

// Without a database and without git, a poll that needed either would fail.
store.close();
const pollMs: number[] = [];
const statMs: number[] = [];
const stallMs: number[] = [];
for (let round = 0; round < POLLS; round++) {
  statMs.push(
    await timeOf(async () => {
      for (const file of git.polledPaths) await localFs.stat(file);
    }),
  );
  pollMs.push(await timeOf(poll));
  stallMs.push(await longestStallMs(poll));
}
const what = `${REPOS} repositories with ${REMOTE_BRANCHES} remote branches each and nothing new`;
printRatio(`A poll of ${what} (below 1 s)`, Math.min(...pollMs), 'one stat of each path', Math.min(...statMs), 1.5);
printRatio(`The longest stall in ${POLLS} of these polls`, Math.max(...stallMs), 'the 20 ms allowed', 20, 1);

async function poll(): Promise<void> {
  const { errors } = await git.poll();
  if (errors.length > 0) throw new Error(`a poll without news failed: ${errors[0]?.message}`);
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const begin = performance.now();
  await work();
  return performance.now() - begin;
}
