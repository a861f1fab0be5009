import type { HourUsage, PendingUsage, SessionState } from '../../shared/agents/session.js';
import { emptyModelTotals } from '../../shared/agents/session.js';
import { readModelTotals, readTotals } from './modelTotals.js';
import { asRecord, asString, asText, type JsonRecord } from './parseHelpers.js';

/** 2 added the usage by hour, 3 the custom title. */
export const SESSION_STATE_VERSION = 3;

/** The last moment a date can hold. */
const LATEST_DATE_MS = 8.64e15;

export function createSessionState(sessionId: string, projectSlug: string): SessionState {
  return {
    version: SESSION_STATE_VERSION,
    sessionId,
    project: '',
    projectSlug,
    messageTimes: [],
    promptTimes: [],
    usageByMessageId: Object.create(null),
    tokensByModel: emptyModelTotals(),
    subagentTokensByModel: emptyModelTotals(),
    usageByHour: Object.create(null),
  };
}

/** A state of its own, repaired from whatever the store held: an older shape must never stop a scan or a read. */
export function ensureSessionState(raw: unknown, sessionId: string, projectSlug: string): SessionState {
  const stored = asRecord(raw);
  const state = createSessionState(sessionId, projectSlug);
  if (stored === undefined) return state;
  state.version = storedStateVersion(stored);
  state.sessionId = asString(stored['sessionId']) ?? sessionId;
  state.project = asString(stored['project']) ?? '';
  state.projectSlug = asString(stored['projectSlug']) ?? projectSlug;
  state.messageTimes = readTimes(stored['messageTimes']);
  state.promptTimes = readTimes(stored['promptTimes']);
  state.tokensByModel = readModelTotals(stored['tokensByModel']);
  state.subagentTokensByModel = readModelTotals(stored['subagentTokensByModel']);
  for (const [id, usage] of Object.entries(asRecord(stored['usageByMessageId']) ?? {})) {
    state.usageByMessageId[id] = readPendingUsage(usage);
  }
  for (const [hour, usage] of Object.entries(asRecord(stored['usageByHour']) ?? {})) {
    state.usageByHour[hour] = readHourUsage(usage);
  }
  const storedMarks = asRecord(stored['lineMarks']);
  if (storedMarks !== undefined) state.lineMarks = readLineMarks(storedMarks);
  for (const field of ['unmarkedUntilMs', 'copiedUntilMs'] as const) {
    const time = stored[field];
    if (typeof time === 'number') state[field] = time;
  }
  for (const field of ['customTitle', 'summary', 'firstPrompt', 'client'] as const) {
    const text = asString(stored[field]);
    if (text) state[field] = text;
  }
  return state;
}

/** The state without anything that the user typed or the agent made of it. */
export function withoutTexts(state: Readonly<SessionState>): SessionState {
  const { customTitle: _customTitle, summary: _summary, firstPrompt: _firstPrompt, ...rest } = state;
  return rest;
}

/** A state without a number is the oldest there can be: it must not pass for the current version. */
export function storedStateVersion(raw: unknown): number {
  const version = asRecord(raw)?.['version'];
  return typeof version === 'number' ? version : 0;
}

function readTimes(stored: unknown): number[] {
  return Array.isArray(stored) ? stored.filter((time) => typeof time === 'number') : [];
}

function readLineMarks(stored: JsonRecord): Record<string, string> {
  const marks: Record<string, string> = Object.create(null);
  for (const [hour, text] of Object.entries(stored)) marks[hour] = asText(text);
  return marks;
}

function readPendingUsage(stored: unknown): PendingUsage {
  const usage = asRecord(stored);
  const atMs = usage?.['atMs'];
  return {
    ...readTotals(usage),
    model: asString(usage?.['model']) ?? 'unknown',
    // A number no date can hold would make the fold throw at every scan.
    atMs: typeof atMs === 'number' && Math.abs(atMs) <= LATEST_DATE_MS ? atMs : 0,
    sidechain: usage?.['sidechain'] === true,
  };
}

function readHourUsage(stored: unknown): HourUsage {
  const usage = asRecord(stored);
  return { main: readModelTotals(usage?.['main']), subagent: readModelTotals(usage?.['subagent']) };
}
