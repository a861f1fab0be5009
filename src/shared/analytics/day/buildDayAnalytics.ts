import { buildContextCatalog, type ContextCatalog } from '../../attribution/contextCatalog.js';
import { DAY_BUCKET_MARGIN_MS, sessionsForWindow } from '../../attribution/dayBuckets.js';
import { type MeetingSpan, meetingSpansForDay, micSpans } from '../../attribution/meetings.js';
import { type Span, spansDuration, unionSpans } from '../../attribution/spans.js';
import { UNCLEAR_LABEL } from '../../attribution/workContext.js';
import { buildMinuteEvidence, type EvidenceInput } from '../../booking/minuteEvidence.js';
import { classifyTrackerErrors } from '../../day/trackerErrorSplit.js';
import { CONTEXT_IGNORED_SIGNAL_TYPES } from '../../model/signals.js';
import { tallyAmounts } from '../amounts.js';
import { ANALYTICS_BREAK_MIN_MS, ANALYTICS_UNASSIGNED_KEY, UNKNOWN_APP } from '../constants.js';
import type { AnalyticsContext, DayAnalytics, DayAnalyticsInput, DayAnalyticsResult } from '../dayAnalytics.js';
import { agentFigures } from './agentFigures.js';
import { microphoneAppName } from './appNames.js';
import { timeByHour } from './byHour.js';
import { codeFigures } from './codeFigures.js';
import { DayRows } from './dayRows.js';
import { foregroundFigures } from './foregroundFigures.js';
import { countContextSwitches, findContextRuns, findFocusBlocks, minuteContexts } from './minuteContexts.js';
import { wifiActive } from './wifiActive.js';

/**
 * One local day in numbers. It only adds up what the attribution and the booking evidence say, so that the insights and
 * the day view agree on every figure.
 */
export function buildDayAnalytics(input: DayAnalyticsInput): DayAnalyticsResult {
  const { dayKey, fromMs, toMs, repos = [], truncated } = input;
  const nowMs = Number.isFinite(input.nowMs) ? input.nowMs : toMs;
  const rows = new DayRows(input.signals, fromMs, toMs, nowMs);
  const sessions = sessionsAroundDay(input.sessions, input);
  const signals = rows.all.filter(({ type }) => !CONTEXT_IGNORED_SIGNAL_TYPES.some((ignored) => ignored === type));
  const catalog = buildContextCatalog({ signals, sessions, repos });
  const contextOf = (path: string) => catalog.keyForPath(path) || ANALYTICS_UNASSIGNED_KEY;

  const active = rows.spans('user.active');
  const calls = meetingSpansForDay({ signals, fromMs, toMs, nowMs });
  const { agents, shares } = agentFigures(rows, sessions, active, contextOf);
  const analytics: DayAnalytics = {
    dayKey,
    fromMs,
    toMs,
    weekday: new Date(fromMs).getDay(),
    ...presenceFigures(rows, active, calls),
    ...microphoneFigures(rows, calls),
    ...foregroundFigures(rows),
    ...minuteFigures({ signals, sessions, catalog, dayStartMs: fromMs, fromMs, toMs, nowMs }, calls),
    agents,
    ...codeFigures(rows, contextOf),
    wifiActiveMs: wifiActive(rows, active),
    ...coverageFigures(rows),
    truncated,
  };

  const keys = new Set([
    ...[analytics.contextMinutes, analytics.commitsByContext, analytics.fileChangesByContext].flatMap(Object.keys),
    ...shares.map(({ contextKey }) => contextKey),
  ]);
  return { analytics, contexts: [...keys].sort().map((key) => contextOfKey(key, catalog, calls)), sessions: shares };
}

/** The sessions that can matter for a day. */
export function sessionsAroundDay(
  sessions: DayAnalyticsInput['sessions'],
  { fromMs, toMs }: Pick<DayAnalyticsInput, 'fromMs' | 'toMs'>,
) {
  return sessionsForWindow(sessions, fromMs - DAY_BUCKET_MARGIN_MS, toMs + DAY_BUCKET_MARGIN_MS).filter(
    (session) => !!session,
  );
}

function presenceFigures(rows: DayRows, active: readonly Span[], calls: readonly Span[]) {
  // Nobody touches the keyboard in a long call, and it is no break.
  const presence = unionSpans([...active, ...calls]);
  const gaps = presence.map(({ endMs }, i) => ({ beginMs: endMs, endMs: presence[i + 1]?.beginMs ?? endMs }));
  return {
    computerOnMs: spansDuration(rows.cut('computer.active')),
    userActiveMs: spansDuration(active),
    lockedMs: spansDuration(rows.cut('session.locked')),
    pausedMs: spansDuration(rows.cut('tracker.paused')),
    firstActiveMs: active[0]?.beginMs ?? null,
    lastActiveMs: active.at(-1)?.endMs ?? null,
    activeByHour: timeByHour(active),
    breaks: gaps.filter(({ beginMs, endMs }) => endMs - beginMs >= ANALYTICS_BREAK_MIN_MS),
  };
}

function microphoneFigures({ all: signals, fromMs, toMs, nowMs }: DayRows, calls: readonly MeetingSpan[]) {
  const uses = micSpans({ signals, fromMs, toMs, nowMs });
  const byApp = Map.groupBy(uses, ({ appLabel, processName }) => microphoneAppName(appLabel, processName));
  return {
    meetingMs: spansDuration(uses),
    meetings: calls.map(({ beginMs, endMs, app }) => ({ beginMs, endMs, app: app || UNKNOWN_APP })),
    meetingByAppMs: tallyAmounts([...byApp].map(([app, spans]) => [app, spansDuration(spans)])),
    meetingByHour: timeByHour(unionSpans(uses)),
  };
}

function minuteFigures(input: EvidenceInput, calls: readonly MeetingSpan[]) {
  const { fromMs, toMs } = input;
  const minutes = minuteContexts(buildMinuteEvidence(input), calls, fromMs);
  return {
    presentMinutes: minutes.filter(({ present }) => present).length,
    contextMinutes: tallyAmounts(minutes.flatMap(({ shares }) => shares)),
    contextSwitches: countContextSwitches(minutes),
    focusBlocks: findFocusBlocks(minutes, fromMs, toMs),
    contextRuns: findContextRuns(minutes, fromMs, toMs),
  };
}

function coverageFigures(rows: DayRows) {
  const touching = rows.touching();
  const errors = touching.filter(({ type }) => type === 'tracker.error');
  const { serious, brief } = classifyTrackerErrors(errors, rows.nowMs);
  return {
    signalCounts: tallyAmounts(touching.map(({ type }) => [type, 1])),
    trackerErrors: serious.length,
    trackerBriefErrors: brief.length,
  };
}

function contextOfKey(key: string, catalog: ContextCatalog, calls: readonly MeetingSpan[]): AnalyticsContext {
  if (key === ANALYTICS_UNASSIGNED_KEY) return { key, label: UNCLEAR_LABEL, kind: 'unklar' };
  const listed = catalog.byKey.get(key);
  if (listed !== undefined) return { key, label: listed.label, kind: listed.kind };
  const call = calls.findLast((candidate) => candidate.key === key);
  return call === undefined ? { key, label: key, kind: 'workspace' } : { key, label: call.label, kind: 'meeting' };
}
