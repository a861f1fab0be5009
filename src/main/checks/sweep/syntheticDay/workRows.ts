import { fileChangeId, gitCheckoutId, gitCommitId, gitEventId } from '../../../../core/model/signalIds.js';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import type { GitCommitData, SignalData, StoredSignal } from '../../../../shared/model/signals.js';
import type { At, Dice } from './dayGrid.js';
import {
  BRANCH_A,
  BRANCH_B,
  FIXTURE_BURST_COUNT,
  FIXTURE_BURST_CREATED,
  FIXTURE_BURST_FOLDERS,
  FIXTURE_COMMITS,
  FIXTURE_COMMITTER,
  FIXTURE_COMMON_FOLDER,
  FIXTURE_GIT_EVENTS,
  FIXTURE_LEVEL_ONE_FILE,
  FIXTURE_LEVEL_ONE_REPOS,
  FIXTURE_OLD_BURST_COUNT,
  REPO_A,
  REPO_B_WORKTREE,
  REPOS_FOLDER,
} from './facts.js';

const BUCKET_MS = 5 * MINUTE_MS;

export function fileRows(at: At, dice: Dice): StoredSignal[] {
  return [...drawnFileRows(at, dice), ...lunchFileRows(at), ...burstRows(at)];
}

export function gitRows(at: At, dice: Dice): StoredSignal[] {
  const commits = FIXTURE_COMMITS.map(({ time, repo, subject, insertions, deletions }, index) => {
    const changes = 1 + dice.draw(12);
    return commitRow(at(time), {
      Id: (index + 1).toString(16).padStart(40, '0'),
      ChangeSetComment: subject,
      Committer: FIXTURE_COMMITTER,
      Changes: changes,
      ArtifactUri: repo,
      branch: repo === REPO_A ? BRANCH_A : BRANCH_B,
      insertions,
      deletions,
      folders: [{ path: 'src/kundenliste', count: changes }],
    });
  });
  const events = FIXTURE_GIT_EVENTS.map(({ hour, minute, repo, kind, ref, detail }): StoredSignal => {
    const beginMs = at('00:00') + (hour * 60 + minute) * MINUTE_MS;
    const id = gitEventId(repo, beginMs / 1000, kind, ref);
    return { id, type: 'git.event', beginMs, endMs: null, data: { kind, ref, detail, ArtifactUri: repo } };
  });
  const checkouts = CHECKOUTS.map(([time, repo, from, to]): StoredSignal => {
    const id = gitCheckoutId(repo, at(time) / 1000, to);
    return { id, type: 'git.checkout', beginMs: at(time), endMs: null, data: { from, to, ArtifactUri: repo } };
  });
  return [...commits, ...events, ...checkouts];
}

export function fileRow(key: string, beginMs: number, data: SignalData): StoredSignal {
  return { id: fileChangeId(key, beginMs), type: 'file.changed', beginMs, endMs: beginMs + BUCKET_MS, data };
}

export function commitRow(beginMs: number, data: GitCommitData): StoredSignal {
  return { id: gitCommitId(data.ArtifactUri, data.Id), type: 'git.commit', beginMs, endMs: null, data };
}

const CHECKOUTS = [
  ['08:05', REPO_A, 'main', BRANCH_A],
  ['12:58', REPO_B_WORKTREE, 'main', BRANCH_B],
  ['17:20', REPO_A, BRANCH_A, 'main'],
] as const;

const below = (folder: string, relative: string) => `${folder}\\${relative.replaceAll('/', '\\')}`;

/** Which files are worked on, from the first bucket up to the end of the last. */
const FILE_PHASES = [
  ['08:00', '10:50', REPO_A, ['src/mahnlauf/skonto.ts', 'src/mahnlauf/regeln/lauf.ts', 'src/kunde.ts']],
  ['10:50', '12:05', REPO_A, ['src/anmeldung/merkmal.ts', 'src/anmeldung/pruefung.ts']],
  ['13:05', '14:00', REPO_A, ['src/anmeldung/merkmal.ts', 'src/anmeldung/pruefung.ts']],
  ['14:00', '15:00', REPO_B_WORKTREE, ['src/zeitplan.ts', 'notiz.md']],
] as const;

function drawnFileRows(at: At, dice: Dice): StoredSignal[] {
  const rows: StoredSignal[] = [];
  for (const [from, to, repo, files] of FILE_PHASES) {
    for (let beginMs = at(from); beginMs < at(to); beginMs += BUCKET_MS) {
      const count = dice.draw(4);
      for (let index = 0; index < count; index++) {
        const file = below(repo, dice.pick(files));
        rows.push(fileRow(`${file}#${index}`, beginMs, { FilePath: file, count: 1 + dice.draw(6), burst: false }));
      }
    }
  }
  return rows;
}

/** The folder with the two repositories has the lunch break to itself. */
function lunchFileRows(at: At): StoredSignal[] {
  const [portal, stock] = FIXTURE_LEVEL_ONE_REPOS;
  const changes: readonly (readonly [time: string, relative: string, count: number])[] = [
    ...['12:05', '12:15', '12:25', '12:35', '12:45', '12:55', '13:00'].map(
      (time) => [time, `${portal}/src/rechnung.ts`, 3] as const,
    ),
    ['12:20', `${portal}/src/mahnwesen.ts`, 2],
    ['12:40', `${portal}/README.md`, 1],
    ...['12:20', '12:30', '12:40', '12:50', '12:55'].map(
      (time, turn) => [time, `${stock}/${FIXTURE_COMMON_FOLDER}/${turn % 2 ? 'mapping' : 'import'}.ts`, 2] as const,
    ),
    ['12:10', FIXTURE_LEVEL_ONE_FILE, 1],
  ];
  return changes.map(([time, relative, count], index) => {
    const file = below(REPOS_FOLDER, relative);
    return fileRow(`${file}#level-${index}`, at(time), { FilePath: file, count, burst: false });
  });
}

function burstRows(at: At): StoredSignal[] {
  return [
    fileRow('burst', at('10:00'), {
      FilePath: REPO_A,
      count: FIXTURE_BURST_COUNT,
      burst: true,
      kinds: { create: FIXTURE_BURST_CREATED, update: FIXTURE_BURST_COUNT - FIXTURE_BURST_CREATED, delete: 0 },
      folders: FIXTURE_BURST_FOLDERS.map(({ relative, count }) => ({
        path: below(REPO_A, relative),
        count,
        kinds: { create: count, update: 0, delete: 0 },
      })),
    }),
    fileRow('burst-old', at('16:00'), { FilePath: REPO_B_WORKTREE, count: FIXTURE_OLD_BURST_COUNT, burst: true }),
  ];
}
