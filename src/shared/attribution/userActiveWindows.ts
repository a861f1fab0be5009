import type { Absent, AttrSession } from './attrSignal.js';

/** Reading and typing time credited before a prompt. */
export const DEFAULT_LEAD_MS = 5 * 60_000;
/** Time credited after a prompt. */
export const DEFAULT_TAIL_MS = 60_000;
/** A gap this short between two windows is no break. */
export const DEFAULT_MERGE_GAP_MS = 3 * 60_000;

export interface UserActiveOptions {
  readonly leadMs?: number;
  readonly tailMs?: number;
  readonly mergeGapMs?: number;
  /** No window begins or ends before it. */
  readonly clampBeginMs?: number;
  /** No window begins or ends after it. */
  readonly clampEndMs?: number;
}

/** A stretch in which the user worked inside an agent session. */
export interface UserActiveWindow {
  readonly beginMs: number;
  readonly endMs: number;
  /** How many prompts it holds. */
  readonly prompts: number;
}

/**
 * The user's own time in an agent session: around each prompt, the reading of the last answer, the typing and a moment
 * after it. The blocks of a session say only when the agent was busy. Sorted, without overlaps, empty for a session in
 * which the agent worked alone.
 *
 * Clamping comes before merging and drops no prompt; for exact time inside a range, cut the unclamped windows.
 */
export function userActiveWindows(
  session: Pick<AttrSession, 'prompts' | 'turnEnds'> | Absent,
  options: UserActiveOptions = {},
): UserActiveWindow[] {
  const leadMs = Math.max(0, options.leadMs ?? DEFAULT_LEAD_MS);
  const tailMs = Math.max(0, options.tailMs ?? DEFAULT_TAIL_MS);
  const mergeGapMs = Math.max(0, options.mergeGapMs ?? DEFAULT_MERGE_GAP_MS);
  const earliest = finiteOr(options.clampBeginMs, Number.NEGATIVE_INFINITY);
  const latest = finiteOr(options.clampEndMs, Number.POSITIVE_INFINITY);
  const clamp = (atMs: number) => Math.min(latest, Math.max(earliest, atMs));

  const turnEnds = finiteNumbers(session?.turnEnds);
  const windows: { beginMs: number; endMs: number; prompts: number }[] = [];
  for (const [i, prompt] of finiteNumbers(session?.prompts)
    .sort((a, b) => a - b)
    .entries()) {
    // During the previous turn the agent was working, not the user.
    const previousTurnEnd = (i > 0 ? turnEnds[i - 1] : undefined) ?? Number.NEGATIVE_INFINITY;
    const beginMs = clamp(Math.min(prompt, Math.max(prompt - leadMs, previousTurnEnd)));
    const endMs = clamp(prompt + tailMs);
    const last = windows.at(-1);
    if (last !== undefined && beginMs - last.endMs <= mergeGapMs) {
      last.endMs = Math.max(last.endMs, endMs);
      last.prompts += 1;
    } else {
      windows.push({ beginMs, endMs, prompts: 1 });
    }
  }
  return windows;
}

function finiteNumbers(values: readonly number[] | Absent): number[] {
  return Array.isArray(values) ? values.filter(Number.isFinite) : [];
}

function finiteOr(value: number | undefined, fallback: number): number {
  return value !== undefined && Number.isFinite(value) ? value : fallback;
}
