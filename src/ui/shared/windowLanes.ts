import { joinRows } from '../../shared/day/folderBlocks.js';
import { type WindowLegend, windowLegendKey } from '../../shared/day/legend.js';
import { t } from '../../shared/i18n/texts.js';
import type { StoredSignal } from '../../shared/model/signals.js';

// Only one window is in front at a time, so the columns of the track tell the applications apart instead of overlaps.

/** The column of the applications without one of their own, of redacted windows and of windows without a name. */
export const OTHER_LANE_KEY = '__other';
/** The longest titles that a bar keeps. */
const MAX_BLOCK_TITLES = 3;
const MAX_LANES = 8;

/** One foreground window inside the shown day. */
export interface WindowSegment {
  readonly beginMs: number;
  readonly endMs: number;
  /** 0 for a window that is still open. */
  readonly durationMs: number;
  /** The process name as recorded; may be empty. */
  readonly key: string;
  readonly title: string;
  readonly redacted: boolean;
}

export interface AppLane {
  readonly key: string;
  readonly label: string;
  readonly colorIndex: number | null;
}

/** One bar: the windows of a column that follow each other closely. */
export interface WindowBlock {
  readonly lane: number;
  readonly beginMs: number;
  readonly endMs: number;
  /** The application it shows; empty when that is unknown or redacted. */
  readonly key: string;
  readonly colorIndex: number | null;
  /** The time in front, without the gaps. */
  readonly foregroundMs: number;
  readonly segmentCount: number;
  /** Longest first. */
  readonly titles: readonly { readonly title: string; readonly ms: number }[];
  /** Every window of it is redacted. */
  readonly redacted: boolean;
}

export interface AppLanes {
  readonly lanes: readonly AppLane[];
  readonly blocks: readonly WindowBlock[];
}

export interface AppLaneOptions {
  /** The largest gap between two windows of a column that still makes them one bar. */
  readonly joinMs?: number;
  /** How many applications get a column of their own. */
  readonly maxLanes?: number;
}

export function otherLaneLabel(): string {
  return t({ de: 'andere', en: 'other' });
}

/** The windows of a day, cut to it like the figures of its legend, in time order. */
export function prepareSegments(
  rows: readonly Pick<StoredSignal, 'beginMs' | 'endMs' | 'data'>[],
  fromMs = Number.NEGATIVE_INFINITY,
  toMs = Number.POSITIVE_INFINITY,
): WindowSegment[] {
  const segments: WindowSegment[] = [];
  for (const { beginMs: begin, endMs: end, data } of rows) {
    if (!Number.isFinite(begin)) continue;
    const isOpen = end === null || !Number.isFinite(end);
    const lastMs = isOpen ? begin : end;
    if (begin > toMs || Math.max(begin, lastMs) < fromMs) continue;
    const beginMs = Math.max(begin, fromMs);
    const endMs = Math.max(beginMs, Math.min(lastMs, toMs));
    const { ProcessName, WindowTitle, redacted } = data;
    segments.push({
      beginMs,
      endMs,
      durationMs: isOpen ? 0 : endMs - beginMs,
      key: windowLegendKey(ProcessName),
      title: typeof WindowTitle === 'string' ? WindowTitle : '',
      redacted: redacted === true,
    });
  }
  return segments.sort((a, b) => a.beginMs - b.beginMs || a.endMs - b.endMs);
}

/** The columns alone, for the width of the track. */
export function appLanes(segments: readonly WindowSegment[], legend: WindowLegend, maxLanes?: number): AppLane[] {
  return layOut(segments, legend, maxLanes).lanes;
}

/** A column for each of the day's longest applications, and bars that join what would stand too close together. */
export function buildAppLanes(
  segments: readonly WindowSegment[],
  legend: WindowLegend,
  { joinMs = 0, maxLanes }: AppLaneOptions = {},
): AppLanes {
  const { lanes, segmentsByLane } = layOut(segments, legend, maxLanes);
  const gapMs = Number.isFinite(joinMs) ? Math.max(0, joinMs) : 0;
  const blocks = lanes.flatMap((lane, index) =>
    joinRows(segmentsByLane[index] ?? [], gapMs).map((joined) => blockOf(joined, index, lane, legend)),
  );
  return { lanes, blocks };
}

/** The same columns with one bar per window, in time order: the rhythm of the switching. */
export function buildWindowStripes(
  segments: readonly WindowSegment[],
  legend: WindowLegend,
  maxLanes?: number,
): AppLanes {
  const { lanes, segmentsByLane } = layOut(segments, legend, maxLanes);
  const blocks = lanes
    .flatMap((lane, index) => (segmentsByLane[index] ?? []).map((segment) => blockOf([segment], index, lane, legend)))
    .sort((a, b) => a.beginMs - b.beginMs || a.endMs - b.endMs);
  return { lanes, blocks };
}

function layOut(segments: readonly WindowSegment[], legend: WindowLegend, maxLanes = MAX_LANES) {
  const cap = Number.isFinite(maxLanes) ? Math.max(0, Math.floor(maxLanes)) : MAX_LANES;
  const lanes: AppLane[] = legend.entries.slice(0, cap).map(({ key, label, colorIndex }) => ({
    key,
    label,
    colorIndex: legend.colorIndexByKey.get(key) ?? colorIndex,
  }));
  const laneByKey = new Map(lanes.map(({ key }, index) => [key, index]));
  const segmentsByLane: WindowSegment[][] = lanes.map(() => []);
  const others: WindowSegment[] = [];
  for (const segment of segments) {
    const lane = segment.redacted ? undefined : laneByKey.get(segment.key);
    const target = lane === undefined ? others : (segmentsByLane[lane] ?? others);
    target.push(segment);
  }
  if (others.length > 0) {
    lanes.push({ key: OTHER_LANE_KEY, label: otherLaneLabel(), colorIndex: null });
    segmentsByLane.push(others);
  }
  return { lanes, segmentsByLane };
}

function blockOf(
  segments: readonly WindowSegment[],
  lane: number,
  { key: laneKey, colorIndex }: AppLane,
  legend: WindowLegend,
): WindowBlock {
  // A redacted window gives a bar its time and nothing else.
  const known = segments.filter(({ redacted }) => !redacted);
  const span = {
    lane,
    beginMs: segments[0]?.beginMs ?? 0,
    endMs: segments.reduce((end, segment) => Math.max(end, segment.endMs), 0),
    foregroundMs: segments.reduce((sum, { durationMs }) => sum + durationMs, 0),
    segmentCount: segments.length,
    titles: longest(known, 'title')
      .slice(0, MAX_BLOCK_TITLES)
      .map(([title, ms]) => ({ title, ms })),
    redacted: known.length === 0,
  };
  if (laneKey !== OTHER_LANE_KEY) return { ...span, key: laneKey, colorIndex };
  const key = longest(known, 'key')[0]?.[0] ?? '';
  return { ...span, key, colorIndex: legend.colorIndexByKey.get(key) ?? null };
}

/** The titles or applications with their time, the longest first and the first seen before its equals. */
function longest(segments: readonly WindowSegment[], field: 'title' | 'key'): [name: string, ms: number][] {
  const msByName = new Map<string, number>();
  for (const segment of segments) {
    const name = segment[field];
    if (name !== '') msByName.set(name, (msByName.get(name) ?? 0) + segment.durationMs);
  }
  return [...msByName].sort((a, b) => b[1] - a[1]);
}
