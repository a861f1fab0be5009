import { startOfLocalDay, startOfNextLocalDay } from '../../../shared/attribution/localDays.js';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../shared/base/time.js';
import { failureText } from '../checkMode.js';
import { type HttpAnswer, send } from '../loopback.js';
import {
  countAgentSessions,
  countContexts,
  countDayColours,
  countSignalDocument,
  countTrackedFolders,
  countUsageModels,
  noteServed,
  readRemoteState,
} from './answers.js';
import { SELFTEST_CODEX_DAY, SELFTEST_COPILOT_DAY } from './inputFiles.js';
import { SELFTEST_WIFI_ID_PREFIX, SELFTEST_WIFI_SSID } from './probes.js';
import { SELFTEST_ORIGIN, SELFTEST_REMOTE_ID } from './profile.js';

const FOREIGN_ORIGIN = 'https://foreign.example.com';
const AUDIO_ONLY = 'types=audio.capture';
const WIFI_ONLY = 'types=wifi.connected,wifi.scan';
const BY_AGENT = 'groupBy=agent';

export interface Questioning {
  /** Null when the API does not listen. */
  readonly port: number | null;
  readonly token: string;
  /** Null when no note could be written. */
  readonly noteId: string | null;
}

export type ApiFindings = ReturnType<typeof nothingFound>;

/** Asks the API what a calendar would. A request that fails adds a line to `errors` and leaves its findings as they began. */
export async function questionApi({ port, token, noteId }: Questioning, errors: string[]): Promise<ApiFindings> {
  const found = nothingFound();
  if (port === null) {
    errors.push('the API is not listening, no HTTP check was possible');
    return found;
  }
  const get: Get = (target, origin = SELFTEST_ORIGIN) => send(port, `/api/v1/${target}`, origin, token);
  const asking = { get, found, noteId, errors, ...rangesAt(Date.now()) };
  for (const [name, ask] of Object.entries(REQUESTS)) {
    try {
      await ask(asking);
    } catch (error) {
      errors.push(`GET /api/v1/${name}: ${failureText(error)}`);
    }
  }
  return found;
}

/** Every value is one that fails the check which reads it. */
function nothingFound() {
  return {
    http: {
      info: 0,
      signals: 0,
      agentSessions: 0,
      foreignOrigin: 0,
      agentSessionCount: 0,
      agentSessionsWithRangeUsage: 0,
      codexSessionCount: 0,
      codexSessionsWithRangeUsage: 0,
      agentUsage: 0,
      codexUsageModels: 0,
      copilotSessionCount: 0,
      copilotSessionsWithCredits: 0,
      copilotUsageModels: 0,
      workBlocks: 0,
      dayColours: 0,
      dayColourEntries: 0,
      trackedFolders: 0,
      trackedFolderEntries: 0,
    },
    remoteState: null as string | null,
    counts: new Map<string, number>(),
    contexts: 0,
    audioCaptureRows: 0,
    wifi: { explicitStatus: 0, explicitServed: 0, probeServed: false, inWorkBlocks: true },
    notes: { status: 0, served: false },
  };
}

type Get = (target: string, origin?: string) => Promise<HttpAnswer>;

interface Asking extends ReturnType<typeof rangesAt> {
  readonly get: Get;
  readonly found: ApiFindings;
  readonly noteId: string | null;
  readonly errors: string[];
}

/** In the order in which they are sent, by the name under which a failure is told. */
const REQUESTS: Readonly<Record<string, (asking: Asking) => Promise<void>>> = {
  info: async ({ get, found }) => {
    const { status, body } = await get('info');
    found.http.info = status;
    found.remoteState = readRemoteState(body, SELFTEST_REMOTE_ID);
  },
  signals: async ({ get, found, lastHour }) => {
    const { status, body } = await get(`signals?${lastHour}`);
    found.http.signals = status;
    found.counts = countSignalDocument(body);
  },
  'agent-sessions': async ({ get, found: { http }, lastMonth }) => {
    const { status, body } = await get(`agent-sessions?${lastMonth}`);
    const sessions = countAgentSessions(body);
    http.agentSessions = status;
    http.agentSessionCount = sessions.all;
    http.agentSessionsWithRangeUsage = sessions.withRangeUsage;
  },
  'agent-sessions (codex)': async ({ get, found: { http }, codexDay }) => {
    const sessions = countAgentSessions((await get(`agent-sessions?${codexDay}`)).body, 'codex');
    http.codexSessionCount = sessions.all;
    http.codexSessionsWithRangeUsage = sessions.withRangeUsage;
  },
  'agent-usage': async ({ get, found: { http }, codexDay }) => {
    const { status, body } = await get(`agent-usage?${codexDay}&${BY_AGENT}`);
    http.agentUsage = status;
    http.codexUsageModels = countUsageModels(body, 'codex');
  },
  'agent-sessions (copilot)': async ({ get, found: { http }, copilotDay }) => {
    const sessions = countAgentSessions((await get(`agent-sessions?${copilotDay}`)).body, 'copilot');
    http.copilotSessionCount = sessions.all;
    http.copilotSessionsWithCredits = sessions.withCredits;
    const { status, body } = await get(`agent-usage?${copilotDay}&${BY_AGENT}`);
    http.copilotUsageModels = status === 200 ? countUsageModels(body, 'copilot') : 0;
  },
  'work-blocks': async ({ get, found, lastMonth }) => {
    const { status, body } = await get(`work-blocks?${lastMonth}`);
    found.http.workBlocks = status;
    found.contexts = countContexts(body);
    found.wifi.inWorkBlocks = body.includes(SELFTEST_WIFI_SSID);
  },
  'work-blocks?include=colours': async ({ get, found: { http }, errors, today }) => {
    const { status, body } = await get(`work-blocks?${today}&include=colours`);
    http.dayColours = status;
    http.dayColourEntries = countDayColours(body);
    if (status !== 200) errors.push(`GET /api/v1/work-blocks?include=colours answered ${status}`);
  },
  'work-blocks?include=folders': async ({ get, found: { http }, errors, lastHour }) => {
    const { status, body } = await get(`work-blocks?${lastHour}&include=folders`);
    http.trackedFolders = status;
    http.trackedFolderEntries = countTrackedFolders(body);
    if (status !== 200) errors.push(`GET /api/v1/work-blocks?include=folders answered ${status}`);
  },
  'signals from a foreign origin': async ({ get, found, lastHour }) => {
    found.http.foreignOrigin = (await get(`signals?${lastHour}`, FOREIGN_ORIGIN)).status;
  },
  [`signals?${AUDIO_ONLY}`]: async ({ get, found, errors, lastHour }) => {
    const { status, body } = await get(`signals?${lastHour}&${AUDIO_ONLY}`);
    found.audioCaptureRows = countSignalDocument(body).get('audio.capture') ?? 0;
    if (status !== 200) errors.push(`GET /api/v1/signals?${AUDIO_ONLY} answered ${status}`);
  },
  [`signals?${WIFI_ONLY}`]: async ({ get, found: { wifi }, lastHour }) => {
    const { status, body } = await get(`signals?${lastHour}&${WIFI_ONLY}`);
    wifi.explicitStatus = status;
    wifi.explicitServed = wifiRowsOf(countSignalDocument(body));
    wifi.probeServed = body.includes(SELFTEST_WIFI_ID_PREFIX);
  },
  notes: async ({ get, found, noteId, lastHour }) => {
    if (noteId === null) return;
    const { status, body } = await get(`notes?${lastHour}`);
    found.notes = { status, served: status === 200 && noteServed(body, noteId) };
  },
};

export function wifiRowsOf(counts: ReadonlyMap<string, number>): number {
  return (counts.get('wifi.connected') ?? 0) + (counts.get('wifi.scan') ?? 0);
}

/** Each as a piece of a query. */
function rangesAt(nowMs: number) {
  const query = ({ fromMs, toMs }: { fromMs: number; toMs: number }) =>
    String(new URLSearchParams({ from: new Date(fromMs).toISOString(), to: new Date(toMs).toISOString() }));
  const toMs = nowMs + MINUTE_MS;
  return {
    lastHour: query({ fromMs: nowMs - HOUR_MS, toMs }),
    lastMonth: query({ fromMs: nowMs - 30 * DAY_MS, toMs }),
    today: query({ fromMs: startOfLocalDay(nowMs), toMs: startOfNextLocalDay(nowMs) }),
    codexDay: query(SELFTEST_CODEX_DAY),
    copilotDay: query(SELFTEST_COPILOT_DAY),
  };
}
