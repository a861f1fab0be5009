import { ANALYTICS_BREAK_MIN_MS } from '../analytics/constants.js';
import type { Absent } from '../attribution/attrSignal.js';
import { MEETING_FAMILY_LABEL } from '../attribution/callNames.js';
import { meetingOfApp, UNNAMED_MEETING, WEB_CALL } from '../attribution/meetingContext.js';
import { lastPathSegment } from '../attribution/paths.js';
import { clipSpans, spansDuration } from '../attribution/spans.js';
import { contextDisplayLabel } from '../i18n/texts.js';
import { addTo, ranked, type Tally } from '../topics/tally.js';
import type { Topic, TopicBlocksOutline, TopicKind } from '../topics/topic.js';
import { rasteriseTopicBlocks } from '../topics/topicRaster.js';
import { type DayLogRow, layOutLog } from './dayLog.js';
import { compareTopics, type DaySummary, type ForgottenItem, type SummaryTopic, sumMs } from './daySummary.js';
import type { TimeRange } from './rangeSelection.js';

/** The rasters on offer in minutes; 0 shows the exact blocks. */
export const OVERVIEW_RASTERS = [0, 5, 10, 15] as const;
/** The calendar's default. */
export const DEFAULT_OVERVIEW_RASTER: OverviewRaster = 15;

export type OverviewRaster = (typeof OVERVIEW_RASTERS)[number];

/** Finds the day's own context for one that a topic names, or null when the day knows none. */
export type OverviewContextOf = (
  contextKey: string,
  servedLabel: string,
) => { readonly key: string; readonly label: string } | null;

/** What a calendar topic counts for. Open groups and unclear minutes count for nothing: their key is null. */
export interface OverviewTopic {
  readonly key: string | null;
  readonly label: string;
  readonly kind: 'workspace' | 'meeting' | 'note' | '';
}

/** One block of the calendar's proposal. */
export interface OverviewPiece extends TimeRange {
  /** Id of the calendar topic. */
  readonly topic: string;
  readonly kind: TopicKind;
  readonly name: string;
  /** Key of its overview topic. */
  readonly key: string | null;
}

/** Pieces of one topic without a break between them. */
export interface OverviewRow extends TimeRange {
  readonly key: string | null;
  /** The time of its pieces. */
  readonly ms: number;
  readonly pieces: readonly OverviewPiece[];
  readonly forgotten: readonly ForgottenItem[];
}

/** The day as the calendar would propose to book it, seen by topic. */
export interface DayOverview {
  readonly summary: DaySummary;
  readonly pieces: readonly OverviewPiece[];
  readonly log: readonly OverviewLogRow[];
  readonly raster: OverviewRaster;
  /** The blocks before they were rounded. */
  readonly exact: readonly TimeRange[];
}

export type OverviewLogRow =
  Exclude<DayLogRow<never>, { readonly kind: 'block' }> | { readonly kind: 'block'; readonly row: OverviewRow };

const APP_MEETINGS = Object.entries(MEETING_FAMILY_LABEL).map(([family, label]) => meetingOfApp(family, label));
/** The calendar names a call that no window named in German, whatever the window speaks, and leaves out its key. */
const KEY_BY_FIXED_NAME: ReadonlyMap<string, string> = new Map(
  [UNNAMED_MEETING, WEB_CALL, ...APP_MEETINGS].map(({ label, key }) => [label, key]),
);

const NO_TOPIC: OverviewTopic = { key: null, label: '', kind: '' };

/** A session, a repository and a note of one context count for that context; a meeting counts for itself. */
export function overviewKeyOf(topic: Topic | Absent, contextOf: OverviewContextOf = () => null): OverviewTopic {
  if (!topic) return NO_TOPIC;
  if (topic.contextKey) {
    const served = topic.context && topic.context !== topic.contextKey ? topic.context : '';
    const { key, label } = contextOf(topic.contextKey, served) ?? { key: topic.contextKey, label: '' };
    return { key, label: label || served || lastPathSegment(key), kind: 'workspace' };
  }
  if (topic.kind === 'meeting' || topic.kind === 'note') return { key: topic.id, label: topic.name, kind: topic.kind };
  return NO_TOPIC;
}

/**
 * Sums the calendar's blocks per topic.
 *
 * @param analysed the summary of the same day from its analytics: easily forgotten things, commits and sessions come
 *   from there
 */
export function buildDayOverview(
  { topics: served, blocks }: TopicBlocksOutline,
  dayStartMs: number,
  raster: OverviewRaster,
  analysed: DaySummary,
  contextOf: OverviewContextOf = () => null,
): DayOverview {
  const topics = served.map((topic) => ({ ...topic, name: shownName(topic) }));
  const topicById = new Map(topics.map((topic) => [topic.id, topic]));
  const overviewTopicById = new Map(topics.map((topic) => [topic.id, overviewKeyOf(topic, contextOf)]));
  const pieces = rasterised(blocks, dayStartMs, raster)
    .map(
      ({ beginMs, endMs, topic }): OverviewPiece => ({
        beginMs,
        endMs,
        topic,
        kind: topicById.get(topic)?.kind ?? 'unclear',
        name: topicById.get(topic)?.name ?? '',
        key: overviewTopicById.get(topic)?.key ?? null,
      }),
    )
    .sort((a, b) => a.beginMs - b.beginMs);

  const summaryTopics = sumTopics(pieces, [...overviewTopicById.values()], analysed.topics);
  const unassigned = pieces.filter(({ key }) => key === null);
  return {
    summary: {
      topics: summaryTopics,
      assignedMs: sumMs(summaryTopics),
      unassignedMs: lengthMs(unassigned),
      unassignedRanges: unassigned.map(toRange),
      band: pieces.map((piece) => ({ ...toRange(piece), key: piece.key })),
      forgotten: analysed.forgotten,
      forgottenMs: sumMs(analysed.forgotten),
      callCount: analysed.callCount,
    },
    pieces,
    log: buildOverviewLog(pieces, analysed.forgotten),
    raster,
    exact: blocks,
  };
}

/**
 * Whether a gap between the pieces was mostly work. A day has only as many cells as its minutes fill, and the one that is
 * left over can lie anywhere.
 */
export function isRoundedAway({ exact }: Pick<DayOverview, 'exact'>, gap: TimeRange): boolean {
  return spansDuration(clipSpans(exact, gap.beginMs, gap.endMs)) * 2 > lengthMs([gap]);
}

/** The day from top to bottom: pieces of one topic joined until a break, the breaks, and the forgotten things. */
export function buildOverviewLog(
  pieces: readonly OverviewPiece[],
  forgotten: readonly ForgottenItem[],
): OverviewLogRow[] {
  const rows: { beginMs: number; endMs: number; key: string | null; ms: number; pieces: OverviewPiece[] }[] = [];
  for (const piece of pieces) {
    const last = rows.at(-1);
    if (last && last.key === piece.key && piece.beginMs - last.endMs < ANALYTICS_BREAK_MIN_MS) {
      last.endMs = Math.max(last.endMs, piece.endMs);
      last.ms += lengthMs([piece]);
      last.pieces.push(piece);
    } else rows.push({ ...toRange(piece), key: piece.key, ms: lengthMs([piece]), pieces: [piece] });
  }
  return layOutLog(rows, forgotten, ANALYTICS_BREAK_MIN_MS).map((entry) =>
    entry.kind === 'block' ? { kind: 'block', row: entry.block } : entry,
  );
}

function shownName({ kind, name }: Topic): string {
  return kind === 'meeting' ? contextDisplayLabel(KEY_BY_FIXED_NAME.get(name) ?? '', name) : name;
}

function rasterised(
  blocks: TopicBlocksOutline['blocks'],
  dayStartMs: number,
  raster: OverviewRaster,
): TopicBlocksOutline['blocks'] {
  if (raster === 0) return blocks;
  const exact = blocks.map(({ beginMs, endMs, topic }) => ({ begin: beginMs, end: endMs, topic }));
  return rasteriseTopicBlocks(exact, dayStartMs, raster).blocks.map(({ begin, end, topic }) => ({
    beginMs: begin,
    endMs: end,
    topic,
  }));
}

function sumTopics(
  pieces: readonly OverviewPiece[],
  overviewTopics: readonly OverviewTopic[],
  analysed: readonly SummaryTopic[],
): SummaryTopic[] {
  const piecesByKey = new Map<string, OverviewPiece[]>();
  for (const piece of pieces) {
    if (piece.key !== null) piecesByKey.set(piece.key, [...(piecesByKey.get(piece.key) ?? []), piece]);
  }
  return [...piecesByKey]
    .map(([key, own]): SummaryTopic => {
      const named = overviewTopics.find((topic) => topic.key === key);
      const namesake = analysed.find((topic) => topic.key === key);
      return {
        key,
        label: named?.label || namesake?.label || key,
        kind: named?.kind || namesake?.kind || 'workspace',
        ms: lengthMs(own),
        ranges: own.map(toRange),
        commits: namesake?.commits ?? 0,
        sessions: namesake?.sessions ?? 0,
        evidence: namesByTime(own).filter((name) => name !== named?.label),
      };
    })
    .sort(compareTopics);
}

/** The names of the calendar topics behind the pieces, most time first. */
function namesByTime(pieces: readonly OverviewPiece[]): string[] {
  const msByName: Tally = new Map();
  for (const piece of pieces) {
    if (piece.name !== '') addTo(msByName, piece.name, lengthMs([piece]));
  }
  return ranked(msByName).map(([name]) => name);
}

function toRange({ beginMs, endMs }: TimeRange): TimeRange {
  return { beginMs, endMs };
}

function lengthMs(ranges: readonly TimeRange[]): number {
  return ranges.reduce((sum, { beginMs, endMs }) => sum + endMs - beginMs, 0);
}
