import { readBurstFolders } from '../../shared/day/burstFolders.js';
import { type ChangeKinds, readChangeKinds, readCount, unknownChangeKinds } from '../../shared/day/changeKinds.js';
import { type BurstFolder, type FileChangedData, LOCAL_SOURCE, type StoredSignal } from '../../shared/model/signals.js';
import { fileChangeId } from '../model/signalIds.js';
import type { FileChangeEvent } from '../providers/ports.js';
import type { BatchStore } from '../store/contract.js';
import {
  addKinds,
  FolderTree,
  folderPrefix,
  type KindCounts,
  noChanges,
  pickBurstFolders,
  sumOf,
} from './burstFolders.js';
import { normalizeSignalPath } from './signalPath.js';

/** Older buckets that are held behind the newest one: late events still count, and their rows grow in place. */
const RETAINED_BUCKETS = 2;

/** Deleted ranges that are remembered to refuse late events. */
export const MAX_DISCARDED_RANGES = 32;

/** Appended to the key of a root for the id of its collective row. */
const BURST_SUFFIX = '#burst';

export interface FileChangeAggregatorOptions {
  readonly store: BatchStore;
  readonly bucketMinutes: number;
  /** More distinct paths than this of one root in one bucket become one collective row. */
  readonly burstThreshold: number;
}

/** Changes that end up in one row. */
interface Changes {
  beginMs: number;
  endMs: number;
  readonly kinds: KindCounts;
}

interface PathChanges extends Changes {
  /** As its first event spelled it. */
  readonly path: string;
}

interface RootChanges extends Changes {
  readonly root: string;
  readonly rootKey: string;
  /** By path key. */
  readonly paths: Map<string, PathChanges>;
  /** Present once the root has collapsed: only folders are told apart from then on. */
  folders: FolderTree | null;
  /** Single rows that the collective row replaces. */
  replacedIds: readonly string[];
}

interface Bucket {
  readonly startMs: number;
  readonly roots: Map<string, RootChanges>;
  /** Rows of an earlier run, until the first event of their root goes on with them. */
  inherited: readonly StoredSignal[];
  /** Whether memory knows more than the store. */
  changed: boolean;
}

interface Range {
  readonly fromMs: number;
  readonly toMs: number;
}

/**
 * Counts file changes per path and time bucket, or per watched root once a build or a checkout touches too many paths.
 * `add` only counts, `flush` writes; every time comes from the caller.
 */
export class FileChangeAggregator {
  readonly #store: BatchStore;
  readonly #bucketMs: number;
  readonly #burstThreshold: number;
  readonly #buckets = new Map<number, Bucket>();
  #newestStartMs: number | null = null;
  #discarded: Range[] = [];

  constructor(options: FileChangeAggregatorOptions) {
    this.#store = options.store;
    this.#bucketMs = Math.max(1, Math.round(options.bucketMinutes * 60_000));
    this.#burstThreshold = Math.max(1, Math.round(options.burstThreshold));
  }

  get pendingBucketCount(): number {
    return this.#buckets.size;
  }

  /** Buckets are counted from the epoch, so every run cuts the time alike. */
  bucketStartOf(atMs: number): number {
    return Math.floor(atMs / this.#bucketMs) * this.#bucketMs;
  }

  add(events: readonly FileChangeEvent[]): void {
    for (const event of events) {
      if (event.path === '' || !Number.isFinite(event.atMs)) continue;
      const atMs = Math.round(event.atMs);
      if (this.#discarded.some((range) => range.fromMs <= atMs && atMs < range.toMs)) continue;
      const bucket = this.#bucketFor(this.bucketStartOf(atMs));
      if (bucket) this.#count(bucket, event, atMs);
    }
    // Only now: it writes, and a write that fails must not cost the rest of the events.
    if (this.#newestStartMs !== null) this.#forgetOutside(this.#newestStartMs);
  }

  /** Writes what changed since the last flush; answers the number of rows. */
  flush(nowMs: number): number {
    let rows = 0;
    for (const bucket of this.#oldestFirst()) rows += this.#write(bucket);

    const nowStartMs = this.bucketStartOf(nowMs);
    // The clock ran ahead and was set back: the newest bucket would refuse every event until its time comes again.
    if (this.#newestStartMs !== null && this.#newestStartMs > nowStartMs + this.#bucketMs) {
      this.#newestStartMs = nowStartMs;
    }
    this.#forgetOutside(Math.max(nowStartMs, this.#newestStartMs ?? nowStartMs));
    return rows;
  }

  /**
   * Forgets what the store has just deleted with `[fromMs, toMs)`, so that no later write brings it back. Changes from
   * before `untilMs` that arrive late are refused.
   */
  discardRange(fromMs: number, toMs: number, untilMs = toMs): void {
    if (fromMs >= toMs) return;
    const deleted = (changes: { readonly beginMs: number; readonly endMs: number | null }) =>
      changes.beginMs < toMs && (changes.endMs ?? changes.beginMs) > fromMs;

    for (const bucket of this.#buckets.values()) {
      bucket.inherited = bucket.inherited.filter((row) => !deleted(row));
      for (const [key, root] of bucket.roots) {
        if (root.folders ? deleted(root) : !keepPaths(root, (path) => !deleted(path))) bucket.roots.delete(key);
      }
      if (bucket.roots.size === 0) this.#buckets.delete(bucket.startMs);
    }

    const until = Math.min(toMs, untilMs);
    if (fromMs < until) this.#discarded = [...this.#discarded, { fromMs, toMs: until }].slice(-MAX_DISCARDED_RANGES);
  }

  /** Forgets everything without writing it. */
  clear(): void {
    this.#buckets.clear();
    this.#newestStartMs = null;
    this.#discarded = [];
  }

  /** The bucket of that start, or null when it is too old to take events. */
  #bucketFor(startMs: number): Bucket | null {
    const newestMs = Math.max(startMs, this.#newestStartMs ?? startMs);
    if (startMs < newestMs - RETAINED_BUCKETS * this.#bucketMs) return null;
    const known = this.#buckets.get(startMs);
    if (known) return known;
    const bucket: Bucket = { startMs, roots: new Map(), inherited: this.#storedRows(startMs), changed: false };
    this.#buckets.set(startMs, bucket);
    this.#newestStartMs = newestMs;
    return bucket;
  }

  #storedRows(startMs: number): readonly StoredSignal[] {
    return this.#store.queryRange({
      // A row of zero length on the first millisecond lies inside only with this one more.
      fromMs: startMs - 1,
      toMs: startMs + this.#bucketMs,
      types: ['file.changed'],
      source: LOCAL_SOURCE,
    });
  }

  #count(bucket: Bucket, event: FileChangeEvent, atMs: number): void {
    const root = rootIn(bucket, event.root);
    const kinds = noChanges();
    kinds[event.kind === 'create' || event.kind === 'delete' ? event.kind : 'update'] = 1;
    const changes = { beginMs: atMs, endMs: atMs, kinds };
    const pathKey = normalizeSignalPath(event.path);
    bucket.changed = true;
    merge(root, changes);
    if (root.folders) {
      root.folders.add(event.path, pathKey, kinds);
      return;
    }
    const path = root.paths.get(pathKey);
    if (path) merge(path, changes);
    else root.paths.set(pathKey, { path: event.path, ...changes });
    if (root.paths.size > this.#burstThreshold) collapse(root, bucket.startMs);
  }

  #oldestFirst(): Bucket[] {
    return [...this.#buckets.values()].sort((a, b) => a.startMs - b.startMs);
  }

  #forgetOutside(referenceMs: number): void {
    for (const bucket of this.#oldestFirst()) {
      const distance = (bucket.startMs - referenceMs) / this.#bucketMs;
      if (distance >= -RETAINED_BUCKETS && distance <= 1) continue;
      this.#write(bucket);
      this.#buckets.delete(bucket.startMs);
    }
  }

  #write(bucket: Bucket): number {
    if (!bucket.changed) return 0;
    const roots = [...bucket.roots.values()];
    const replacedIds = roots.flatMap((root) => root.replacedIds);
    const rows = roots.flatMap((root) => rowsOf(root, bucket.startMs));
    this.#store.transaction(() => {
      if (replacedIds.length > 0) this.#store.deleteIds(replacedIds, LOCAL_SOURCE);
      this.#store.upsertMany(rows);
    });
    for (const root of roots) root.replacedIds = [];
    bucket.changed = false;
    return rows.length;
  }
}

function rootIn(bucket: Bucket, root: string): RootChanges {
  const rootKey = normalizeSignalPath(root);
  const known = bucket.roots.get(rootKey);
  if (known) return known;
  const fresh: RootChanges = {
    root,
    rootKey,
    paths: new Map(),
    folders: null,
    replacedIds: [],
    beginMs: Number.POSITIVE_INFINITY,
    endMs: Number.NEGATIVE_INFINITY,
    kinds: noChanges(),
  };
  bucket.roots.set(rootKey, fresh);
  inherit(bucket, fresh);
  return fresh;
}

/** Goes on with the rows that an earlier run stored for this root: a write of the new changes alone would replace them. */
function inherit(bucket: Bucket, root: RootChanges): void {
  const burstId = fileChangeId(root.rootKey + BURST_SUFFIX, bucket.startMs);
  const collective = bucket.inherited.find((row) => row.id === burstId);
  if (collective) {
    root.folders = new FolderTree(root.rootKey);
    for (const { path, count, kinds } of readBurstFolders(collective.data) ?? []) {
      // With the separator it counts like a file inside the folder.
      root.folders.add(`${path}/`, `${normalizeSignalPath(path)}/`, known(kinds ?? unknownChangeKinds(count)));
    }
    merge(root, recordedChanges(collective));
    bucket.inherited = bucket.inherited.filter((row) => row !== collective);
    return;
  }
  const prefix = folderPrefix(root.rootKey);
  if (prefix === '') return;
  bucket.inherited = bucket.inherited.filter((row) => {
    const path = String(row.data['FilePath']);
    const pathKey = normalizeSignalPath(path);
    // A bucket of another length may have stored rows of the same time under other ids.
    if (!pathKey.startsWith(prefix) || row.id !== fileChangeId(pathKey, bucket.startMs)) return true;
    const changes = recordedChanges(row);
    merge(root, changes);
    root.paths.set(pathKey, { path, ...changes });
    return false;
  });
}

function recordedChanges({ beginMs, endMs, data }: StoredSignal): Changes {
  return { beginMs, endMs: endMs ?? beginMs, kinds: known(readChangeKinds(data['kinds'], readCount(data['count']))) };
}

/** A change of an unknown kind counts as an update. */
function known({ unknown, ...kinds }: ChangeKinds): KindCounts {
  return { ...kinds, update: kinds.update + unknown };
}

function merge(into: Changes, changes: Changes): void {
  into.beginMs = Math.min(into.beginMs, changes.beginMs);
  into.endMs = Math.max(into.endMs, changes.endMs);
  addKinds(into.kinds, changes.kinds);
}

function collapse(root: RootChanges, bucketStartMs: number): void {
  root.folders = new FolderTree(root.rootKey);
  for (const [pathKey, { path, kinds }] of root.paths) root.folders.add(path, pathKey, kinds);
  root.replacedIds = [...root.paths.keys()].map((pathKey) => fileChangeId(pathKey, bucketStartMs));
  root.paths.clear();
}

/** Drops the other paths and recounts the root; answers whether anything is left. */
function keepPaths(root: RootChanges, kept: (path: PathChanges) => boolean): boolean {
  Object.assign(root, { beginMs: Number.POSITIVE_INFINITY, endMs: Number.NEGATIVE_INFINITY });
  Object.assign(root.kinds, noChanges());
  for (const [pathKey, path] of root.paths) {
    if (kept(path)) merge(root, path);
    else root.paths.delete(pathKey);
  }
  return root.paths.size > 0;
}

function rowsOf(root: RootChanges, bucketStartMs: number): StoredSignal[] {
  if (!root.folders) {
    return [...root.paths].map(([pathKey, path]) => toRow(fileChangeId(pathKey, bucketStartMs), path.path, path));
  }
  const { kinds } = root;
  const tree = { path: root.root, count: sumOf(kinds), kinds, children: root.folders.children };
  return [toRow(fileChangeId(root.rootKey + BURST_SUFFIX, bucketStartMs), root.root, root, pickBurstFolders(tree))];
}

function toRow(id: string, path: string, changes: Changes, folders?: readonly BurstFolder[]): StoredSignal {
  const data: FileChangedData = {
    FilePath: path,
    count: sumOf(changes.kinds),
    burst: folders !== undefined,
    kinds: { ...changes.kinds },
    ...(folders && { folders }),
  };
  return { id, type: 'file.changed', beginMs: changes.beginMs, endMs: changes.endMs, data };
}
