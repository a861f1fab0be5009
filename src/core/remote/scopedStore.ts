import { isRemoteSourceId, LOCAL_SOURCE, type SignalType, type StoredSignal } from '../../shared/model/signals.js';
import type { SignalChangeListener, SignalQuery, SignalStore } from '../store/contract.js';
import type { KvKey } from '../store/kvKeys.js';

/** Separates the host from the collector's own id; no host id can contain it. */
export const SCOPED_ID_SEPARATOR = '|';

/** The prefix of everything that a remote host keeps in the key-value area. */
export function remoteKvPrefix(hostId: string): string {
  return `remote.${hostId}.`;
}

/** The id under which a row of a remote host is stored. */
export function scopedSignalId(hostId: string, id: string): string {
  return hostId + SCOPED_ID_SEPARATOR + id;
}

/**
 * Finds a key or a row of the host in the bytes of a database, but not those of a host whose id only ends like this one.
 * The letters that begin every id keep chance away.
 *
 * In the table the length of the source stands before a row's id, and for some hosts that byte reads as a digit or a
 * hyphen. Their rows are found in the index of the ids.
 */
export function hostTracePattern(hostId: string): RegExp {
  assertRemoteSourceId(hostId);
  return new RegExp(`remote\\.${hostId}\\.|[^a-z0-9-]${hostId}\\${SCOPED_ID_SEPARATOR}[a-z]{3}`);
}

export function assertRemoteSourceId(value: unknown): asserts value is string {
  if (!isRemoteSourceId(value)) {
    throw new TypeError(
      `a remote source id must be a lower-case slug (a-z, 0-9, '-', at most 32 characters) other than 'local', got ${JSON.stringify(value)}`,
    );
  }
}

export function createScopedStore(base: SignalStore, hostId: string): ScopedStore {
  assertRemoteSourceId(hostId);
  return new ScopedStore(base, hostId);
}

/**
 * The store of one remote host inside the store of this machine. The collectors that record this machine use it
 * unchanged: their rows and keys look local to them and are kept apart below.
 */
export class ScopedStore implements SignalStore {
  readonly #kvPrefix: string;

  constructor(
    private readonly base: SignalStore,
    private readonly hostId: string,
  ) {
    this.#kvPrefix = remoteKvPrefix(hostId);
  }

  get generation(): number {
    return this.base.generation;
  }

  upsert(signal: StoredSignal): void {
    this.base.upsert(this.#stamp(signal));
  }

  upsertMany(signals: readonly StoredSignal[]): void {
    this.base.upsertMany(signals.map((signal) => this.#stamp(signal)));
  }

  get(id: string): StoredSignal | null {
    const row = this.base.get(scopedSignalId(this.hostId, id));
    return row?.source === this.hostId ? this.#strip(row) : null;
  }

  queryRange(query: SignalQuery): StoredSignal[] {
    if (!this.#isOwn(query.source)) return [];
    return this.base.queryRange({ ...query, source: this.hostId }).map((row) => this.#strip(row));
  }

  latestOfType(type: SignalType, source?: string): StoredSignal | null {
    const row = this.#isOwn(source) ? this.base.latestOfType(type, this.hostId) : null;
    return row && this.#strip(row);
  }

  pruneBefore(cutoffMs: number, source?: string): number {
    return this.#isOwn(source) ? this.base.pruneBefore(cutoffMs, this.hostId) : 0;
  }

  deleteRange(fromMs: number, toMs: number, types?: readonly SignalType[], source?: string): number {
    return this.#isOwn(source) ? this.base.deleteRange(fromMs, toMs, types, this.hostId) : 0;
  }

  deleteAll(source?: string): number {
    return this.#isOwn(source) ? this.base.deleteAll(this.hostId) : 0;
  }

  deleteIds(ids: readonly string[], source?: string): number {
    if (!this.#isOwn(source)) return 0;
    return this.base.deleteIds(
      ids.map((id) => scopedSignalId(this.hostId, id)),
      this.hostId,
    );
  }

  count(source?: string): number {
    return this.#isOwn(source) ? this.base.count(this.hostId) : 0;
  }

  countsByType(source?: string): Map<SignalType, number> {
    return this.#isOwn(source) ? this.base.countsByType(this.hostId) : new Map();
  }

  countsByTypeInRange(fromMs: number, toMs: number, source?: string): Map<SignalType, number> {
    return this.#isOwn(source) ? this.base.countsByTypeInRange(fromMs, toMs, this.hostId) : new Map();
  }

  kvGet(key: string): unknown {
    return this.base.kvGet(this.#kvPrefix + key);
  }

  kvSet(key: string, value: unknown): void {
    this.base.kvSet((this.#kvPrefix + key) as KvKey, value);
  }

  kvDelete(key: string): void {
    this.base.kvDelete(this.#kvPrefix + key);
  }

  kvKeys(prefix = ''): KvKey[] {
    return this.base.kvKeys(this.#kvPrefix + prefix).map((key) => key.slice(this.#kvPrefix.length) as KvKey);
  }

  transaction<T>(run: () => T): T {
    return this.base.transaction(run);
  }

  /** Hears every change of the base store, of this host or not. */
  onSignalsChanged(listener: SignalChangeListener): () => void {
    return this.base.onSignalsChanged(listener);
  }

  /** Does nothing: the base store belongs to the runtime. */
  close(): void {}

  /** The host's rows count as local in here; a caller that knows the host may name it. */
  #isOwn(source: string | undefined): boolean {
    return source === undefined || source === LOCAL_SOURCE || source === this.hostId;
  }

  #stamp(signal: StoredSignal): StoredSignal {
    return { ...signal, id: scopedSignalId(this.hostId, signal.id), source: this.hostId };
  }

  #strip({ source: _source, ...row }: StoredSignal): StoredSignal {
    const prefix = scopedSignalId(this.hostId, '');
    return { ...row, id: row.id.startsWith(prefix) ? row.id.slice(prefix.length) : row.id };
  }
}

/** Deletes everything that a remote host left in the store. */
export function deleteSourceData(base: SignalStore, hostId: string): { rows: number; keys: number } {
  assertRemoteSourceId(hostId);
  const rows = base.deleteAll(hostId);
  const keys = base.kvKeys(remoteKvPrefix(hostId));
  for (const key of keys) {
    base.kvDelete(key);
  }
  return { rows, keys: keys.length };
}
