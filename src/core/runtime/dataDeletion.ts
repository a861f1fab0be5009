import { readdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import type { TrackerConfig } from '../../shared/config/schema.js';
import type { Clock } from '../../shared/model/clock.js';
import { isRemoteSourceId } from '../../shared/model/signals.js';
import { seedAllAtEnd } from '../agents/agentCollector.js';
import { rememberDeletedRange } from '../agents/deletedRanges.js';
import { deleteSessionRange } from '../agents/storedSessions.js';
import type { ErrorIntervalTracker } from '../errors/errorIntervals.js';
import { rememberDeletedGitRange } from '../git/deletedRanges.js';
import type { TrackerLog } from '../log/processLog.js';
import { markRemoteWiped } from '../remote/remoteState.js';
import { createScopedStore } from '../remote/scopedStore.js';
import { deleteBackupsFrom } from '../store/backups.js';
import type { NoteStore, SignalStore } from '../store/contract.js';
import type { ObservationStore } from '../store/observationStore.js';
import type { CollectionGate } from './collectionGate.js';
import { AGENTS, agentOptions, type Collectors, SEED_AT_NOW_KV_KEY } from './collectors.js';
import type { DeviceTicks } from './deviceTicks.js';
import type { PausableCollectors } from './pausableCollectors.js';
import type { PauseController } from './pauseState.js';
import { runAll } from './runAll.js';
import type { TickGuard } from './tickGuard.js';

const FIRST_MS = Number.MIN_SAFE_INTEGER;
const LAST_MS = Number.MAX_SAFE_INTEGER;

/** A damaged database that a recovery set aside. */
const QUARANTINE_FOLDER = /^corrupt-\d{4}-/;

export interface DeleteRangeResult {
  readonly deletedRows: number;
  readonly deletedNotes: number;
  readonly deletedBackups: number;
}

export interface WipeResult extends DeleteRangeResult {
  /** Stored sessions and read positions of the coding agents. */
  readonly clearedStateKeys: number;
  /** False when a source could not be marked as read, so that its history may come back. */
  readonly seededAtNow: boolean;
}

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
  /** Makes the database file and its backups forget the deleted rows too. */
  readonly renewCopies: () => Promise<void>;
  readonly notify: () => void;
}

/**
 * Deletes what the user wants gone, and everything that would bring it back: open intervals in memory, what the agents
 * and git would import again, and the copies in other files.
 */
export class DataDeletion {
  readonly #options: DataDeletionOptions;

  constructor(options: DataDeletionOptions) {
    this.#options = options;
  }

  /** Deletes every row that reaches into the range, of every machine, and with `withNotes` the notes in it. */
  deleteRange(fromMs: number, toMs: number, withNotes: boolean): Promise<DeleteRangeResult> {
    const { gate, notify, renewCopies } = this.#options;
    return gate.exclusive(async () => {
      const result = this.#deleteRange(fromMs, toMs, withNotes);
      await renewCopies();
      notify();
      return result;
    });
  }

  wipeAll(withNotes: boolean): Promise<WipeResult> {
    const { gate, notify } = this.#options;
    return gate.exclusive(async () => {
      this.#haltRecording();
      try {
        return await this.#wipe(withNotes);
      } finally {
        this.#resumeRecording();
        notify();
      }
    });
  }

  #deleteRange(fromMs: number, toMs: number, withNotes: boolean): DeleteRangeResult {
    const { backupsPath, clock, collectors, config, errors, observations, pause, store } = this.#options;
    // What still waits to be written would come after the deletion.
    observations.flush();
    const nowMs = clock.now();
    // What is recorded after the deletion stays.
    const untilMs = Math.min(toMs, nowMs);
    // One transaction: after a power cut between the rows and the marks, the next scan would bring the rows back.
    const deleted = store.transaction(() => {
      const deletedRows = store.deleteRange(fromMs, toMs);
      for (const scope of this.#scopes()) {
        for (const { id, source } of AGENTS) {
          deleteSessionRange(scope, agentOptions(config, id), fromMs, untilMs, source);
        }
        rememberDeletedGitRange(scope, { fromMs, untilMs, deletedMs: nowMs });
      }
      return { deletedRows, deletedNotes: withNotes ? store.deleteNotesBetween(fromMs, toMs) : 0 };
    });

    const { computerActive, userActive, sessionLocked, foreground, microphone, wifi, files, remoteHosts } = collectors;
    const recording = [computerActive, userActive, sessionLocked, foreground, microphone?.tracker, wifi?.tracker];
    let deletedBackups = 0;
    runAll([
      () => files.discardRange(fromMs, toMs, nowMs),
      ...remoteHosts.map((host) => () => host.discardFilesRange(fromMs, toMs, nowMs)),
      ...[...recording, pause, errors].map((each) => () => each?.restartAfterDeletion(fromMs, toMs)),
      () => this.#dropAgentCaches(),
      () => {
        deletedBackups = deleteBackupsFrom(backupsPath, fromMs).length;
      },
    ]);
    return { ...deleted, deletedBackups };
  }

  async #wipe(withNotes: boolean): Promise<WipeResult> {
    const { backupsPath, collectors, errors, observations, pause, renewCopies, store, userDataPath } = this.#options;
    observations.flush();
    const deleted = store.transaction(() => this.#wipeStore(withNotes));

    const { agents, computerActive, foreground, git, remoteHosts } = collectors;
    if (git !== null) git.skipBackfill = true;
    runAll([
      ...[computerActive, foreground, pause, errors].map((each) => () => each.restartAfterDeletion(FIRST_MS, LAST_MS)),
      ...remoteHosts.map((host) => () => host.discardPendingFiles()),
      () => this.#dropAgentCaches(),
    ]);
    const agentsSeeded = await seedAllAtEnd(agents.map(({ collector }) => collector));
    const gitSeeded = await Promise.resolve(git?.seedAtEnd()).then(
      () => true,
      () => false,
    );

    // Last: a copy that another program holds fails the deletion.
    let deletedBackups = 0;
    runAll([
      () => {
        deletedBackups = deleteBackupsFrom(backupsPath, null).length;
      },
      () => deleteQuarantines(userDataPath),
    ]);
    await renewCopies();
    return { ...deleted, deletedBackups, seededAtNow: agentsSeeded && gitSeeded };
  }

  /** Deletes every row, with the marks that keep anything from before now from being imported again. */
  #wipeStore(withNotes: boolean): Omit<WipeResult, 'deletedBackups' | 'seededAtNow'> {
    const { clock, store } = this.#options;
    const deletedRows = store.deleteAll();
    const deletedNotes = withNotes ? store.deleteNotesBetween(0, LAST_MS) : 0;
    const nowMs = clock.now();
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
    store.kvSet(SEED_AT_NOW_KV_KEY, true);
    for (const hostId of this.#remoteHostIds()) markRemoteWiped(store, hostId);
    return { deletedRows, deletedNotes, clearedStateKeys };
  }

  /** Everything but the machine's own track, which goes on. */
  #haltRecording(): void {
    const { collectors, errors, pausable } = this.#options;
    const { files, foreground, sessionLocked, userActive } = collectors;
    try {
      runAll([
        () => foreground.stop(),
        () => pausable.haltSamplers(),
        () => userActive.stop(),
        () => sessionLocked.stop(),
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
    for (const { collector } of this.#options.collectors.agents) collector.dropCaches();
  }

  /** The store as this machine's collectors see it, then as those of each remote host do. */
  #scopes(): SignalStore[] {
    const { store } = this.#options;
    return [store, ...this.#remoteHostIds().map((hostId) => createScopedStore(store, hostId))];
  }

  /** Every host that is configured or left something in the store. */
  #remoteHostIds(): string[] {
    const { config, store } = this.#options;
    return [...new Set([...config.remote.hosts.map(({ id }) => id), ...remoteSourcesInKv(store)])].sort();
  }
}

/** The remote hosts that have anything in the key-value area. */
export function remoteSourcesInKv(store: Pick<SignalStore, 'kvKeys'>): string[] {
  const ids = store.kvKeys('remote.').map((key) => /^remote\.([^.]+)\./.exec(key)?.[1]);
  return [...new Set(ids.filter(isRemoteSourceId))].sort();
}

/** Deletes the damaged databases that recoveries set aside: they are complete, readable copies. */
function deleteQuarantines(userDataPath: string): void {
  for (const entry of readdirSync(userDataPath, { withFileTypes: true })) {
    if (entry.isDirectory() && QUARANTINE_FOLDER.test(entry.name)) {
      rmSync(path.join(userDataPath, entry.name), { recursive: true });
    }
  }
}
