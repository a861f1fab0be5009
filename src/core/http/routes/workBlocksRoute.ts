import { startOfLocalDay, startOfNextLocalDay } from '../../../shared/attribution/localDays.js';
import { computeServedDayColours } from '../../../shared/colours/dayColours.js';
import { sourceIdsOf } from '../../../shared/day/daySources.js';
import { systemClock } from '../../../shared/model/clock.js';
import { CONTEXT_SIGNAL_TYPES } from '../../../shared/model/signals.js';
import { workBlocksDocument } from '../documents.js';
import { parseNames, parseRange, type TimeRange } from '../queryParameters.js';
import { errorResult, type RouteResult } from '../routeResult.js';
import type { RouteSources } from '../routerDeps.js';
import { readRows } from '../rowCap.js';
import { computed } from './computed.js';

const INCLUDE = {
  parameter: 'include',
  // Older clients name `activities`; it adds nothing.
  names: ['keywords', 'activities', 'colours', 'folders'] as const,
  errorCode: 'invalid_include',
  unknownName: 'include names something /work-blocks cannot add.',
  noName: 'include must name keywords, activities, colours or folders.',
};

/** Every work context that a range could be booked on. */
export async function workBlocksRoute(query: URLSearchParams, sources: RouteSources): Promise<RouteResult> {
  const range = parseRange(query);
  if (!range.ok) return range.refusal;
  const include = parseNames(query, INCLUDE);
  if (!include.ok) return include.refusal;
  const asked = new Set(include.value);
  if (asked.has('colours') && !isOneLocalDay(range.value)) {
    const message = 'include=colours needs a range of exactly one local day: from its midnight to the next one.';
    return errorResult(400, INCLUDE.errorCode, message);
  }
  const rows = readRows(sources.store, range.value, CONTEXT_SIGNAL_TYPES);
  if (!rows.ok) return rows.refusal;

  const signals = rows.value;
  const sessions = sources.agentSessions(range.value.fromMs, range.value.toMs);
  const input = { signals, sessions, repos: sources.repos(), ...range.value };
  const context = await computed(sources.computeRangeContext(input), 'try a shorter range');
  if (!context.ok) return context.refusal;

  const { contexts, keywordsBySlice } = context.value;
  const view = asked.has('colours') || asked.has('folders') ? sources.dayView() : null;
  /** From the same day as the window's, so that both show the same colours. */
  const dayColours = () => {
    const labels = sourceIdsOf(signals).map((id) => ({ id, label: view?.sourceLabels(id) }));
    const day = { ...range.value, ...view, signals, sessions, sources: labels, nowMs: systemClock.now() };
    return computeServedDayColours(day, context.value);
  };
  const body = workBlocksDocument(sources.info(), contexts, {
    ...(asked.has('keywords') && { keywordsBySlice }),
    ...(asked.has('colours') && { colours: dayColours() }),
    ...(asked.has('folders') && { trackedFolders: view?.includeFolders, remoteFolders: view?.remoteFolders }),
  });
  return { status: 200, body };
}

function isOneLocalDay({ fromMs, toMs }: TimeRange): boolean {
  return fromMs === startOfLocalDay(fromMs) && toMs === startOfNextLocalDay(fromMs);
}
