import { createSerialQueue } from '../../../shared/base/serialQueue.js';
import type { RemoteHost } from '../../../shared/config/remoteHosts.js';
import type { Clock } from '../../../shared/model/clock.js';
import type { AgentScanResult } from '../../agents/agentCollector.js';
import type { AgentOptions } from '../../agents/agentOptions.js';
import { DEFAULT_MAX_DEPTH } from '../../git/discoverRepos.js';
import { DEFAULT_BACKFILL_DAYS } from '../../git/gitCollector.js';
import type { GitPollResult } from '../../git/pollResult.js';
import type { RepoIdentity } from '../../git/repoIdentity.js';
import type { SignalStore } from '../../store/contract.js';
import { connectionClosedError, type RemoteConnection, type RemoteShellStatus } from '../connection.js';
import type { RemoteFilesPollResult } from '../files/filePoller.js';
import { RemoteFs } from '../remoteFs.js';
import { RemoteSessionStates } from '../remoteSessions.js';
import { REMOTE_KV } from '../remoteState.js';
import { createScopedStore, type ScopedStore } from '../scopedStore.js';
import { AgentPart } from './agentPart.js';
import { CountingExecutor } from './countingExecutor.js';
import { FilesPart } from './filesPart.js';
import { GitPart } from './gitPart.js';
import type { HostAccess } from './hostAccess.js';
import { describeRemoteHost, type HostDescription } from './hostStatus.js';
import { LoginsPart, type LoginsPollResult } from './loginsPart.js';

export interface RemoteHostInit {
  readonly config: RemoteHost;
  /** Of this machine. */
  readonly store: SignalStore;
  /** The store together with what still waits for it. */
  readonly observations?: Pick<SignalStore, 'queryRange'>;
  readonly clock: Clock;
  readonly shell: RemoteConnection;
  /** Shared with whoever reads the host's sessions. */
  readonly sessions?: RemoteSessionStates;
  readonly claudeOptions?: Partial<AgentOptions>;
  readonly codexOptions?: Partial<AgentOptions>;
  readonly copilotOptions?: Partial<AgentOptions>;
  readonly gitMaxDepth?: number;
  readonly gitBackfillDays?: number;
  readonly retentionDays?: number;
  readonly fileBucketMinutes?: number;
  readonly fileBurstThreshold?: number;
}

/**
 * Records one remote machine over its one connection, with the collectors that record this machine. Its six parts tick
 * one at a time; the tick of a part that is switched off answers an empty object and sends nothing.
 */
export class RemoteHostUnit {
  readonly id: string;
  readonly config: RemoteHost;
  readonly shell: RemoteConnection;
  readonly fs: RemoteFs;
  readonly store: ScopedStore;
  readonly #clock: Clock;
  readonly #executor: CountingExecutor;
  readonly #git: GitPart;
  readonly #claude: AgentPart;
  readonly #codex: AgentPart;
  readonly #copilot: AgentPart;
  readonly #logins: LoginsPart;
  readonly #files: FilesPart;
  readonly #inTurn = createSerialQueue();
  readonly #listeners = new Set<(status: RemoteShellStatus) => void>();
  readonly #unsubscribe: () => void;
  #label: string;
  #downSinceMs: number | undefined;
  /** Moves with every stop: a tick that was waiting then must not connect again. */
  #generation = 0;
  #closed = false;

  /** Connects nowhere and writes nothing. */
  constructor(init: RemoteHostInit) {
    const { config, clock, shell, sessions = new RemoteSessionStates(init.store) } = init;
    const { gitMaxDepth = DEFAULT_MAX_DEPTH, gitBackfillDays = DEFAULT_BACKFILL_DAYS } = init;
    const { retentionDays = Number.POSITIVE_INFINITY, fileBucketMinutes = 1, fileBurstThreshold = 200 } = init;
    const executor = new CountingExecutor(shell);
    this.id = config.id;
    this.config = config;
    this.shell = shell;
    this.fs = new RemoteFs(executor, { home: () => shell.home });
    this.store = createScopedStore(init.store, config.id);
    this.#clock = clock;
    this.#executor = executor;
    this.#label = config.label;

    const host: HostAccess = { config, clock, executor, fs: this.fs, store: this.store, home: () => this.#home() };
    this.#git = new GitPart(host, { maxDepth: gitMaxDepth, backfillDays: gitBackfillDays, retentionDays });
    this.#claude = new AgentPart('claude', host, sessions, init.claudeOptions);
    this.#codex = new AgentPart('codex', host, sessions, init.codexOptions);
    this.#copilot = new AgentPart('copilot', host, sessions, init.copilotOptions);
    this.#logins = new LoginsPart(host, retentionDays);
    const buckets = { bucketMinutes: fileBucketMinutes, burstThreshold: fileBurstThreshold };
    this.#files = new FilesPart(host, buckets, init.observations ?? init.store);
    this.#unsubscribe = shell.onStatus((status) => this.#onStatus(status));
  }

  get label(): string {
    return this.#label;
  }

  get gitEnabled(): boolean {
    return this.config.git.enabled && this.config.git.roots.length > 0;
  }

  get claudeEnabled(): boolean {
    return this.config.claude.enabled;
  }

  get codexEnabled(): boolean {
    return this.config.codex.enabled;
  }

  get copilotEnabled(): boolean {
    return this.config.copilot.enabled;
  }

  get sessionsEnabled(): boolean {
    return this.config.sessions.enabled;
  }

  get filesEnabled(): boolean {
    return this.config.files.enabled && this.config.files.includeFolders.length > 0;
  }

  get repoIdentities(): readonly RepoIdentity[] {
    return this.#git.repoIdentities;
  }

  /** Null before the first complete search. */
  get repoCount(): number | null {
    return this.#git.repoCount;
  }

  setLabel(label: string): void {
    this.#label = label;
  }

  connection(): RemoteShellStatus {
    return this.shell.status();
  }

  describe({ paused }: { readonly paused: boolean }): HostDescription {
    const { enabled } = this.config;
    return describeRemoteHost(this.shell.status(), { enabled, paused, downSinceMs: this.#downSinceMs });
  }

  onStatus(listener: (status: RemoteShellStatus) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** The next tick connects at once, whatever failed before. */
  start(): void {
    this.#closed = false;
    this.shell.resetBackoff();
  }

  /** Ends the connection, the running tick and those that wait. A later tick connects again. */
  stop(): void {
    this.#generation += 1;
    this.#executor.abortTick();
    this.shell.close();
    this.fs.invalidate();
  }

  /** For good: every later tick fails. */
  close(): void {
    this.#closed = true;
    this.#unsubscribe();
    this.#listeners.clear();
    this.stop();
  }

  pollGit(): Promise<{ readonly git?: GitPollResult }> {
    return this.#tick(this.gitEnabled, async () => ({ git: await this.#git.tick() }));
  }

  scanClaude(): Promise<{ readonly claude?: AgentScanResult }> {
    return this.#tick(this.claudeEnabled, async () => ({ claude: await this.#claude.tick() }));
  }

  scanCodex(): Promise<{ readonly codex?: AgentScanResult }> {
    return this.#tick(this.codexEnabled, async () => ({ codex: await this.#codex.tick() }));
  }

  scanCopilot(): Promise<{ readonly copilot?: AgentScanResult }> {
    return this.#tick(this.copilotEnabled, async () => ({ copilot: await this.#copilot.tick() }));
  }

  pollSessions(): Promise<{ readonly sessions?: LoginsPollResult }> {
    return this.#tick(this.sessionsEnabled, async () => ({ sessions: await this.#logins.tick() }));
  }

  pollFiles(): Promise<{ readonly files?: RemoteFilesPollResult }> {
    return this.#tick(this.filesEnabled, async () => ({ files: await this.#files.tick() }));
  }

  #tick<Outcome extends object>(isOn: boolean, part: () => Promise<Outcome>): Promise<Partial<Outcome>> {
    const generation = this.#generation;
    return this.#inTurn(async () => {
      if (!isOn) return {};
      if (this.#closed || generation !== this.#generation) throw connectionClosedError();
      this.#executor.beginTick();
      try {
        return await part();
      } catch (error) {
        // Whatever the part made of a lost connection, it is not its failure.
        this.#executor.throwIfFailed();
        throw error;
      } finally {
        this.fs.invalidate();
      }
    });
  }

  async #home(): Promise<string> {
    if (!this.shell.home) await this.#executor.exec('true');
    const { home } = this.shell;
    if (!home) throw new Error('the home folder of the remote machine is unknown');
    if (this.store.kvGet(REMOTE_KV.home) !== home) this.store.kvSet(REMOTE_KV.home, home);
    return home;
  }

  #onStatus(status: RemoteShellStatus): void {
    if (status.state === 'connected') this.#downSinceMs = undefined;
    else if (status.state !== 'connecting') this.#downSinceMs ??= this.#clock.now();
    for (const listener of [...this.#listeners]) {
      try {
        listener(status);
      } catch {
        // A broken listener must not break the connection.
      }
    }
  }
}
