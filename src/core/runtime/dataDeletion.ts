import { rmSync } from 'node:fs';
import { isDeepStrictEqual } from 'node:util';
import { endsWithin } from '../../shared/base/deadline.js';
import type { TrackerConfig } from '../../shared/config/schema.js';
import type { Clock } from '../../shared/model/clock.js';
import { isRemoteSourceId } from '../../shared/model/signals.js';
import { isPlainObject } from '../../shared/model/validation.js';
import { seedAllAtEnd } from '../agents/agentCollector.js';
import { type DeletedRange, rememberDeletedRange } from '../agents/deletedRanges.js';
import { deleteSessionRange } from '../agents/storedSessions.js';
import type { ErrorIntervalTracker } from '../errors/errorIntervals.js';
import { rememberDeletedGitRange } from '../git/deletedRanges.js';
import type { TrackerLog } from '../log/processLog.js';
import { describeError } from '../log/redactPaths.js';
import { forgetDeletedFiles, REMOTE_FILES_STATE_KEY } from '../remote/files/filePoller.js';
import { deleteMarkedHosts, type HostRemoval } from '../remote/hostRemoval.js';
import { markRemoteWiped, rememberDeletedPauses, rememberHostDeletion } from '../remote/remoteState.js';
import { createScopedStore, deleteSourceData, hostTracePattern } from '../remote/scopedStore.js';
import { deleteBackupsFrom, deleteUnpublishedBackups } from '../store/backups.js';
import type { NoteStore, SignalStore } from '../store/contract.js';
import { findCopiesWith } from '../store/copies.js';
import { droppedKey, keptKey } from '../store/kvKeys.js';
import type { ObservationStore } from '../store/observationStore.js';
import { deleteQuarantinesFrom } from '../store/recovery.js';
import type { CollectionGate } from './collectionGate.js';
import { AGENTS, agentOptions, type Collectors } from './collectors.js';
import type { DeviceTicks } from './deviceTicks.js';
import type { PausableCollectors } from './pausableCollectors.js';
import type { PauseController } from './pauseState.js';
import { firstFailure, runAll } from './runAll.js';
import type { TickGuard } from './tickGuard.js';
import type { TimerTable } from './timerTable.js';
import { applyTitleMode } from './titleMode.js';

const FIRST_MS = Number.MIN_SAFE_INTEGER;
const LAST_MS = Number.MAX_SAFE_INTEGER;

/** The deletions whose rows are gone, but perhaps not every copy of them. */
const UNFINISHED_KV_KEY = keptKey('tracker.deletions');

/**
 * Present from a deletion until the write-ahead log was emptied: until then the files of the database hold what went.
 * A note of its own, so that waiting for another reader does not cost the new backups again and again.
 */
const LOG_NOT_EMPTIED_KV_KEY = droppedKey('tracker.deletionInLog');

const RETRY_MS = 5_000;

/** How long the user waits for the second step, which may have to wait for minutes itself. */
const LONGEST_FINISH_MS = 5_000;

const GIT_TYPES = ['git.commit', 'git.checkout', 'git.event'] as const;

export interface DeleteRangeResult {
  readonly deletedRows: number;
  readonly deletedNotes: number;
  readonly deletedBackups: number;
  /** The write-ahead log could not be emptied yet, most likely because another program reads the database. */
  readonly isStillInFile: boolean;
}

export interface WipeResult extends DeleteRangeResult {
  /** Stored sessions and read positions of the coding agents. */
  readonly clearedStateKeys: number;
  /** False when a source could not be marked as read, so that its history may come back; null while the marking has not ended. */
  readonly seededAtNow: boolean | null;
}

export interface DeleteHostResult {
  readonly deleted: HostRemoval | undefined;
  readonly isStillInFile: boolean;
}

/** A range of every machine, or everything of one host. */
type Deletion = DeletedRange | { readonly hostId: string };

type WipedFromStore = Pick<WipeResult, 'deletedRows' | 'deletedNotes' | 'clearedStateKeys'>;

export interface DataDeletionOptions {
  readonly userDataPath: string;
  readonly backupsPath: string;
  /** A demo records nothing that would have to go on. */
  readonly isDemo: boolean;
  readonly store: SignalStore & NoteStore;
  readonly observations: ObservationStore;
  readonly clock: Clock;
  readonly config: TrackerConfig;
  readonly collectors: Collectors;
  readonly pausable: PausableCollectors;
  readonly devices: DeviceTicks;
  readonly pause: PauseController;
  readonly errors: ErrorIntervalTracker;
  readonly gate: CollectionGate;
  readonly guard: TickGuard;
  readonly log: TrackerLog | undefined;
  readonly timers: TimerTable;
  /** It still has the deleted rows. Answers whether it is empty now. */
  readonly emptyWriteAheadLog: () => boolean;
  /** Even zeroed pages leave bytes of rows where these stood before they moved. */
  readonly vacuum: () => void;
  readonly renewBackup: () => Promise<void>;
  readonly notify: () => void;
}

/**
 * Deletes what the user wants gone, and everything that would bring it back: open intervals in memory, what the agents
 * and git would import again, and the copies in other files.
 *
 * Rows and copies go at once. The second step waits for the collectors that are reading just then, and removes what they
 * wrote back. Until it is done the deletion is noted in the store, and whichever runtime comes next finishes it.
 * Every deletion that the user asks for goes through here.
 */
export class DataDeletion {
  readonly #options: DataDeletionOptions;
  readonly #removedHosts = new Map<string, { readonly deleted: HostRemoval; readonly finishing: Promise<void> }>();
  #isStillInFile = false;

  constructor(options: DataDeletionOptions) {
    this.#options = options;
  }

  /** Deletes every row that reaches into the range, of every machine, and with `withNotes` the notes in it. */
  async deleteRange(fromMs: number, toMs: number, withNotes: boolean): Promise<DeleteRangeResult> {
    const { clock, store } = this.#options;
    const nowMs = clock.now();
    // What is recorded after the deletion stays.
    const range = { fromMs, untilMs: Math.min(toMs, nowMs) };
    const deleted = this.#commit(range, () => {
      const pauses = store.queryRange({ fromMs, toMs, types: ['tracker.paused'] });
      const deletedRows = store.deleteRange(fromMs, toMs);
      this.#deleteSessions(range);
      for (const scope of this.#scopes()) rememberDeletedGitRange(scope, { ...range, deletedMs: nowMs });
      for (const scope of this.#remoteScopes()) {
        rememberHostDeletion(scope, range);
        rememberDeletedPauses(scope, pauses);
        forgetDeletedFiles(scope);
      }
      return { deletedRows, deletedNotes: withNotes ? store.deleteNotesBetween(fromMs, toMs) : 0 };
    });
    const deletedBackups = await this.#followUp(range, () => this.#restartBehind(fromMs, toMs, nowMs));
    return { ...deleted, deletedBackups, isStillInFile: this.#isStillInFile };
  }

  async wipeAll(withNotes: boolean): Promise<WipeResult> {
    const range = { fromMs: FIRST_MS, untilMs: this.#options.clock.now() };
    this.#haltRecording();
    let deleted: WipedFromStore;
    try {
      deleted = this.#commit(range, () => this.#wipeStore(withNotes, range.untilMs));
    } catch (error) {
      this.#resumeRecording();
      throw error;
    }
    let seededAtNow: boolean | null = null;
    const restart = () => runAll([() => this.#restartAfterWipe(), () => this.#resumeRecording()]);
    const deletedBackups = await this.#followUp(range, restart, async () => {
      seededAtNow = await this.#seedTranscripts();
    });
    return { ...deleted, deletedBackups, seededAtNow, isStillInFile: this.#isStillInFile };
  }

  /** Deletes what the hosts left that were removed with their signals. The copies that hold them follow. */
  deleteRemovedHosts(): void {
    const { store } = this.#options;
    const removals = store.transaction(() => {
      const deleted = deleteMarkedHosts(store, this.#configuredHostIds());
      for (const hostId of deleted.keys()) this.#note({ hostId });
      return deleted;
    });
    if (removals.size > 0) this.#emptyLog();
    for (const [hostId, deleted] of removals) {
      const finishing = this.#finishHost(hostId);
      finishing.catch(staysNoted);
      this.#removedHosts.set(hostId, { deleted, finishing });
    }
  }

  /** For the user who waits: what went with a removed host, at the start of this runtime or else now. */
  async deleteRemovedHost(hostId: string): Promise<DeleteHostResult> {
    this.deleteRemovedHosts();
    const removal = this.#removedHosts.get(hostId);
    if (removal !== undefined) await endsWithin(removal.finishing, LONGEST_FINISH_MS);
    return { deleted: removal?.deleted, isStillInFile: this.#isStillInFile };
  }

  /** Deletes the stored texts of sessions when the settings keep none. Tries again until it works. Never throws. */
  deleteUnwantedTexts(): void {
    const { config, guard, store, timers } = this.#options;
    const deleteTexts = () => this.#deleteLeavingCopies(() => applyTitleMode(store, config.claude.titles));
    const failure = firstFailure([deleteTexts]);
    guard.reportWrite(failure?.error ?? null);
    if (failure !== null) timers.timeout('unwantedTexts', RETRY_MS, () => this.deleteUnwantedTexts());
  }

  /** Answers whether it was there. */
  deleteNote(id: string): boolean {
    return this.#deleteLeavingCopies(() => this.#options.store.deleteNote(id));
  }

  /**
   * Finishes the deletions that an earlier runtime could not. Nothing is marked as read now: the sources may have gained
   * much since, and the remembered ranges keep the old part away.
   */
  finishInterrupted(): void {
    if (this.#options.store.kvGet(LOG_NOT_EMPTIED_KV_KEY) !== undefined) this.#emptyLog();
    for (const deletion of this.#unfinished()) {
      const finishing =
        'hostId' in deletion
          ? this.#finishHost(deletion.hostId)
          : this.#finishRange(deletion, async () => this.#deleteWrittenBack(deletion));
      finishing.catch(staysNoted);
    }
  }

  /** One transaction: after a power cut between the rows and the marks, the next scan would bring the rows back. */
  #commit<Result>(range: DeletedRange, deleteRows: () => Result): Result {
    const { observations, store } = this.#options;
    // What still waits to be written would come after the deletion.
    observations.flush();
    return store.transaction(() => {
      this.#note(range);
      return deleteRows();
    });
  }

  /** For what nobody has agreed to give up backups for: they rotate away. `deleteSome` answers whether anything went. */
  #deleteLeavingCopies(deleteSome: () => boolean): boolean {
    const { store } = this.#options;
    const hasDeleted = store.transaction(() => {
      if (!deleteSome()) return false;
      store.kvSet(LOG_NOT_EMPTIED_KV_KEY, true);
      return true;
    });
    if (hasDeleted) this.#emptyLog();
    return hasDeleted;
  }

  /** Everything behind the commit. Answers how many backups went. */
  async #followUp(range: DeletedRange, restart: () => void, seed?: () => Promise<void>): Promise<number> {
    const { gate, notify } = this.#options;
    let deletedBackups = 0;
    const failure = firstFailure([
      restart,
      () => this.#emptyLog(),
      () => {
        deletedBackups = this.#deleteCopies(range);
      },
    ]);
    notify();
    const wasReading = gate.inFlight > 0;
    if (wasReading) this.#interruptRemoteHosts();
    const finishing = this.#finishRange(range, async () => {
      if (wasReading) this.#deleteWrittenBack(range);
      await seed?.();
    });
    await endsWithin(finishing, LONGEST_FINISH_MS);
    if (failure !== null) throw failure.error;
    return deletedBackups;
  }

  /** A first import over a slow line takes hours. It goes on with the host's next tick, from what it has stored. */
  #interruptRemoteHosts(): void {
    for (const host of this.#options.collectors.remoteHosts) {
      host.stop();
      host.start();
    }
  }

  #finishRange(range: DeletedRange, settleSources: () => Promise<void>): Promise<void> {
    const { store, vacuum } = this.#options;
    const steps = [
      () => range.fromMs === FIRST_MS && vacuum(),
      // Log and copies once more: a collector may have written back, and a backup may have been under way.
      () => store.kvSet(LOG_NOT_EMPTIED_KV_KEY, true),
      () => this.#emptyLog(),
      () => this.#deleteCopies(range),
    ];
    return this.#finish(range, settleSources, () => runAll(steps));
  }

  /** No date tells since when a host is in the copies: its first import reaches far back. */
  #finishHost(hostId: string): Promise<void> {
    const { backupsPath, userDataPath } = this.#options;
    const findCopies = () => findCopiesWith(hostTracePattern(hostId), backupsPath, userDataPath);
    return this.#finish({ hostId }, findCopies, (copies) => {
      const steps = copies.map((copy) => () => rmSync(copy, { recursive: true, force: true }));
      runAll([...steps, () => deleteUnpublishedBackups(backupsPath)]);
    });
  }

  /** The second step. A runtime that stopped while it waited touches no file any more: they are the next one's. */
  #finish<Found>(deletion: Deletion, waitFor: () => Promise<Found>, clearFiles: (found: Found) => void): Promise<void> {
    const { gate, guard, log, notify, renewBackup } = this.#options;
    return gate.exclusive(async () => {
      try {
        if (guard.isStopped) return;
        const found = await waitFor();
        if (guard.isStopped) return;
        clearFiles(found);
        this.#dropNote(deletion);
      } catch (error) {
        log?.write('error', 'deletion', describeError(error));
        throw error;
      } finally {
        // Also after a failure: backups are gone, and the closed gate may have kept the daily one away.
        await renewBackup();
        if (!guard.isStopped) notify();
      }
    });
  }

  /** Tries again until it works. Never throws. */
  #emptyLog(): void {
    const { emptyWriteAheadLog, store, timers } = this.#options;
    this.#isStillInFile = !emptyWriteAheadLog();
    const isDone = !this.#isStillInFile && firstFailure([() => store.kvDelete(LOG_NOT_EMPTIED_KV_KEY)]) === null;
    if (!isDone) timers.timeout('emptyLog', RETRY_MS, () => this.#emptyLog());
  }

  #note(deletion: Deletion): void {
    const { store } = this.#options;
    store.kvSet(UNFINISHED_KV_KEY, [...this.#unfinished(), deletion]);
    store.kvSet(LOG_NOT_EMPTIED_KV_KEY, true);
  }

  #dropNote(done: Deletion): void {
    const { store } = this.#options;
    const rest = this.#unfinished().filter((each) => !isDeepStrictEqual(each, done));
    if (rest.length > 0) store.kvSet(UNFINISHED_KV_KEY, rest);
    else store.kvDelete(UNFINISHED_KV_KEY);
  }

  #unfinished(): Deletion[] {
    const stored = this.#options.store.kvGet(UNFINISHED_KV_KEY);
    return Array.isArray(stored) ? stored.filter(isDeletion) : [];
  }

  /** Throws when another program holds a copy. Answers how many backups went. */
  #deleteCopies({ fromMs }: DeletedRange): number {
    const { backupsPath, userDataPath } = this.#options;
    const firstMs = fromMs === FIRST_MS ? null : fromMs;
    try {
      return deleteBackupsFrom(backupsPath, firstMs).length;
    } finally {
      deleteQuarantinesFrom(userDataPath, firstMs);
    }
  }

  #deleteSessions({ fromMs, untilMs }: DeletedRange): void {
    for (const scope of this.#scopes()) {
      for (const { id, source } of AGENTS) {
        deleteSessionRange(scope, agentOptions(this.#options.config, id), fromMs, untilMs, source);
      }
    }
  }

  /** What a collector had read before the deletion and stored after it. */
  #deleteWrittenBack(range: DeletedRange): void {
    const { store } = this.#options;
    store.transaction(() => {
      store.deleteRange(range.fromMs, range.untilMs, GIT_TYPES);
      this.#deleteSessions(range);
    });
    this.#dropAgentCaches();
  }

  /** Lets what is open in memory go on behind the range. */
  #restartBehind(fromMs: number, toMs: number, nowMs: number): void {
    const { collectors, errors, pause } = this.#options;
    const { computerActive, userActive, sessionLocked, foreground, microphone, wifi, files } = collectors;
    const recording = [computerActive, userActive, sessionLocked, foreground, microphone?.tracker, wifi?.tracker];
    runAll([
      () => files.discardRange(fromMs, toMs, nowMs),
      ...[...recording, pause, errors].map((each) => () => each?.restartAfterDeletion(fromMs, toMs)),
      () => this.#dropAgentCaches(),
    ]);
  }

  #restartAfterWipe(): void {
    const { collectors, errors, pause } = this.#options;
    const { computerActive, foreground } = collectors;
    runAll([
      ...[computerActive, foreground, pause, errors].map((each) => () => each.restartAfterDeletion(FIRST_MS, LAST_MS)),
      () => this.#dropAgentCaches(),
    ]);
  }

  /** Marks transcripts as read to their end; answers whether all of them could be, or null after a stop. */
  async #seedTranscripts(): Promise<boolean | null> {
    const isSeeded = await seedAllAtEnd(this.#options.collectors.agents.map(({ collector }) => collector));
    // A store that was closed meanwhile is no fault of a source.
    return this.#options.guard.isStopped ? null : isSeeded;
  }

  /** Deletes every row, with the marks that keep anything from before now from being imported again. */
  #wipeStore(withNotes: boolean, nowMs: number): WipedFromStore {
    const { store } = this.#options;
    const deletedRows = store.deleteAll();
    const deletedNotes = withNotes ? store.deleteNotesBetween(0, LAST_MS) : 0;
    let clearedStateKeys = 0;
    for (const scope of this.#scopes()) {
      for (const { source } of AGENTS) {
        // The positions in remote files stay: they lie behind everything that was deleted.
        const prefixes =
          scope === store
            ? [source.sessionKvPrefix, source.tailKvPrefix, source.fileKvPrefix]
            : [source.sessionKvPrefix];
        for (const key of prefixes.flatMap((prefix) => (prefix === undefined ? [] : scope.kvKeys(prefix)))) {
          scope.kvDelete(key);
          clearedStateKeys += 1;
        }
        rememberDeletedRange(scope, FIRST_MS, nowMs, source);
      }
      rememberDeletedGitRange(scope, { fromMs: FIRST_MS, untilMs: nowMs, deletedMs: nowMs });
    }
    for (const hostId of this.#remoteHostIds()) this.#wipeHost(hostId);
    return { deletedRows, deletedNotes, clearedStateKeys };
  }

  /** A host that is no longer configured reads nothing that would have to be kept away. */
  #wipeHost(hostId: string): void {
    const { store } = this.#options;
    if (this.#configuredHostIds().includes(hostId)) {
      createScopedStore(store, hostId).kvDelete(REMOTE_FILES_STATE_KEY);
      markRemoteWiped(store, hostId);
    } else {
      deleteSourceData(store, hostId);
    }
  }

  /** Everything but the machine's own track, which goes on. */
  #haltRecording(): void {
    const { clock, collectors, errors, pausable } = this.#options;
    const { files, foreground, sessionLocked, userActive } = collectors;
    try {
      runAll([
        () => foreground.stop(),
        () => pausable.haltSamplers(),
        () => userActive.stop(),
        () => sessionLocked.stop(),
        // Kept, should the deletion fail.
        () => files.flush(clock.now()),
        () => files.clear(),
        () => errors.closeAll(),
      ]);
    } catch {
      // What could not be written is about to be deleted.
    }
  }

  #resumeRecording(): void {
    const { collectors, devices, guard, isDemo, log, pausable } = this.#options;
    if (guard.isStopped || isDemo) return;
    const steps: readonly (readonly [string, () => unknown])[] = [
      ['userActive', () => collectors.userActive.start()],
      ['sessionLocked', () => collectors.sessionLocked.start()],
      ['presence', () => devices.pollPresence()],
      ['samplers', () => pausable.resumeSamplers()],
    ];
    for (const [name, start] of steps) {
      try {
        start();
      } catch (error) {
        log?.write('error', 'wipe', `${name} could not be started again: ${error}`);
      }
    }
  }

  /** The agents' sessions were changed past their collectors. */
  #dropAgentCaches(): void {
    const { agents, remoteSessions } = this.#options.collectors;
    for (const { collector } of agents) collector.dropCaches();
    remoteSessions.clear();
  }

  /** The store as this machine's collectors see it, then as those of each remote host do. */
  #scopes(): SignalStore[] {
    return [this.#options.store, ...this.#remoteScopes()];
  }

  #remoteScopes(): SignalStore[] {
    return this.#remoteHostIds().map((hostId) => createScopedStore(this.#options.store, hostId));
  }

  /** Every host that is configured or left something in the store. */
  #remoteHostIds(): string[] {
    return [...new Set([...this.#configuredHostIds(), ...remoteSourcesInKv(this.#options.store)])].sort();
  }

  #configuredHostIds(): string[] {
    return this.#options.config.remote.hosts.map(({ id }) => id);
  }
}

/** The remote hosts that have anything in the key-value area. */
export function remoteSourcesInKv(store: Pick<SignalStore, 'kvKeys'>): string[] {
  const ids = store.kvKeys('remote.').map((key) => /^remote\.([^.]+)\./.exec(key)?.[1]);
  return [...new Set(ids.filter(isRemoteSourceId))].sort();
}

function isDeletion(value: unknown): value is Deletion {
  if (!isPlainObject(value)) return false;
  if ('hostId' in value) return isRemoteSourceId(value['hostId']);
  return typeof value['fromMs'] === 'number' && typeof value['untilMs'] === 'number';
}

function staysNoted(): void {
  // The failure is in the log, and the next runtime tries again.
}
