import { errorText } from '../../shared/base/text.js';
import { HOUR_MS, MINUTE_MS } from '../../shared/base/time.js';
import type { UpdateStatus } from '../../shared/bridge/data.js';
import { type BilingualText, t } from '../../shared/i18n/texts.js';
import type { Clock } from '../../shared/model/clock.js';
import { type Schedule, scheduleInBackground } from '../runtime/schedule.js';

/** The start is busy enough, and a tracker that crashes at once is not also updating. */
export const FIRST_CHECK_DELAY_MS = MINUTE_MS;
export const CHECK_INTERVAL_MS = 4 * HOUR_MS;

export interface UpdateCandidate<Handle = unknown> {
  readonly version: string;
  /** The engine's own. */
  readonly handle: Handle;
}

/** What finds, loads and installs a version. Every operation may throw. */
export interface UpdateEngine<Handle = unknown> {
  currentVersion(): string;
  /** The version that was loaded before the last quit and waits for a restart. */
  pending(): UpdateCandidate<Handle> | null;
  /** Null when there is no newer version. */
  check(): Promise<UpdateCandidate<Handle> | null>;
  download(candidate: UpdateCandidate<Handle>, onProgress: (percent: number) => void): Promise<void>;
  /** Once this process has ended, the candidate is installed without a window and started. */
  applyOnExit(candidate: UpdateCandidate<Handle>): void;
}

export interface UpdaterOptions {
  readonly engine: UpdateEngine | null;
  /** Why there is no engine. A function is asked at every read, so that it follows the language. */
  readonly unavailableReason: string | (() => string);
  readonly appVersion: string;
  readonly clock: Clock;
  readonly schedule?: Schedule;
  readonly log?: (level: 'info' | 'warn', message: string) => void;
  readonly onChange?: (status: UpdateStatus) => void;
}

/** The status, with a message that is not yet put into a language. */
type State = Omit<UpdateStatus, 'message'> & { readonly message: (() => string) | null };

/** Looks for a new version until one is loaded, and hands it over for installation. Never throws. */
export class Updater {
  #state: State;
  #candidate: UpdateCandidate | null = null;
  #look: Promise<UpdateStatus> | null = null;
  #cancelTimer: (() => void) | null = null;
  #stopped = false;

  constructor(private readonly options: UpdaterOptions) {
    const { engine, appVersion, unavailableReason: reason } = options;
    this.#state = {
      phase: 'idle',
      currentVersion: appVersion,
      availableVersion: null,
      progress: null,
      lastCheckMs: null,
      message: null,
    };
    if (engine !== null) this.#readInstallation(engine);
    else this.#set({ phase: 'unavailable', message: typeof reason === 'string' ? () => reason : reason });
  }

  /** A loaded version waits for the restart. */
  get ready(): boolean {
    return this.#state.phase === 'ready' && this.#candidate !== null;
  }

  status(): UpdateStatus {
    return { ...this.#state, message: this.#state.message?.() ?? null };
  }

  start(): void {
    if (this.options.engine !== null) this.#scheduleLook(FIRST_CHECK_DELAY_MS);
  }

  /** Ends the schedule for good. A look that runs goes on. */
  stop(): void {
    this.#stopped = true;
    this.#cancelTimer?.();
  }

  /** Starts a look or joins the one that runs; answers when it has ended, its download included. */
  check(): Promise<UpdateStatus> {
    const { engine } = this.options;
    if (engine === null || this.ready) return Promise.resolve(this.status());
    this.#look ??= this.#findAndLoad(engine).then(() => {
      this.#look = null;
      return this.status();
    });
    return this.#look;
  }

  /** True when the loaded version was handed over and the quit requested. */
  applyAndRestart(requestQuit: () => void): boolean {
    const { engine, log } = this.options;
    if (engine === null || this.#candidate === null || !this.ready) return false;
    try {
      engine.applyOnExit(this.#candidate);
    } catch (error) {
      log?.('warn', `applying ${this.#candidate.version} failed: ${errorText(error)}`);
      this.#change(failure(NOT_STARTED, error));
      return false;
    }
    log?.('info', `applying ${this.#candidate.version} and restarting`);
    this.stop();
    requestQuit();
    return true;
  }

  #readInstallation(engine: UpdateEngine): void {
    try {
      this.#set({ currentVersion: engine.currentVersion() });
      this.#candidate = engine.pending();
      if (this.#candidate !== null) this.#set({ phase: 'ready', availableVersion: this.#candidate.version });
    } catch (error) {
      this.options.log?.('warn', `could not read the installed version: ${errorText(error)}`);
    }
  }

  #scheduleLook(delayMs: number): void {
    if (this.#stopped) return;
    const { schedule = scheduleInBackground } = this.options;
    this.#cancelTimer?.();
    this.#cancelTimer = schedule(async () => {
      await this.check();
      if (!this.ready) this.#scheduleLook(CHECK_INTERVAL_MS);
    }, delayMs);
  }

  async #findAndLoad(engine: UpdateEngine): Promise<void> {
    const { clock, log } = this.options;
    this.#change({ phase: 'checking', progress: null, message: null });
    let found: UpdateCandidate | null;
    try {
      found = await engine.check();
    } catch (error) {
      log?.('warn', `looking for an update failed: ${errorText(error)}`);
      this.#change({ ...failure(LOOK_FAILED, error), lastCheckMs: clock.now() });
      return;
    }
    if (found === null) this.#change({ phase: 'up-to-date', availableVersion: null, lastCheckMs: clock.now() });
    else await this.#load(engine, found);
  }

  async #load(engine: UpdateEngine, candidate: UpdateCandidate): Promise<void> {
    const { clock, log } = this.options;
    const { version } = candidate;
    log?.('info', `found ${version}, loading it`);
    this.#change({ phase: 'downloading', availableVersion: version, progress: 0, lastCheckMs: clock.now() });
    // The engine reports from a thread of its own, so a report can arrive after the end.
    let isLoading = true;
    try {
      await engine.download(candidate, (percent) => isLoading && this.#progress(percent));
    } catch (error) {
      log?.('warn', `loading ${version} failed: ${errorText(error)}`);
      this.#change(failure(NOT_LOADED, error));
      return;
    } finally {
      isLoading = false;
    }
    this.#candidate = candidate;
    log?.('info', `${version} is ready`);
    this.#change({ phase: 'ready', progress: null });
  }

  #progress(percent: number): void {
    const progress = Math.min(100, Math.max(0, Math.round(percent)));
    if (!Number.isNaN(progress) && progress !== this.#state.progress) this.#change({ progress });
  }

  #set(fields: Partial<State>): void {
    this.#state = { ...this.#state, ...fields };
  }

  #change(fields: Partial<State>): void {
    this.#set(fields);
    this.options.onChange?.(this.status());
  }
}

function failure(what: BilingualText, error: unknown): Partial<State> {
  return { phase: 'error', progress: null, message: () => `${t(what)}: ${errorText(error)}` };
}

const LOOK_FAILED = { de: 'Die Suche nach Updates ist fehlgeschlagen', en: 'Looking for updates failed' };
const NOT_LOADED = { de: 'Das Update konnte nicht geladen werden', en: 'The update could not be downloaded' };
const NOT_STARTED = { de: 'Das Update konnte nicht gestartet werden', en: 'The update could not be started' };
