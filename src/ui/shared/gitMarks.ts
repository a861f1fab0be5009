import { isInsideNormalizedPath, normalizePath } from '../../shared/attribution/paths.js';
import { formatCount, textTable } from '../../shared/i18n/formatters.js';
import { t, tf } from '../../shared/i18n/texts.js';
import { GIT_EVENT_KINDS, type GitEventKind, type SignalData } from '../../shared/model/signals.js';
import { isPlainObject } from '../../shared/model/validation.js';

/** Changed lines, insertions and deletions together. */
const SMALL_COMMIT_LINES = 20;
const LARGE_COMMIT_LINES = 200;

export type CommitSize = 'small' | 'medium' | 'large';

export const GIT_EVENT_LABELS = textTable<GitEventKind>({
  merge: { de: 'Merge', en: 'Merge' },
  pull: { de: 'Pull', en: 'Pull' },
  rebase: { de: 'Rebase', en: 'Rebase' },
  reset: { de: 'Reset', en: 'Reset' },
  'cherry-pick': { de: 'Cherry-Pick', en: 'Cherry-pick' },
  stash: { de: 'Stash', en: 'Stash' },
  push: { de: 'Push', en: 'Push' },
});

/** What the `ref` of an event names. */
const GIT_EVENT_REF_LABELS = textTable<GitEventKind>({
  merge: { de: 'Branch', en: 'Branch' },
  pull: { de: 'Remote', en: 'Remote' },
  rebase: { de: 'Branch', en: 'Branch' },
  reset: { de: 'Ziel', en: 'Target' },
  'cherry-pick': { de: 'Branch', en: 'Branch' },
  stash: { de: 'Branch', en: 'Branch' },
  push: { de: 'Remote-Branch', en: 'Remote branch' },
});

/** Lines on a grid of 12 by 12, stroked and never filled. */
export const GIT_EVENT_ICON_PATHS: Readonly<Record<GitEventKind, string>> = {
  merge: 'M3 1.5V4C3 6.6 6 6.2 6 8.5M9 1.5V4C9 6.6 6 6.2 6 8.5V10.5',
  pull: 'M6 1.5V10M2.5 6.5L6 10L9.5 6.5',
  rebase: 'M3 1.5V10.5M3 6H8.5M6.5 3.5L9 6L6.5 8.5',
  reset: 'M3.2 4.2A3.6 3.6 0 1 1 2.4 7.2M3.2 1.5V4.2H5.9',
  'cherry-pick':
    'M3.5 6.8A1.8 1.8 0 1 0 3.5 10.4A1.8 1.8 0 1 0 3.5 6.8L6 2L8.5 6.8A1.8 1.8 0 1 0 8.5 10.4A1.8 1.8 0 1 0 8.5 6.8',
  stash: 'M1.5 6.5V10H10.5V6.5M1.5 6.5H4.3L5 7.8H7L7.7 6.5H10.5M2.5 4.2H9.5M3.5 2H8.5',
  push: 'M6 10.5V2M2.5 5.5L6 2L9.5 5.5',
};

/** A commit whose lines were not counted, such as a merge, is medium. */
export function commitSize(data: SignalData): CommitSize {
  const lines = changedLines(data);
  if (lines === null) return 'medium';
  const total = lines.insertions + lines.deletions;
  if (total <= SMALL_COMMIT_LINES) return 'small';
  return total >= LARGE_COMMIT_LINES ? 'large' : 'medium';
}

/** Such as "12 Dateien · +340 −85"; null for a commit whose files were not counted. */
export function commitSizeText(data: SignalData): string | null {
  const files = countOf(data['Changes']);
  if (files === null) return null;
  const filesText = tf(
    {
      de: (count: string) => `${count} ${files === 1 ? 'Datei' : 'Dateien'}`,
      en: (count: string) => `${count} ${files === 1 ? 'file' : 'files'}`,
    },
    formatCount(files),
  );
  const lines = changedLines(data);
  return lines === null
    ? filesText
    : `${filesText} · +${formatCount(lines.insertions)} −${formatCount(lines.deletions)}`;
}

function commitFolderList(data: SignalData): { readonly path: string; readonly count: number }[] {
  const { folders } = data;
  if (!Array.isArray(folders)) return [];
  return folders.flatMap((folder: unknown) => {
    if (!isPlainObject(folder)) return [];
    const { path, count } = folder;
    return typeof path === 'string' && path !== '' && typeof count === 'number' ? [{ path, count }] : [];
  });
}

/** Such as "src (8), test (3)". */
export function commitFoldersText(data: SignalData): string | null {
  const folders = commitFolderList(data).map(({ path, count }) => `${path} (${formatCount(count)})`);
  return folders.length > 0 ? folders.join(', ') : null;
}

/** The form in which the folders of commits and the bars of files are compared. */
export const comparablePath = normalizePath;

export function commitFolderPaths(data: SignalData): string[] {
  const { ArtifactUri } = data;
  const workTree = typeof ArtifactUri === 'string' ? comparablePath(ArtifactUri) : '';
  return workTree === '' ? [] : commitFolderList(data).map(({ path }) => `${workTree}/${comparablePath(path)}`);
}

/** Whether one path is or holds the other: the bar of a tracked folder stands for everything inside it. */
export function pathsOverlap(barPath: string, commitFolder: string): boolean {
  return isInsideNormalizedPath(barPath, commitFolder) || isInsideNormalizedPath(commitFolder, barPath);
}

export function isGitEventKind(value: unknown): value is GitEventKind {
  return GIT_EVENT_KINDS.some((kind) => kind === value);
}

/** What an event was about, as rows of its tooltip. */
export function gitEventFields({ kind, ref, detail }: SignalData): [label: string, value: string][] {
  const fields: [string, string][] = [];
  if (isGitEventKind(kind) && typeof ref === 'string' && ref !== '') fields.push([GIT_EVENT_REF_LABELS[kind], ref]);
  if (typeof detail === 'string' && detail !== '') fields.push([t({ de: 'Details', en: 'Details' }), detail]);
  return fields;
}

function changedLines(data: SignalData): { insertions: number; deletions: number } | null {
  const insertions = countOf(data['insertions']);
  const deletions = countOf(data['deletions']);
  return insertions === null || deletions === null ? null : { insertions, deletions };
}

function countOf(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0 ? Math.round(value) : null;
}
