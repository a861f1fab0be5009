import { firstIndexWhere } from '../../shared/attribution/bisect.js';
import { intersectSpans, type Span, unionSpans } from '../../shared/attribution/spans.js';
import { userActiveWindows } from '../../shared/attribution/userActiveWindows.js';
import type { UsageSession } from './usageSources.js';

/** The time of one session, or of a part of it. */
export interface SessionTime {
  /** A block ran. */
  readonly wall: readonly Span[];
  /** The user worked in the session. */
  readonly user: readonly Span[];
  /** The agent was in a turn. */
  readonly work: readonly Span[];
}

export interface TimeLayers {
  readonly userActiveMs: number;
  readonly agentSoloMs: number;
  readonly idleMs: number;
  readonly wallMs: number;
  readonly agentHoursMs: number;
  readonly agentBusyMs: number;
}

/** The user's windows come whole: cut before they are merged, they would cover minutes in which nothing happened. */
export function sessionTime(session: UsageSession): SessionTime {
  const wall = unionSpans(session.blocks);
  const turns = session.prompts.map((beginMs, index) => ({ beginMs, endMs: session.turnEnds[index] ?? beginMs }));
  return { wall, user: intersectSpans(userActiveWindows(session), wall), work: intersectSpans(turns, wall) };
}

export const NO_TIME: SessionTime = { wall: [], user: [], work: [] };

export function clipTime(time: SessionTime, range: Span): SessionTime {
  const { wall, user, work } = time;
  const isInside = (wall[0]?.beginMs ?? range.beginMs) >= range.beginMs && (wall.at(-1)?.endMs ?? 0) <= range.endMs;
  return isInside ? time : { wall: cut(wall, range), user: cut(user, range), work: cut(work, range) };
}

/** Tells whether a block ran in the range. */
export function hasTime({ wall }: SessionTime, range: Span): boolean {
  return (wall[firstEndingAfter(wall, range.beginMs)]?.beginMs ?? range.endMs) < range.endMs;
}

/** Finds its spans by bisection: a report asks every session for every day, also one that ran for months. */
function cut(union: readonly Span[], { beginMs, endMs }: Span): Span[] {
  const inRange: Span[] = [];
  for (let index = firstEndingAfter(union, beginMs); index < union.length; index += 1) {
    const span = union[index];
    if (span === undefined || span.beginMs >= endMs) break;
    inRange.push({ beginMs: Math.max(span.beginMs, beginMs), endMs: Math.min(span.endMs, endMs) });
  }
  return inRange;
}

function firstEndingAfter(union: readonly Span[], atMs: number): number {
  return firstIndexWhere(union.length, (index) => (union[index]?.endMs ?? atMs) > atMs);
}

/**
 * Measures sessions together: shared time counts once, and the user's time in one session is no agent's time alone in
 * another. Only `agentHoursMs` adds parallel sessions up.
 */
export function measureTime(times: readonly SessionTime[]): TimeLayers {
  const user = joined(times.map((time) => time.user));
  const work = joined(times.map((time) => time.work));
  const wallMs = lengthOf(joined(times.map((time) => time.wall)));
  const userActiveMs = lengthOf(user);
  const agentBusyMs = lengthOf(work);
  const agentSoloMs = lengthOf(joined([user, work])) - userActiveMs;
  return {
    userActiveMs,
    agentSoloMs,
    // Both lie inside the blocks and apart from each other.
    idleMs: wallMs - userActiveMs - agentSoloMs,
    wallMs,
    agentHoursMs: times.reduce((sum, time) => sum + lengthOf(time.work), 0),
    agentBusyMs,
  };
}

function joined(unions: readonly (readonly Span[])[]): readonly Span[] {
  const [only] = unions;
  return only !== undefined && unions.length === 1 ? only : unionSpans(unions.flat());
}

function lengthOf(union: readonly Span[]): number {
  let sum = 0;
  for (const { beginMs, endMs } of union) sum += endMs - beginMs;
  return sum;
}

/** The time layers of one session inside a range. */
export function sessionRangeMetrics(
  session: UsageSession,
  fromMs: number,
  toMs: number,
): Pick<TimeLayers, 'userActiveMs' | 'agentSoloMs' | 'idleMs'> {
  const time = clipTime(sessionTime(session), { beginMs: fromMs, endMs: toMs });
  const { userActiveMs, agentSoloMs, idleMs } = measureTime([time]);
  return { userActiveMs, agentSoloMs, idleMs };
}
