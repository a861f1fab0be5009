import type { Absent, AttrSession, AttrSignal } from './attrSignal.js';
import { firstIndexWhere } from './bisect.js';
import { startOfNextLocalDay } from './localDays.js';
import { MEETING_GAP_MS } from './meetings.js';

/**
 * How far a day's bucket reaches beyond its two midnights. The user's windows in an agent session begin minutes before a
 * prompt; nothing else of a day looks outside it.
 */
export const DAY_BUCKET_MARGIN_MS = 3_600_000;

/** The days from the first up to the one before `after`, as indexes. */
interface DayRange {
  readonly first: number;
  readonly after: number;
}

/**
 * The signals that each day can look at, in the order of the input: sometimes more than it needs, never fewer. Every
 * reader of a day clips to it.
 */
export function partitionByDay<T extends AttrSignal>(
  signals: readonly (T | Absent)[],
  dayStarts: readonly number[],
  marginMs = DAY_BUCKET_MARGIN_MS,
): (T | Absent)[][] {
  const windows = dayStarts.map((day) => ({ fromMs: day - marginMs, toMs: startOfNextLocalDay(day) + marginMs }));
  const daysOf = (beginMs: number, endMs: number): DayRange => ({
    first: firstIndexWhere(windows.length, (i) => (windows[i]?.toMs ?? 0) > beginMs),
    after: firstIndexWhere(windows.length, (i) => (windows[i]?.fromMs ?? 0) >= Math.max(endMs, beginMs + 1)),
  });
  const everyDay = { first: 0, after: windows.length };

  const chains = captureChains(signals, daysOf);
  const buckets = windows.map((): (T | Absent)[] => []);
  for (const signal of signals) {
    const days = isTimed(signal)
      ? (chains.get(signal) ?? daysOf(signal.beginMs, signal.endMs ?? signal.beginMs))
      : everyDay;
    for (const bucket of buckets.slice(days.first, days.after)) bucket.push(signal);
  }
  return buckets;
}

/** The sessions that can matter between two instants: through a block, a prompt or the end of a turn. */
export function sessionsForWindow<T extends AttrSession>(
  sessions: readonly (T | Absent)[],
  fromMs: number,
  toMs: number,
): (T | Absent)[] {
  // Comparisons the other way round keep a session with a broken time.
  const isInside = (atMs: number) => !Number.isFinite(atMs) || (atMs >= fromMs && atMs < toMs);
  return sessions.filter(
    (session) =>
      !session ||
      session.blocks.some(
        ({ beginMs, endMs }) =>
          !Number.isFinite(beginMs) || !Number.isFinite(endMs) || (beginMs < toMs && endMs > fromMs),
      ) ||
      session.prompts.some(isInside) ||
      session.turnEnds.some(isInside),
  );
}

/**
 * The days of every microphone capture. Captures close together are one call, and whether it is a meeting and what it is
 * called depends on all of them: a call across midnight has to reach both days whole. Chaining the captures of all
 * applications can only make a chain longer than the real call.
 */
function captureChains<T extends AttrSignal>(
  signals: readonly (T | Absent)[],
  daysOf: (beginMs: number, endMs: number) => DayRange,
): Map<T, DayRange> {
  const captures = signals
    .filter(isTimed)
    .filter(({ type }) => type === 'audio.capture')
    .sort((a, b) => a.beginMs - b.beginMs);
  const chains: { readonly captures: T[]; readonly beginMs: number; endMs: number }[] = [];
  for (const capture of captures) {
    const { beginMs } = capture;
    // A running call reaches every later day.
    const endMs = Math.max(beginMs, capture.endMs ?? Number.POSITIVE_INFINITY);
    const chain = chains.at(-1);
    if (chain !== undefined && beginMs - chain.endMs <= MEETING_GAP_MS) {
      chain.captures.push(capture);
      chain.endMs = Math.max(chain.endMs, endMs);
    } else {
      chains.push({ captures: [capture], beginMs, endMs });
    }
  }
  return new Map(
    chains.flatMap((chain) => {
      const days = daysOf(chain.beginMs, chain.endMs);
      return chain.captures.map((capture) => [capture, days] as const);
    }),
  );
}

/** Whether the times of a signal can be compared. One with broken times reaches every day. */
function isTimed<T extends AttrSignal>(signal: T | Absent): signal is T {
  return !!signal && Number.isFinite(signal.beginMs) && (signal.endMs === null || Number.isFinite(signal.endMs));
}
