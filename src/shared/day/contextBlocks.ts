import type { Absent } from '../attribution/attrSignal.js';
import type { WindowContext } from '../attribution/windowContext.js';
import { MINUTE_MS } from '../base/time.js';
import { type ContextLegend, colourContexts } from './legend.js';

/** The smallest unit that the booking grid shows. */
export const SLICE_MINUTES = 5;
/** The foreground time that a slice needs before it belongs to any context: a glance is not five minutes of work. */
export const MIN_SLICE_FOREGROUND_MS = 60_000;
export const MAX_BLOCK_TITLES = 3;
/** Application key of redacted segments: their time is counted, never named. */
export const REDACTED_APP_KEY = '__redacted';

/** A foreground segment with the context that was derived for it. An open one has no duration here. */
export interface ContextSegment {
  readonly beginMs: number;
  readonly endMs: number | null;
  readonly context: WindowContext;
  /** What the time is counted under: the process name or `REDACTED_APP_KEY`. */
  readonly appKey?: string;
  readonly appLabel?: string;
  readonly title?: string;
}

/** What is really behind a span, whichever context it belongs to. */
export interface ContextSpanSummary {
  /** Net foreground time of all applications. */
  readonly foregroundMs: number;
  /** The part of it that belonged to the context. */
  readonly contextMs: number;
  /** Most time first. */
  readonly apps: readonly { readonly key: string; readonly label: string; readonly ms: number }[];
  /** The context's window titles that were in front longest. */
  readonly titles: readonly { readonly title: string; readonly ms: number }[];
  readonly segmentCount: number;
}

/** Neighbouring slices of the day that one context won. */
export interface ContextBlock extends ContextSpanSummary {
  readonly beginMs: number;
  readonly endMs: number;
  readonly contextKey: string;
  readonly label: string;
  readonly kind: WindowContext['kind'];
}

export interface ContextBlockOptions {
  /** The local midnight from which the slices count. */
  readonly dayStartMs: number;
  readonly fromMs?: number;
  readonly toMs?: number;
  readonly sliceMinutes?: number;
  readonly minSliceForegroundMs?: number;
}

interface ClippedSegment extends ContextSegment {
  readonly endMs: number;
}

/**
 * The day in blocks that can be booked: every slice goes to the context with the most foreground time in it, and a
 * single foreign or empty slice between two of one context is absorbed.
 */
export function buildContextBlocks(
  segments: readonly (ContextSegment | Absent)[],
  options: ContextBlockOptions,
): ContextBlock[] {
  const dayStartMs = finiteOr(options.dayStartMs, 0);
  const fromMs = finiteOr(options.fromMs, Number.NEGATIVE_INFINITY);
  const toMs = finiteOr(options.toMs, Number.POSITIVE_INFINITY);
  const sliceMs = Math.max(1, Math.floor(options.sliceMinutes ?? SLICE_MINUTES)) * MINUTE_MS;
  const minForegroundMs = Math.max(0, options.minSliceForegroundMs ?? MIN_SLICE_FOREGROUND_MS);

  const contextByKey = new Map<string, WindowContext>();
  for (const segment of segments) {
    if (segment?.context && !contextByKey.has(segment.context.key)) {
      contextByKey.set(segment.context.key, segment.context);
    }
  }
  const inside = clipSegments(segments, fromMs, toMs);
  const slices = foregroundBySlice(inside, dayStartMs, sliceMs);
  const indexes = [...slices.keys()].sort((a, b) => a - b);
  const firstIndex = indexes[0] ?? 0;
  const winners: (string | null)[] = [];
  for (let i = firstIndex; i <= (indexes.at(-1) ?? -1); i += 1) {
    winners.push(sliceWinner(slices.get(i), minForegroundMs));
  }
  absorbSingleSlices(winners);

  const blocks: ContextBlock[] = [];
  for (const { winner, begin, end } of runsOf(winners)) {
    const context = winner === null ? undefined : contextByKey.get(winner);
    if (!context) continue;
    const beginMs = dayStartMs + (firstIndex + begin) * sliceMs;
    const endMs = dayStartMs + (firstIndex + end) * sliceMs;
    blocks.push({
      beginMs,
      endMs,
      contextKey: context.key,
      label: context.label,
      kind: context.kind,
      ...summarizeContextSpan(inside, beginMs, endMs, context.key),
    });
  }
  return blocks;
}

/** Counts what was in front during a span. Nothing is scaled, so a block and a part of it always add up. */
export function summarizeContextSpan(
  segments: readonly (ContextSegment | Absent)[],
  beginMs: number,
  endMs: number,
  contextKey: string,
): ContextSpanSummary {
  const apps = new Map<string, { key: string; label: string; ms: number }>();
  const titles = new Map<string, { title: string; ms: number }>();
  let foregroundMs = 0;
  let contextMs = 0;
  const inside = clipSegments(segments, beginMs, endMs);
  for (const segment of inside) {
    const ms = segment.endMs - segment.beginMs;
    foregroundMs += ms;
    const key = segment.appKey ?? '';
    const app = apps.get(key);
    if (app) app.ms += ms;
    else apps.set(key, { key, label: segment.appLabel ?? '', ms });
    if (segment.context.key !== contextKey) continue;
    contextMs += ms;
    if (!segment.title) continue;
    const title = titles.get(segment.title);
    if (title) title.ms += ms;
    else titles.set(segment.title, { title: segment.title, ms });
  }
  return {
    foregroundMs,
    contextMs,
    apps: [...apps.values()].sort((a, b) => b.ms - a.ms),
    titles: [...titles.values()].sort((a, b) => b.ms - a.ms).slice(0, MAX_BLOCK_TITLES),
    segmentCount: inside.length,
  };
}

/** The contexts of the blocks, longest first: the longest keeps the colour that it has on every other day. */
export function buildContextLegend(blocks: readonly ContextBlock[]): ContextLegend {
  const contexts = new Map<string, { key: string; label: string; kind: ContextBlock['kind']; durationMs: number }>();
  for (const { contextKey: key, label, kind, foregroundMs } of blocks) {
    const context = contexts.get(key);
    if (context) context.durationMs += foregroundMs;
    else contexts.set(key, { key, label, kind, durationMs: foregroundMs });
  }
  return colourContexts([...contexts.values()].sort((a, b) => b.durationMs - a.durationMs));
}

/** The parts of the segments inside a span, in time order. */
function clipSegments(segments: readonly (ContextSegment | Absent)[], fromMs: number, toMs: number): ClippedSegment[] {
  const clipped: ClippedSegment[] = [];
  for (const segment of segments) {
    if (!segment?.context) continue;
    const beginMs = Math.max(segment.beginMs, fromMs);
    const endMs = Math.min(finiteOr(segment.endMs, segment.beginMs), toMs);
    if (Number.isFinite(segment.beginMs) && endMs > beginMs) clipped.push({ ...segment, beginMs, endMs });
  }
  return clipped.sort((a, b) => a.beginMs - b.beginMs || a.endMs - b.endMs);
}

/** Per slice the foreground time of every context, in the order in which the contexts entered the slice. */
function foregroundBySlice(
  segments: readonly ClippedSegment[],
  dayStartMs: number,
  sliceMs: number,
): Map<number, Map<string, number>> {
  const slices = new Map<number, Map<string, number>>();
  for (const { beginMs, endMs, context } of segments) {
    const last = Math.floor((endMs - 1 - dayStartMs) / sliceMs);
    for (let i = Math.floor((beginMs - dayStartMs) / sliceMs); i <= last; i += 1) {
      const sliceBeginMs = dayStartMs + i * sliceMs;
      const ms = Math.min(endMs, sliceBeginMs + sliceMs) - Math.max(beginMs, sliceBeginMs);
      const slice = slices.get(i) ?? new Map<string, number>();
      slices.set(i, slice.set(context.key, (slice.get(context.key) ?? 0) + ms));
    }
  }
  return slices;
}

/** The context with the most time; of equals the one that came first. Null for a slice with too little time. */
function sliceWinner(slice: ReadonlyMap<string, number> | undefined, minForegroundMs: number): string | null {
  let winner: string | null = null;
  let mostMs = 0;
  let totalMs = 0;
  for (const [key, ms] of slice ?? []) {
    totalMs += ms;
    if (ms <= mostMs) continue;
    winner = key;
    mostMs = ms;
  }
  return totalMs < minForegroundMs ? null : winner;
}

/** Works from left to right on its own replacements, so that slices in alternation become one block. */
function absorbSingleSlices(winners: (string | null)[]): void {
  for (let i = 1; i < winners.length - 1; i += 1) {
    const before = winners[i - 1] ?? null;
    if (before !== null && winners[i + 1] === before) winners[i] = before;
  }
}

/** Equal neighbours as one run from `begin` up to, not including, `end`. */
function runsOf(winners: readonly (string | null)[]): { winner: string | null; begin: number; end: number }[] {
  const runs: { winner: string | null; begin: number; end: number }[] = [];
  for (const [index, winner] of winners.entries()) {
    const last = runs.at(-1);
    if (last && last.winner === winner) last.end = index + 1;
    else runs.push({ winner, begin: index, end: index + 1 });
  }
  return runs;
}

function finiteOr(value: number | Absent, fallback: number): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : fallback;
}
