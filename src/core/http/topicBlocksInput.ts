import { DAY_BUCKET_MARGIN_MS } from '../../shared/attribution/dayBuckets.js';
import { startOfLocalDay, startOfNextLocalDay } from '../../shared/attribution/localDays.js';
import { runningNoteAt } from '../../shared/model/notes.js';
import { CONTEXT_SIGNAL_TYPES } from '../../shared/model/signals.js';
import type { TopicBlocksInput, TopicNote } from '../../shared/topics/topicBlocks.js';
import type { NoteStore } from '../store/contract.js';
import type { TopicHistoryCache } from '../worker/topicHistory.js';
import type { TimeRange } from './queryParameters.js';
import type { RouteSources } from './routerDeps.js';
import { MAX_ITEMS } from './rowCap.js';

export type TopicBlocksSources = Pick<RouteSources, 'store' | 'agentSessions' | 'repos' | 'topicIdentity' | 'notes'>;

/**
 * Reads what the topic blocks of a part of one local day are computed from. The window and the API both do it here, so
 * they show the same blocks. With more rows than one computation may have, it answers the begin of the first one too many.
 */
export async function readTopicBlocksInput(
  sources: TopicBlocksSources,
  history: TopicHistoryCache,
  { fromMs, toMs }: TimeRange,
  nowMs: number,
): Promise<
  { readonly ok: true; readonly input: TopicBlocksInput } | { readonly ok: false; readonly overflowMs: number }
> {
  const dayStartMs = startOfLocalDay(fromMs);
  const nextDayMs = startOfNextLocalDay(fromMs);
  const signals = sources.store.queryRange({
    // A commit shortly after midnight still counts for the minutes before it.
    fromMs: dayStartMs - DAY_BUCKET_MARGIN_MS,
    toMs: nextDayMs + DAY_BUCKET_MARGIN_MS,
    types: CONTEXT_SIGNAL_TYPES,
    limit: MAX_ITEMS + 1,
  });
  const extra = signals[MAX_ITEMS];
  if (extra !== undefined) return { ok: false, overflowMs: extra.beginMs };

  const materials = await history.materials(dayStartMs, nowMs);
  // The sessions feed the word statistics of every day.
  const statisticsFromMs = (materials[0]?.dayStartMs ?? dayStartMs) - DAY_BUCKET_MARGIN_MS;
  return {
    ok: true,
    input: {
      fromMs,
      toMs,
      dayStartMs,
      nextDayMs,
      nowMs,
      signals,
      sessions: sources.agentSessions(statisticsFromMs, nextDayMs + DAY_BUCKET_MARGIN_MS),
      repos: sources.repos(),
      history: materials,
      identity: sources.topicIdentity(),
      notes: sources.notes === undefined ? [] : topicNotes(sources.notes, dayStartMs, nextDayMs, nowMs),
    },
  };
}

/** The note that runs at this moment, whatever range is asked for. */
export function runningNoteId(notes: Pick<NoteStore, 'notesBetween'>, nowMs: number): string | null {
  return runningNoteAt(notes.notesBetween(startOfLocalDay(nowMs), nowMs), nowMs)?.id ?? null;
}

/** The notes that claim minutes of the day: those with a span, and the running one up to now. */
function topicNotes(
  notes: Pick<NoteStore, 'notesBetween'>,
  dayStartMs: number,
  nextDayMs: number,
  nowMs: number,
): TopicNote[] {
  const runningId = runningNoteId(notes, nowMs);
  return notes.notesBetween(dayStartMs, nextDayMs).flatMap(({ id, time, text, workspace, ...note }) => {
    const running = id === runningId;
    const endMs = running ? nowMs : note.endMs;
    return endMs !== null && endMs > time ? [{ id, beginMs: time, endMs, text, workspace, running }] : [];
  });
}
