import { formatFields } from '../../core/log/logFields.js';
import type { TrackerLog } from '../../core/log/processLog.js';
import type { Telemetry } from '../../core/telemetry/telemetry.js';
import {
  hasSourceOverride,
  readUpdateChannel,
  type UpdateChannel,
  updateSource,
  writeUpdateChannel,
} from '../../core/update/channel.js';
import { Updater } from '../../core/update/updater.js';
import { errorText } from '../../shared/base/text.js';
import type { UiUpdateStatus, UpdatePhase, UpdateStatus } from '../../shared/bridge/data.js';
import { systemClock } from '../../shared/model/clock.js';
import type { Off } from '../../shell/contract.js';
import type { EngineResult } from './velopack.js';

/** A look or a download belongs to the old feed, and a loaded update is installed whichever channel is chosen. */
const CHANNEL_IS_FIXED: readonly UpdatePhase[] = ['checking', 'downloading', 'ready'];

export interface UpdateServiceOptions {
  readonly userDataPath: string;
  readonly appVersion: string;
  readonly isDemo: boolean;
  /** Makes the engine over the feed that `source` names at each moment. */
  readonly createEngine: (source: () => string) => EngineResult;
  readonly log: Pick<TrackerLog, 'write'>;
  readonly telemetry: Pick<Telemetry, 'track'>;
  /** Quits the program the normal way. */
  readonly quit: () => void;
}

/** The updater as tray and window see it: with the user's choice of channel. */
export class UpdateService {
  readonly #updater: Updater;
  readonly #listeners = new Set<(status: UiUpdateStatus) => void>();
  #channel: UpdateChannel;
  #phase: UpdatePhase;

  constructor(private readonly options: UpdateServiceOptions) {
    this.#channel = readUpdateChannel(options.userDataPath);
    const { engine, reason } = options.createEngine(() => updateSource(this.#channel));
    this.#updater = new Updater({
      engine,
      unavailableReason: reason,
      appVersion: options.appVersion,
      clock: systemClock,
      log: (level, message) => options.log.write(level, 'update', message),
      onChange: (status) => this.#changed(status),
    });
    this.#phase = this.#updater.status().phase;
  }

  start(): void {
    this.#updater.start();
  }

  stop(): void {
    this.#updater.stop();
    this.#listeners.clear();
  }

  status(): UiUpdateStatus {
    const channel = this.#channel;
    return {
      ...this.#updater.status(),
      preview: channel === 'preview',
      feed: updateSource(channel),
      feedOverridden: hasSourceOverride(),
    };
  }

  onChange(listener: (status: UiUpdateStatus) => void): Off {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  async check(): Promise<UiUpdateStatus> {
    await this.#updater.check();
    return this.status();
  }

  /** True when a loaded update is being applied, which ends the program. */
  apply(): boolean {
    return this.#updater.applyAndRestart(() => {
      this.options.telemetry.track('update', { phase: 'applied' });
      this.options.quit();
    });
  }

  /** Looks on the new feed at once. Where the channel cannot change now, answers the state as it is. */
  async setPreview(preview: boolean): Promise<UiUpdateStatus> {
    const { userDataPath, isDemo, log } = this.options;
    const channel = preview ? 'preview' : 'release';
    if (isDemo || channel === this.#channel || CHANNEL_IS_FIXED.includes(this.#phase)) return this.status();
    try {
      writeUpdateChannel(userDataPath, channel);
    } catch (error) {
      log.write('warn', 'update', formatFields({ channel, error: errorText(error) }));
      return this.status();
    }
    this.#channel = channel;
    log.write('info', 'update', formatFields({ channel, feed: updateSource(channel) }));
    return this.check();
  }

  #changed({ phase }: UpdateStatus): void {
    const isNew = phase !== this.#phase;
    this.#phase = phase;
    for (const listener of this.#listeners) listener(this.status());
    if (isNew && (phase === 'ready' || phase === 'error')) this.options.telemetry.track('update', { phase });
  }
}
