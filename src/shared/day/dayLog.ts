import { type BandPiece, contains, type DaySummary, type ForgottenItem } from './daySummary.js';
import type { TimeRange } from './rangeSelection.js';

/** A shorter gap between two runs of one topic stays inside one block. */
export const MERGE_GAP_MS = 600_000;
/** A run of something else up to this long interrupts a block instead of ending it. */
export const INTERRUPTION_MS = 300_000;

/** One entry of a day from top to bottom: a break, a forgotten thing outside every block, or a block. */
export type DayLogRow<Block> =
  | { readonly kind: 'away'; readonly beginMs: number; readonly endMs: number }
  | { readonly kind: 'item'; readonly item: ForgottenItem }
  | { readonly kind: 'block'; readonly block: Block };

export interface DayLogBlock extends BandPiece {
  /** The runs of its topic. */
  readonly ms: number;
  /** The gaps between them. */
  readonly gapMs: number;
  readonly interruptions: readonly BandPiece[];
  readonly forgotten: readonly ForgottenItem[];
}

/** The band of a summary as rows: runs of one topic joined across short gaps and interruptions. */
export function buildDayLog(summary: DaySummary): DayLogRow<DayLogBlock>[] {
  const band = summary.band.toSorted((a, b) => a.beginMs - b.beginMs);
  const blocks: {
    beginMs: number;
    endMs: number;
    key: string | null;
    ms: number;
    gapMs: number;
    interruptions: BandPiece[];
  }[] = [];
  for (const [index, piece] of band.entries()) {
    const block = blocks.at(-1);
    const next = band[index + 1];
    const lengthMs = piece.endMs - piece.beginMs;
    const continues = block !== undefined && block.key !== null && piece.beginMs - block.endMs < MERGE_GAP_MS;
    const interrupts =
      lengthMs <= INTERRUPTION_MS &&
      next !== undefined &&
      next.key === block?.key &&
      next.beginMs - piece.endMs < MERGE_GAP_MS;
    if (!continues || (piece.key !== block.key && !interrupts)) {
      blocks.push({ ...piece, ms: lengthMs, gapMs: 0, interruptions: [] });
      continue;
    }
    block.gapMs += Math.max(0, piece.beginMs - block.endMs);
    block.endMs = Math.max(block.endMs, piece.endMs);
    if (piece.key === block.key) block.ms += lengthMs;
    else block.interruptions.push(piece);
  }
  return layOutLog(blocks, summary.forgotten, MERGE_GAP_MS);
}

/** Puts every forgotten thing into the block of its moment, and the breaks and the other things between the blocks. */
export function layOutLog<Block extends TimeRange>(
  blocks: readonly Block[],
  forgotten: readonly ForgottenItem[],
  breakMs: number,
): DayLogRow<Block & { readonly forgotten: readonly ForgottenItem[] }>[] {
  const blockOf = new Map(forgotten.map((item) => [item, blocks.find((block) => contains(block, item.atMs))]));
  const toRow = (item: ForgottenItem) => ({ kind: 'item' as const, item });
  const rows: DayLogRow<Block & { readonly forgotten: readonly ForgottenItem[] }>[] = [];
  let loose = forgotten.filter((item) => !blockOf.get(item));
  for (const [index, block] of blocks.entries()) {
    const before = blocks[index - 1];
    if (before && block.beginMs - before.endMs >= breakMs) {
      rows.push({ kind: 'away', beginMs: before.endMs, endMs: block.beginMs });
    }
    rows.push(...loose.filter(({ atMs }) => atMs < block.beginMs).map(toRow));
    loose = loose.filter(({ atMs }) => !(atMs < block.beginMs));
    const own = forgotten.filter((item) => blockOf.get(item) === block);
    rows.push({ kind: 'block', block: { ...block, forgotten: own } });
  }
  return [...rows, ...loose.map(toRow)];
}
