import { clipSpans, type Span, spansDuration, subtractSpans } from '../../attribution/spans.js';
import { LOCAL_SOURCE, sourceIdOf } from '../../model/signals.js';
import { sumBy, tallyAmounts } from '../amounts.js';
import type { AnalyticsSession, DayAgentAnalytics, SessionShare } from '../dayAnalytics.js';
import { countByHour } from './byHour.js';
import type { DayRows } from './dayRows.js';

/** From this many sessions at once on, all count alike. */
const HIGHEST_CONCURRENCY = 4;

/** What the coding agents did on the day, together and session by session. */
export function agentFigures(
  day: DayRows,
  sessions: readonly AnalyticsSession[],
  active: readonly Span[],
  contextOf: (path: string) => string,
): { agents: DayAgentAnalytics; shares: SessionShare[] } {
  const parts = sessions.flatMap((session) => partOfDay(day, session, contextOf) ?? []);
  const shares = parts.map(({ share }) => share);
  const spans = parts.flatMap((part) => part.spans);
  const timeBy = (keyOf: (share: SessionShare) => string) =>
    tallyAmounts(shares.map((share) => [keyOf(share), share.agentMs]));
  return {
    shares,
    agents: {
      sessions: shares.length,
      prompts: sumBy(shares, ({ prompts }) => prompts),
      wallMs: spansDuration(spans),
      agentHoursMs: sumBy(shares, ({ agentMs }) => agentMs),
      concurrencyMs: concurrency(spans),
      whileUserAwayMs: spansDuration(subtractSpans(spans, active)),
      byAgentMs: timeBy(({ agent }) => agent),
      bySourceMs: timeBy(sourceIdOf),
      byContextMs: timeBy(({ contextKey }) => contextKey),
      promptsByHour: countByHour(parts.flatMap(({ prompts }) => prompts)),
    },
  };
}

/** Null for a session without a block on the day, whatever its prompts. */
function partOfDay(day: DayRows, session: AnalyticsSession, contextOf: (path: string) => string) {
  // A block of one message has no length.
  const blocks = session.blocks.filter(
    ({ beginMs, endMs }) =>
      Number.isFinite(beginMs + endMs) && beginMs < day.toMs && (endMs > day.fromMs || beginMs >= day.fromMs),
  );
  if (blocks.length === 0) return null;
  const spans = clipSpans(blocks, day.fromMs, day.toMs);
  const prompts = session.prompts.filter((atMs) => day.contains(atMs));
  const beginMs = spans[0]?.beginMs ?? Math.max(day.fromMs, Math.min(...blocks.map((block) => block.beginMs)));
  const source = session.source || LOCAL_SOURCE;
  const share: SessionShare = {
    id: session.id,
    agent: session.agent || 'claude-code',
    title: session.title,
    contextKey: contextOf(session.project),
    beginMs,
    endMs: spans.at(-1)?.endMs ?? beginMs,
    agentMs: spansDuration(spans),
    prompts: prompts.length,
    ...(source !== LOCAL_SOURCE && { source }),
  };
  return { share, spans, prompts };
}

/** The time by how many of the spans cover it. */
function concurrency(spans: readonly Span[]): number[] {
  const events = spans
    .flatMap(({ beginMs, endMs }) => [
      { atMs: beginMs, step: 1 },
      { atMs: endMs, step: -1 },
    ])
    .sort((a, b) => a.atMs - b.atMs);
  const levels = new Array<number>(HIGHEST_CONCURRENCY + 1).fill(0);
  let atWork = 0;
  let sinceMs = 0;
  for (const { atMs, step } of events) {
    const level = Math.min(atWork, HIGHEST_CONCURRENCY);
    if (level > 0) levels[level] = (levels[level] ?? 0) + atMs - sinceMs;
    atWork += step;
    sinceMs = atMs;
  }
  return levels;
}
