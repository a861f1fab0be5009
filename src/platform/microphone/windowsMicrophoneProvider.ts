import { capturingKey } from '../../core/microphone/captureKey.js';
import type { CapturingApp, MicrophoneProvider, ProviderStatus } from '../../core/providers/ports.js';
import { errorText } from '../../shared/base/text.js';
import { t } from '../../shared/i18n/texts.js';
import { NOT_SAMPLED, type ProviderState, reportStatus } from '../providerState.js';
import { HelperMissingError } from '../residentHelper.js';
import { readTool } from '../tools.js';
import { parseAudioSessionsAnswer, sessionsToApps } from './audioSessions.js';
import {
  capturingCandidates,
  filterStaleCandidates,
  MICROPHONE_CONSENT_KEY,
  parseConsentStore,
} from './consentStore.js';
import { ProcessList } from './processList.js';

const REG_TIMEOUT_MS = 8000;
const TASKLIST_TIMEOUT_MS = 20_000;
const MAX_BYTES = 8 * 1024 * 1024;

export interface WindowsMicrophoneOptions {
  /** One answer line of the audio-session helper. */
  readonly queryAudioSessions: () => Promise<string>;
  readonly now?: () => number;
}

type SourceResult =
  | { readonly kind: 'ok'; readonly apps: readonly CapturingApp[] }
  /** This machine has no such source. */
  | { readonly kind: 'absent' }
  | { readonly kind: 'failed'; readonly message: string };

/**
 * Unites two sources that each miss something: some builds of Windows no longer write the consent store, and a program
 * that takes the device for itself alone has no audio session.
 */
export class WindowsMicrophoneProvider implements MicrophoneProvider {
  readonly #queryAudioSessions: () => Promise<string>;
  readonly #now: () => number;
  readonly #processes: ProcessList;
  #state: ProviderState = NOT_SAMPLED;

  constructor(options: WindowsMicrophoneOptions) {
    this.#queryAudioSessions = options.queryAudioSessions;
    this.#now = options.now ?? Date.now;
    this.#processes = new ProcessList(listProcesses, this.#now);
  }

  status(): ProviderStatus {
    return reportStatus(this.#state);
  }

  async listCapturing(): Promise<readonly CapturingApp[]> {
    const [sessions, registry] = await Promise.all([
      this.#readAudioSessions().catch(toFailure),
      this.#readConsentStore().catch(toFailure),
    ]);
    if (sessions.kind !== 'ok' && registry.kind !== 'ok') return this.#answerWithoutSource([sessions, registry]);

    const apps = mergeCapturingApps([...appsOf(sessions), ...appsOf(registry)]);
    const staleForMs = this.#processes.staleForMs;
    const summary = {
      count: apps.length,
      sessions: summarize(sessions),
      registry: summarize(registry),
      staleMinutes: staleForMs === null ? null : Math.max(1, Math.round(staleForMs / 60_000)),
    };
    this.#state = { status: 'ok', detail: () => describe(summary) };
    return apps;
  }

  #answerWithoutSource(results: readonly SourceResult[]): readonly CapturingApp[] {
    const failures = results.flatMap((result) => (result.kind === 'failed' ? result.message : []));
    if (failures.length === 0) {
      this.#state = { status: 'unsupported', detail: noSourceText };
      return [];
    }
    const detail = failures.join('; ');
    this.#state = { status: 'error', detail };
    throw new Error(detail);
  }

  async #readAudioSessions(): Promise<SourceResult> {
    try {
      return { kind: 'ok', apps: sessionsToApps(parseAudioSessionsAnswer(await this.#queryAudioSessions())) };
    } catch (error) {
      if (error instanceof HelperMissingError) return { kind: 'absent' };
      throw error;
    }
  }

  async #readConsentStore(): Promise<SourceResult> {
    let text: string;
    try {
      text = await queryConsentStore();
    } catch (error) {
      // Only its words tell a missing key from a failure.
      if (/cannot find|nicht gefunden|unable to find/i.test(errorText(error))) return { kind: 'absent' };
      throw error;
    }
    const entries = capturingCandidates(parseConsentStore(text), this.#now());
    // The process list is expensive, and most of the time no desktop program is recording.
    const needsProcesses = entries.some(({ path }) => path !== null);
    const running = needsProcesses ? await this.#processes.imageNames() : new Set<string>();
    return { kind: 'ok', apps: filterStaleCandidates(entries, running) };
  }
}

/** Keeps the first of several entries for one application. */
function mergeCapturingApps(apps: readonly CapturingApp[]): CapturingApp[] {
  const byKey = new Map<string, CapturingApp>();
  for (const app of apps) {
    const key = capturingKey(app);
    if (!byKey.has(key)) byKey.set(key, app);
  }
  return [...byKey.values()];
}

function queryConsentStore(): Promise<string> {
  const args = ['query', MICROPHONE_CONSENT_KEY, '/s'];
  return readTool('reg.exe', args, { timeoutMs: REG_TIMEOUT_MS, maxBytes: MAX_BYTES });
}

function listProcesses(): Promise<string> {
  return readTool('tasklist', ['/FO', 'CSV', '/NH'], { timeoutMs: TASKLIST_TIMEOUT_MS, maxBytes: MAX_BYTES });
}

function toFailure(error: unknown): SourceResult {
  return { kind: 'failed', message: errorText(error) };
}

function appsOf(result: SourceResult): readonly CapturingApp[] {
  return result.kind === 'ok' ? result.apps : [];
}

/** What a source contributed: a count, a failure, or null when it is absent. */
function summarize(result: SourceResult): string | null {
  if (result.kind === 'absent') return null;
  return result.kind === 'ok' ? String(result.apps.length) : result.message;
}

interface Summary {
  readonly count: number;
  readonly sessions: string | null;
  readonly registry: string | null;
  /** Age of the process list, when it could not be renewed. */
  readonly staleMinutes: number | null;
}

function describe({ count, sessions, registry, staleMinutes }: Summary): string {
  const note = (de: string, en: string) => (staleMinutes === null ? '' : t({ de, en }));
  const users = t({
    de: count === 1 ? '1 Anwendung nutzt das Mikrofon' : `${count} Anwendungen nutzen das Mikrofon`,
    en: count === 1 ? '1 application using the microphone' : `${count} applications using the microphone`,
  });
  const parts = t({
    de: `Audiositzungen: ${sessions ?? 'Helfer fehlt'}; Registry: ${registry ?? 'keine Liste'}`,
    en: `audio sessions: ${sessions ?? 'helper missing'}; registry: ${registry ?? 'no consent store'}`,
  });
  return `${users} (${parts}${note(`, Prozessliste von vor ${staleMinutes} min`, `, process list from ${staleMinutes} min ago`)})`;
}

function noSourceText(): string {
  return t({
    de: 'kein Audiositzungs-Helfer, und Windows führt keine Liste der Mikrofon-Zugriffe',
    en: 'no audio session helper, and the microphone consent store does not exist',
  });
}
