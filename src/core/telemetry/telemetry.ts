import { withDeadline } from '../../shared/base/deadline.js';
import { createSerialQueue } from '../../shared/base/serialQueue.js';
import { errorText } from '../../shared/base/text.js';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../shared/base/time.js';
import type { TrackerConfig } from '../../shared/config/schema.js';
import type { Clock } from '../../shared/model/clock.js';
import { type Schedule, scheduleInBackground } from '../runtime/schedule.js';
import {
  collectorOf,
  type EventAttributes,
  errorCodeOf,
  processGoneReasonOf,
  type TelemetryEvent,
  type TelemetryEventName,
  validateEvent,
} from './catalogue.js';
import { featureToggles } from './configAttributes.js';
import { NO_TELEMETRY_STATE, type TelemetryState, type TelemetryStateFile } from './stateFile.js';

export const DAILY_INTERVAL_MS = DAY_MS;
/** The start has enough to do. */
export const DAILY_FIRST_CHECK_DELAY_MS = MINUTE_MS;
export const DAILY_CHECK_INTERVAL_MS = HOUR_MS;
/** How long a withdrawn consent waits for the exporter to close. */
export const DISABLE_TIMEOUT_MS = 2_000;
/** Events held while the sink is made; a start produces far fewer. */
export const MAX_PENDING_EVENTS = 50;

/** Carries checked events away. */
export interface TelemetrySink {
  /** Only queues the event. */
  emit(name: TelemetryEventName, attributes: TelemetryEvent['attributes']): void;
  /** Closes within the time; `flush` still sends what is queued, `discard` nothing more. */
  shutdown(timeoutMs: number, mode: 'flush' | 'discard'): Promise<void>;
}

export interface TelemetryOptions {
  /** Whether this process may send at all, consent given. */
  readonly available: boolean;
  readonly createSink: (installId: string) => Promise<TelemetrySink>;
  readonly deleteQueue: () => void;
  readonly state: TelemetryStateFile;
  readonly newInstallId: () => string;
  readonly clock: Clock;
  /** The fields that every event carries, as they are now. */
  readonly common: () => unknown;
  readonly daily: (config: TrackerConfig) => EventAttributes<'app_daily'>;
  readonly schedule?: Schedule;
  readonly log?: (level: 'info' | 'warn', message: string) => void;
}

/** One span of consent. A sink that arrives for a span that is over sends nothing. */
interface Consent {
  sink: TelemetrySink | 'loading' | 'failed';
  readonly pending: TelemetryEvent[];
  lastDailyAt: number | null;
  cancelDaily?: () => void;
}

/** Decides what of the usage data is sent, and when. Before the user's yes it loads, writes and sends nothing. Never throws. */
export class Telemetry {
  /** Sinks are made and closed strictly one after the other. */
  readonly #transitions = createSerialQueue();
  #config: TrackerConfig | null = null;
  #consent: Consent | null = null;
  #stopped = false;
  /** Read from the state file at the first error. */
  #errorsSent: { readonly day: number | null; readonly pairs: readonly string[] } | null = null;

  constructor(private readonly options: TelemetryOptions) {}

  get enabled(): boolean {
    return this.#consent !== null;
  }

  start(config: TrackerConfig): void {
    this.#config = config;
    if (!this.options.available || this.#stopped) return;
    if (config.telemetry.enabled) this.#optIn();
    // The exporter may have written once more after an earlier no.
    else this.#deleteQueue();
  }

  /** To be told of every configuration that is applied. A no is never reported. */
  applyConfig(config: TrackerConfig): void {
    const before = this.#config;
    this.#config = config;
    if (!this.options.available || this.#stopped) return;
    if (!config.telemetry.enabled) {
      if (this.enabled) this.#optOut();
    } else if (!this.enabled) {
      this.#optIn();
      this.track('telemetry_enabled', {});
    } else if (before !== null) {
      for (const toggle of featureToggles(before, config)) this.track('feature_toggled', toggle);
    }
  }

  track<Name extends TelemetryEventName>(name: Name, attributes: EventAttributes<Name>): void {
    const consent = this.#consent;
    if (consent === null || consent.sink === 'failed') return;
    const event = validateEvent(name, attributes, this.#commonFields());
    if (!event.ok) this.#warn(`dropped ${/^[a-z_]{1,40}$/.test(name) ? name : '<invalid name>'}`, event.reason);
    else if (consent.sink !== 'loading') this.#emit(consent.sink, event);
    else if (consent.pending.length < MAX_PENDING_EVENTS) consent.pending.push(event);
  }

  /** At most once per collector, code and UTC day, restarts included. */
  trackError(collector: string, code: string): void {
    if (!this.enabled) return;
    const attributes = { collector: collectorOf(collector), code: errorCodeOf(code) };
    const pair = `${attributes.collector}|${attributes.code}`;
    const day = Math.floor(this.options.clock.now() / DAY_MS);
    const sent = this.#errorsSentOn(day);
    if (sent.includes(pair)) return;
    this.#errorsSent = { day, pairs: [...sent, pair] };
    this.#writeState({ errorDay: day, errorsSent: this.#errorsSent.pairs });
    this.track('collector_error', attributes);
  }

  trackProcessGone(kind: EventAttributes<'process_gone'>['kind'], reason: string): void {
    const listed = processGoneReasonOf(reason);
    if (listed !== undefined) this.track('process_gone', { kind, reason: listed });
  }

  /** Sends what is queued, for at most that long. Afterwards nothing is sent. */
  async shutdown(timeoutMs: number): Promise<void> {
    if (this.#stopped) return;
    this.#stopped = true;
    const sink = this.#endConsent();
    await atMost(timeoutMs, () => this.#transitions(async () => sink?.shutdown(timeoutMs, 'flush')));
  }

  #optIn(): void {
    const consent: Consent = { sink: 'loading', pending: [], lastDailyAt: null };
    this.#consent = consent;
    void this.#transitions(() => this.#openSink(consent));
  }

  async #openSink(consent: Consent): Promise<void> {
    if (consent !== this.#consent) return;
    const state = this.#readState();
    consent.lastDailyAt = state.lastDailyAt;
    let sink: TelemetrySink;
    try {
      sink = await this.options.createSink(state.installId ?? this.#newInstallId());
    } catch (error) {
      this.#warn('the exporter could not be loaded', error);
      consent.sink = 'failed';
      consent.pending.length = 0;
      return;
    }
    if (consent !== this.#consent) return discard(sink);
    consent.sink = sink;
    this.options.log?.('info', 'on');
    for (const event of consent.pending.splice(0)) this.#emit(sink, event);
    this.#scheduleDaily(consent, DAILY_FIRST_CHECK_DELAY_MS);
  }

  #optOut(): void {
    const sink = this.#endConsent();
    // At once, since the program may quit next; and again for what the exporter wrote while it closed.
    this.#deleteQueue();
    void this.#transitions(async () => {
      if (sink !== null) await discard(sink);
      this.#deleteQueue();
      this.options.log?.('info', 'off');
    });
  }

  /** Answers the sink that is left to close. */
  #endConsent(): TelemetrySink | null {
    const sink = this.#consent?.sink;
    this.#consent?.cancelDaily?.();
    this.#consent = null;
    return typeof sink === 'object' ? sink : null;
  }

  #scheduleDaily(consent: Consent, delayMs: number): void {
    const { schedule = scheduleInBackground } = this.options;
    consent.cancelDaily = schedule(() => {
      this.#sendDailyIfDue(consent);
      this.#scheduleDaily(consent, DAILY_CHECK_INTERVAL_MS);
    }, delayMs);
  }

  #sendDailyIfDue(consent: Consent): void {
    const nowMs = Math.round(this.options.clock.now());
    const last = consent.lastDailyAt;
    // A clock that was once set far ahead must not hold the event back for good.
    if (this.#config === null || (last !== null && nowMs >= last && nowMs - last < DAILY_INTERVAL_MS)) return;
    try {
      this.track('app_daily', this.options.daily(this.#config));
    } catch (error) {
      this.#warn('app_daily could not be assembled', error);
      return;
    }
    consent.lastDailyAt = nowMs;
    this.#writeState({ lastDailyAt: nowMs });
  }

  #errorsSentOn(day: number): readonly string[] {
    if (this.#errorsSent === null) {
      const { errorDay = null, errorsSent = [] } = this.#readState();
      this.#errorsSent = { day: errorDay, pairs: errorsSent };
    }
    return this.#errorsSent.day === day ? this.#errorsSent.pairs : [];
  }

  #newInstallId(): string {
    const installId = this.options.newInstallId();
    this.#writeState({ installId });
    return installId;
  }

  #commonFields(): unknown {
    try {
      return this.options.common();
    } catch {
      // Without them the event fails its check, which is logged.
      return undefined;
    }
  }

  #emit(sink: TelemetrySink, { name, attributes }: TelemetryEvent): void {
    this.#attempt(`could not hand ${name} to the exporter`, () => sink.emit(name, attributes));
  }

  #readState(): TelemetryState {
    try {
      return this.options.state.read();
    } catch {
      return NO_TELEMETRY_STATE;
    }
  }

  #writeState(patch: Partial<TelemetryState>): void {
    this.#attempt('telemetry.json could not be written', () =>
      this.options.state.write({ ...this.#readState(), ...patch }),
    );
  }

  #deleteQueue(): void {
    this.#attempt('the queue could not be deleted', this.options.deleteQueue);
  }

  #attempt(failure: string, action: () => void): void {
    try {
      action();
    } catch (error) {
      this.#warn(failure, error);
    }
  }

  #warn(what: string, why: unknown): void {
    this.options.log?.('warn', `${what}: ${errorText(why)}`);
  }
}

function discard(sink: TelemetrySink): Promise<void> {
  return atMost(DISABLE_TIMEOUT_MS, () => sink.shutdown(DISABLE_TIMEOUT_MS, 'discard'));
}

async function atMost(limitMs: number, close: () => Promise<void>): Promise<void> {
  try {
    await withDeadline(close(), limitMs);
  } catch {
    // Nothing waits for an exporter that hangs or fails.
  }
}
