import { asArray, asRecord, asString, type JsonRecord, parseJsonRecord } from '../../../core/agents/parseHelpers.js';
import { LOCAL_SOURCE } from '../../../shared/model/signals.js';
import { SELFTEST_NOTE_TEXT } from './probes.js';

// Readers for the bodies of the API's answers. They spell its formats out, as a calendar does, and none of them throws.

const COLOUR = /^#[0-9a-f]{6}$/;

/** The state of a remote host in an info answer. */
export function readRemoteState(body: string, hostId: string): string | null {
  const host = listOf(body, 'sources').find(({ id, kind }) => id === hostId && kind === 'ssh');
  return asString(host?.['state']) ?? null;
}

/** Rows by type. */
export function countSignalDocument(body: string): Map<string, number> {
  const byType = Map.groupBy(listOf(body, 'signals'), ({ type }) => asString(type) ?? 'unknown');
  return new Map([...byType].map(([type, rows]) => [type, rows.length]));
}

/** The sessions of one agent or of all: how many there are, how many used tokens in the range, how many credits. */
export function countAgentSessions(body: string, agent?: string) {
  const totalsBySession = listOf(body, 'sessions')
    .filter((session) => agent === undefined || session['agent'] === agent)
    .map(({ rangeTokens }) => Object.values(asRecord(rangeTokens) ?? {}));
  const hasCredits = (totals: unknown) => typeof asRecord(totals)?.['nanoAiu'] === 'number';
  return {
    all: totalsBySession.length,
    withRangeUsage: totalsBySession.filter((totals) => totals.length > 0).length,
    withCredits: totalsBySession.filter((totals) => totals.some(hasCredits)).length,
  };
}

/** The models of an agent in a usage report that is grouped by agent. */
export function countUsageModels(body: string, agent: string): number {
  const group = listOf(body, 'groups').find(({ key }) => asRecord(key)?.['agent'] === agent);
  return Object.keys(asRecord(group?.['tokens']) ?? {}).length;
}

export function countContexts(body: string): number {
  return parseJsonRecord(body)?.['format'] === 'orvane.work-blocks' ? listOf(body, 'contexts').length : 0;
}

/** -1 unless every colour is well-formed. */
export function countDayColours(body: string): number {
  const isColour = (value: unknown) => COLOUR.test(asString(value) ?? '');
  return countIfAll(parseJsonRecord(body)?.['colours'], ({ light, dark }) => isColour(light) && isColour(dark));
}

/** -1 unless both lists of folders are there and every tracked one is well-formed. */
export function countTrackedFolders(body: string): number {
  const { trackedFolders, remoteFolders } = parseJsonRecord(body) ?? {};
  if (!Array.isArray(remoteFolders)) return -1;
  return countIfAll(trackedFolders, ({ path, level }) => typeof path === 'string' && Number.isInteger(level));
}

export function noteServed(body: string, noteId: string): boolean {
  const isProbe = ({ id, text, end, sourceId }: JsonRecord) =>
    id === noteId && text === SELFTEST_NOTE_TEXT && typeof end === 'string' && sourceId === LOCAL_SOURCE;
  return parseJsonRecord(body)?.['format'] === 'orvane.notes' && listOf(body, 'notes').some(isProbe);
}

function listOf(body: string, field: string): JsonRecord[] {
  return asArray(parseJsonRecord(body)?.[field]).map((entry) => asRecord(entry) ?? {});
}

function countIfAll(list: unknown, isSound: (entry: JsonRecord) => boolean): number {
  return Array.isArray(list) && list.every((entry) => isSound(asRecord(entry) ?? {})) ? list.length : -1;
}
