import type { GitCheckoutData, GitCommitData, GitEventData } from '../../../shared/model/signals.js';
import { commitFolders } from '../../git/commitFolders.js';
import { gitCheckoutId, gitCommitId, gitEventId } from '../../model/signalIds.js';
import { localTime } from '../calendar.js';
import type { BlockOf } from '../data/format.js';
import { drawBelow, type Random, stableSha } from '../random.js';
import { type DayDraft, onHost } from './dayDraft.js';
import { saveFile } from './fileSaves.js';
import { type DemoWorkTree, pathOn } from './workTrees.js';

const SAVE_BEFORE_COMMIT_MS = 30_000;

/** Switches the work tree to the branch, unless it is there already. */
export function checkout(day: DayDraft, tree: DemoWorkTree, branch: string | undefined, atMs: number): void {
  const from = branchOf(day, tree);
  if (branch === undefined || branch === from) return;
  const id = gitCheckoutId(tree.path, Math.floor(atMs / 1000), branch);
  const data: GitCheckoutData = { from, to: branch, ArtifactUri: tree.path };
  day.rows.push(onHost(tree.host, { id, type: 'git.checkout', beginMs: atMs, endMs: null, data }));
  day.branches.set(tree.path, branch);
}

/** Writes the commits and the reflog events of a block. */
export function gitActivity(
  day: DayDraft,
  tree: DemoWorkTree,
  block: BlockOf<'ide' | 'ssh'>,
  blockIndex: number,
  random: Random,
): void {
  const { persona } = day.world;
  const timeOf = (at: string) => localTime(day.date, at, drawBelow(random, 50));

  for (const [index, { at, message, files = block.files, insertions, deletions }] of block.commits.entries()) {
    const beginMs = timeOf(at);
    const data: GitCommitData = {
      Id: stableSha(`${day.scenario.id}/${blockIndex}/${index}/${message}`),
      ChangeSetComment: message,
      Committer: `${persona.name[day.language]} <${persona.email}>`,
      Changes: files.length,
      ArtifactUri: tree.path,
      branch: branchOf(day, tree),
      insertions: insertions ?? 5 + drawBelow(random, 80),
      deletions: deletions ?? drawBelow(random, 25),
      folders: commitFolders(files),
    };
    const id = gitCommitId(tree.path, data.Id);
    day.rows.push(onHost(tree.host, { id, type: 'git.commit', beginMs, endMs: null, data }));
    for (const file of files) saveFile(day, tree, file, beginMs - SAVE_BEFORE_COMMIT_MS);
  }

  for (const { at, kind, ref, detail } of block.events) {
    const beginMs = timeOf(at);
    const id = gitEventId(pathOn(tree, tree.gitDir, 'logs/HEAD'), Math.floor(beginMs / 1000), kind, ref);
    const data: GitEventData = { kind, ref, detail, ArtifactUri: tree.path };
    day.rows.push(onHost(tree.host, { id, type: 'git.event', beginMs, endMs: null, data }));
  }
}

function branchOf(day: DayDraft, tree: DemoWorkTree): string {
  return day.branches.get(tree.path) ?? tree.defaultBranch;
}
