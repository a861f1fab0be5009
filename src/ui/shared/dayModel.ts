import type { DayKeyword } from '../../shared/attribution/dayKeywords.js';
import { type BriefCapture, briefMeetingCaptures, type MeetingSpan } from '../../shared/attribution/meetings.js';
import { SLICE_MINUTES, type SliceKeywords } from '../../shared/attribution/sliceKeywords.js';
import { unpackSliceKeywords } from '../../shared/attribution/sliceKeywordTable.js';
import type { UiDay } from '../../shared/bridge/day.js';
import { type SharedDayColours, shareDayColours } from '../../shared/colours/contextColours.js';
import { buildDayWorkspaceColumns } from '../../shared/colours/dayWorkspaceColumns.js';
import type { ContextBlock } from '../../shared/day/contextBlocks.js';
import { buildSourceLegend, type DaySource, type SourceLegendRow } from '../../shared/day/daySources.js';
import type { FileForest } from '../../shared/day/fileForest.js';
import { buildWindowLegend, type ContextLegend, type WindowLegend } from '../../shared/day/legend.js';
import { buildWifiBlocks, buildWifiLegend, type WifiBlock, type WifiLegendEntry } from './wifi.js';

const SLICE_MS = SLICE_MINUTES * 60_000;

/** What one draw derives from a day. Every reader of the draw takes its colours from here. */
export interface DayModel {
  readonly legend: LegendModel;
  readonly blocks: readonly ContextBlock[];
  readonly meetings: readonly MeetingSpan[];
  /** Calls too short to be a meeting. */
  readonly briefCaptures: readonly BriefCapture[];
  /** By the begin of the slice. */
  readonly sliceKeywords: ReadonlyMap<number, SliceKeywords>;
  readonly sliceMs: number;
  /** The tag cloud of the current selection, which the right panel fills. */
  keywords: readonly DayKeyword[];
}

/** Every legend of a draw, with one colour per work context across all of them. */
export interface LegendModel
  extends Pick<
    SharedDayColours,
    'work' | 'sessions' | 'files' | 'resolver' | 'contextBySessionWorkspace' | 'freeColours'
  > {
  /** The contexts of the foreground windows. */
  readonly contexts: ContextLegend;
  /** The applications, in a palette of their own. */
  readonly windows: WindowLegend;
  readonly fileForest: FileForest;
  /** Longest connected first. */
  readonly wifi: { readonly entries: readonly WifiLegendEntry[] };
  readonly wifiBlocks: readonly WifiBlock[];
  /** The machines of the day, this one first. */
  readonly daySources: readonly DaySource[];
  /** Empty on a day of one machine. */
  readonly sources: { readonly entries: readonly SourceLegendRow[] };
}

export function buildDayModel(day: UiDay): DayModel {
  const { signals, fromMs, toMs, nowMs } = day;
  const { contexts, keywordsBySlice } = day.dayContext;
  const columns = buildDayWorkspaceColumns(day, { contexts });
  const { windowContexts, ...shared } = shareDayColours(columns.colourInput);
  const wifiBlocks = buildWifiBlocks(signals, fromMs, toMs, nowMs);
  const { sliceMs } = keywordsBySlice;
  return {
    legend: {
      ...shared,
      contexts: windowContexts,
      windows: buildWindowLegend(signals, fromMs, toMs),
      fileForest: columns.fileForest,
      wifi: { entries: buildWifiLegend(wifiBlocks) },
      wifiBlocks,
      daySources: columns.machines,
      sources: { entries: buildSourceLegend(day) },
    },
    blocks: columns.blocks,
    meetings: columns.meetings,
    briefCaptures: briefMeetingCaptures({ signals, fromMs, toMs, nowMs }),
    sliceKeywords: unpackSliceKeywords(keywordsBySlice),
    sliceMs: Number.isFinite(sliceMs) && sliceMs > 0 ? sliceMs : SLICE_MS,
    keywords: [],
  };
}
