import { isPlainObject } from '../../../shared/model/validation.js';
import type { ListedEntry } from '../scripts/fileAnswers.js';

/** Each listing starts this long before the watermark, for the files that were written while the last one ran. */
export const REMOTE_FILES_OVERLAP_MS = 5_000;
export const REMOTE_FILES_MAX_SEEN = 5_000;

/** What the poll of a machine's files remembers. All times are those of that machine's clock. */
export interface RemoteFilesState {
  /** By folder: the time right before its last listing. */
  readonly watermarks: Map<string, number>;
  /** By file: the modification time with which it was last reported. */
  seen: Map<string, number>;
}

export interface RemoteFileChange {
  readonly path: string;
  readonly root: string;
  readonly atMs: number;
}

export function emptyRemoteFilesState(): RemoteFilesState {
  return { watermarks: new Map(), seen: new Map() };
}

/** Drops whatever is malformed. */
export function readRemoteFilesState(value: unknown): RemoteFilesState {
  if (!isPlainObject(value)) return emptyRemoteFilesState();
  return { watermarks: timesIn(value['watermarks']), seen: timesIn(value['seen']) };
}

export function storedRemoteFilesState({ watermarks, seen }: RemoteFilesState): object {
  return { watermarks: Object.fromEntries(watermarks), seen: Object.fromEntries(seen) };
}

/** The changes among the listed files of a folder. Notes them in the state and moves the folder's watermark. */
export function takeRemoteChanges(
  state: RemoteFilesState,
  root: string,
  entries: readonly ListedEntry[],
  remoteNowMs: number,
  isExcluded: (relativePath: string) => boolean,
): RemoteFileChange[] {
  const watermarkMs = state.watermarks.get(root) ?? Number.NEGATIVE_INFINITY;
  const changes: RemoteFileChange[] = [];
  for (const { path, relativePath, type, mtimeMs } of entries) {
    if (type !== 'f' || mtimeMs <= watermarkMs - REMOTE_FILES_OVERLAP_MS) continue;
    // An earlier time is a change too: a file that was dated ahead must not stay silent until then.
    if (state.seen.get(path) === mtimeMs || isExcluded(relativePath)) continue;
    state.seen.set(path, mtimeMs);
    changes.push({ path, root, atMs: Math.min(mtimeMs, remoteNowMs) });
  }
  state.watermarks.set(root, wasSetBack(watermarkMs, remoteNowMs) ? remoteNowMs : Math.max(watermarkMs, remoteNowMs));
  return changes;
}

/** A clock that ran ahead was corrected. With the old watermark nothing would be found until its time comes again. */
export function wasSetBack(watermarkMs: number, remoteNowMs: number): boolean {
  return remoteNowMs < watermarkMs - REMOTE_FILES_OVERLAP_MS;
}

/** Forgets the folders that are no longer tracked, and the files that no listing can return again. */
export function pruneRemoteFilesState(state: RemoteFilesState, roots: readonly string[]): void {
  for (const root of state.watermarks.keys()) if (!roots.includes(root)) state.watermarks.delete(root);
  const oldestMs = Math.min(...state.watermarks.values()) - REMOTE_FILES_OVERLAP_MS;
  const recent = [...state.seen].filter(([, mtimeMs]) => mtimeMs > oldestMs);
  state.seen = new Map(recent.sort(([, a], [, b]) => b - a).slice(0, REMOTE_FILES_MAX_SEEN));
}

function timesIn(value: unknown): Map<string, number> {
  const entries = isPlainObject(value) ? Object.entries(value) : [];
  return new Map(entries.filter((entry): entry is [string, number] => Number.isFinite(entry[1])));
}
