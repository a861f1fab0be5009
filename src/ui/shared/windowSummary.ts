import { isRedacted } from '../../shared/attribution/attrSignal.js';
import { spansDuration, unionSpans } from '../../shared/attribution/spans.js';
import type { UiDay, UiSignal } from '../../shared/bridge/day.js';
import { windowLegendKey } from '../../shared/day/legend.js';
import { mergeRanges, type TimeRange } from '../../shared/day/rangeSelection.js';
import { collator } from '../../shared/i18n/texts.js';
import { readString } from './readString.js';

// Which titles and applications were in front. Every time is that of a union: what was recorded twice counts once.

export const MAX_APP_TITLES = 8;
export const MAX_WINDOW_TITLES = 200;
/** The one entry of all windows that an exclusion rule blanked. */
export const REDACTED_APP_KEY = 'redacted:';

/** Whether a window counts during a search. */
export type WindowMatch = (signal: UiSignal) => boolean;

/** The part of a window's time that lies in one selected range, or in the day. */
export interface WindowPiece extends TimeRange {
  readonly app: string;
  readonly title: string;
  readonly redacted: boolean;
  /** The index of that range. */
  readonly range: number;
}

export interface WindowTitleRow {
  readonly title: string;
  readonly ms: number;
  /** The application that showed it longest. */
  readonly app: string;
  readonly spans: readonly TimeRange[];
}

export interface AppRow {
  /** The key of its legend entry, or `REDACTED_APP_KEY`. */
  readonly key: string;
  readonly app: string;
  readonly redacted: boolean;
  readonly ms: number;
  readonly titles: readonly WindowTitleRow[];
  /** The titles beyond the cap. */
  readonly moreTitles: number;
  readonly spans: readonly TimeRange[];
}

export interface AppSummary {
  readonly rows: readonly AppRow[];
  readonly totalMs: number;
  readonly switches: number;
  readonly firstMs: number | null;
  readonly lastMs: number | null;
}

export interface WindowTitleSummary {
  readonly rows: readonly WindowTitleRow[];
  /** The titles beyond the cap. */
  readonly more: number;
  /** The time of the windows that have a title. */
  readonly totalMs: number;
  /** The applications with a title, in the order of their whole time. */
  readonly apps: readonly string[];
}

interface Group {
  readonly name: string;
  readonly pieces: readonly WindowPiece[];
  readonly spans: readonly TimeRange[];
  readonly ms: number;
}

/** The windows of a selection, or of the day without one. With a `match`, blanked windows count nowhere. */
export function windowPieces(
  { signals, fromMs, toMs, nowMs }: Pick<UiDay, 'signals' | 'fromMs' | 'toMs' | 'nowMs'>,
  selection: readonly TimeRange[],
  match?: WindowMatch,
): WindowPiece[] {
  const merged = mergeRanges(selection);
  const ranges = merged.length > 0 ? merged : [{ beginMs: fromMs, endMs: toMs }];
  const pieces: WindowPiece[] = [];
  for (const signal of signals) {
    if (signal.type !== 'window.active') continue;
    const redacted = isRedacted(signal);
    if (match && (redacted || !match(signal))) continue;
    const app = windowLegendKey(signal.data['ProcessName']);
    const title = readString(signal.data, 'WindowTitle');
    for (const [range, bounds] of ranges.entries()) {
      const beginMs = Math.max(signal.beginMs, fromMs, bounds.beginMs);
      const endMs = Math.min(signal.endMs ?? nowMs, toMs, bounds.endMs);
      if (endMs > beginMs) pieces.push({ beginMs, endMs, app, title, redacted, range });
    }
  }
  return pieces;
}

export function buildAppSummary(pieces: readonly WindowPiece[], maxTitles = MAX_APP_TITLES): AppSummary {
  const rows = groupByTime(pieces, appKey).map(({ name: key, pieces: own, spans, ms }): AppRow => {
    const redacted = key === REDACTED_APP_KEY;
    const titles = titleRows(own.filter(isTitled));
    const listed = titles.slice(0, maxTitles);
    const moreTitles = titles.length - listed.length;
    return { key, app: redacted ? '' : key, redacted, ms, titles: listed, moreTitles, spans };
  });
  const all = unionSpans(pieces);
  return {
    rows: rows.sort((a, b) => b.ms - a.ms || Number(a.redacted) - Number(b.redacted)),
    totalMs: spansDuration(all),
    switches: countSwitches(pieces),
    firstMs: all[0]?.beginMs ?? null,
    lastMs: all.at(-1)?.endMs ?? null,
  };
}

export function buildWindowTitleSummary(
  pieces: readonly WindowPiece[],
  maxRows = MAX_WINDOW_TITLES,
): WindowTitleSummary {
  const titled = pieces.filter(isTitled);
  const titles = titleRows(titled);
  const rows = titles.slice(0, maxRows);
  const apps = groupByTime(pieces, appKey).filter((group) => group.pieces.some(isTitled));
  return {
    rows,
    more: titles.length - rows.length,
    totalMs: spansDuration(titled),
    apps: apps.map(({ name }) => name),
  };
}

function appKey({ app, redacted }: WindowPiece): string {
  return redacted ? REDACTED_APP_KEY : app;
}

function isTitled({ title, redacted }: WindowPiece): boolean {
  return title !== '' && !redacted;
}

function titleRows(pieces: readonly WindowPiece[]): WindowTitleRow[] {
  return groupByTime(pieces, ({ title }) => title).map(({ name, pieces: own, spans, ms }) => {
    const firstApp = own[0]?.app ?? '';
    const isOfOneApp = own.every(({ app }) => app === firstApp);
    return { title: name, ms, spans, app: isOfOneApp ? firstApp : (groupByTime(own, appKey)[0]?.name ?? '') };
  });
}

/** The longest first, then by name. */
function groupByTime(pieces: readonly WindowPiece[], nameOf: (piece: WindowPiece) => string): Group[] {
  const { compare } = collator();
  return [...Map.groupBy(pieces, nameOf)]
    .map(([name, own]) => ({ name, pieces: own, spans: unionSpans(own), ms: spansDuration(own) }))
    .sort((a, b) => b.ms - a.ms || compare(a.name, b.name));
}

/** Nobody saw what happened in the gap between two selected ranges: a change across it is no switch. */
function countSwitches(pieces: readonly WindowPiece[]): number {
  const ordered = pieces.toSorted((a, b) => a.beginMs - b.beginMs || a.endMs - b.endMs);
  return ordered.filter((piece, index) => {
    const before = ordered[index - 1];
    return before?.range === piece.range && appKey(before) !== appKey(piece);
  }).length;
}
