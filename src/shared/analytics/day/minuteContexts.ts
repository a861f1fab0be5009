import type { MeetingSpan } from '../../attribution/meetings.js';
import { MINUTE_MS } from '../../base/time.js';
import { TICKET_TOKEN_PREFIX, TITLE_TOKEN_PREFIX } from '../../booking/evidenceSources.js';
import type { MinuteEvidence } from '../../booking/minuteEvidence.js';
import { compareUnits } from '../../day/compareText.js';
import { sumBy } from '../amounts.js';
import { ANALYTICS_FOCUS_MIN_MS, ANALYTICS_UNASSIGNED_KEY } from '../constants.js';
import type { ContextRun, FocusBlock } from '../dayAnalytics.js';

/** How many minutes in a row another context has to lead before it has taken over. */
export const CONTEXT_SWITCH_MIN_MINUTES = 3;

/** How many foreign minutes in a row a focus block survives. */
export const FOCUS_GAP_MINUTES = 2;

/** What one minute of a day was spent on. */
export interface MinuteContext {
  readonly present: boolean;
  /** By context key; they add up to 1 in a present minute. */
  readonly shares: readonly (readonly [key: string, share: number])[];
  /** The leading context; empty for none. */
  readonly dominant: string;
}

const ABSENT: MinuteContext = { present: false, shares: [], dominant: '' };
const UNASSIGNED: MinuteContext = { present: true, shares: [[ANALYTICS_UNASSIGNED_KEY, 1]], dominant: '' };

/** Shares each minute among the contexts that its evidence names. A minute in a call belongs to the call alone. */
export function minuteContexts(
  evidence: readonly MinuteEvidence[],
  calls: readonly MeetingSpan[],
  fromMs: number,
): MinuteContext[] {
  const callOfMinute = longestCalls(calls, fromMs);
  return evidence.map(({ present, tokens }, index) => {
    if (!present) return ABSENT;
    const call = callOfMinute.get(index);
    if (call !== undefined) return { present, shares: [[call.key, 1]], dominant: call.key };
    const weights = [...tokens]
      .filter(([token, weight]) => weight > 0 && isContextToken(token))
      .sort((a, b) => b[1] - a[1] || compareUnits(a[0], b[0]));
    if (weights[0] === undefined) return UNASSIGNED;
    const total = sumBy(weights, ([, weight]) => weight);
    return { present, shares: weights.map(([key, weight]) => [key, weight / total]), dominant: weights[0][0] };
  });
}

/** By minute index, the call with the most time in it. */
function longestCalls(calls: readonly MeetingSpan[], fromMs: number) {
  const longest = new Map<number, { readonly key: string; readonly ms: number }>();
  for (const { beginMs, endMs, key } of calls) {
    for (let index = Math.floor((beginMs - fromMs) / MINUTE_MS); fromMs + index * MINUTE_MS < endMs; index += 1) {
      const minuteMs = fromMs + index * MINUTE_MS;
      const ms = Math.min(endMs, minuteMs + MINUTE_MS) - Math.max(beginMs, minuteMs);
      if (ms > (longest.get(index)?.ms ?? 0)) longest.set(index, { key, ms });
    }
  }
  return longest;
}

function isContextToken(token: string): boolean {
  return !token.startsWith(TICKET_TOKEN_PREFIX) && !token.startsWith(TITLE_TOKEN_PREFIX);
}

/** How often another context took over. Absence interrupts nothing, and a short excursion is no switch. */
export function countContextSwitches(minutes: readonly MinuteContext[]): number {
  let switches = 0;
  let held = '';
  let run = { key: '', length: 0 };
  for (const { present, dominant } of minutes) {
    if (!present) continue;
    run = { key: dominant, length: dominant === run.key ? run.length + 1 : 1 };
    if (dominant === '' || dominant === held || run.length < CONTEXT_SWITCH_MIN_MINUTES) continue;
    if (held !== '') switches += 1;
    held = dominant;
  }
  return switches;
}

/** Minutes of one context, as indexes. */
interface Stretch {
  readonly key: string;
  readonly first: number;
  last: number;
}

export function findFocusBlocks(minutes: readonly MinuteContext[], fromMs: number, toMs: number): FocusBlock[] {
  const blocks: Stretch[] = [];
  let current = null as Stretch | null;
  /** The other context that has led the last minutes. */
  let pending = null as Stretch | null;
  for (const [index, { dominant: key }] of minutes.entries()) {
    if (current?.key === key) {
      current.last = index;
      pending = null;
      continue;
    }
    if (key === '') pending = null;
    else if (pending?.key === key) pending.last = index;
    else pending = { key, first: index, last: index };
    // A context that takes over has led for longer than the gap lasts, so the gap decides for both.
    if (current === null || index - current.last > FOCUS_GAP_MINUTES) {
      current = pending;
      pending = null;
      if (current !== null) blocks.push(current);
    }
  }
  return blocks
    .map((block) => toRun(block, fromMs, toMs))
    .filter(({ beginMs, endMs }) => endMs - beginMs >= ANALYTICS_FOCUS_MIN_MS);
}

export function findContextRuns(minutes: readonly MinuteContext[], fromMs: number, toMs: number): ContextRun[] {
  const runs: Stretch[] = [];
  for (const [index, { present, dominant }] of minutes.entries()) {
    if (!present) continue;
    const key = dominant || ANALYTICS_UNASSIGNED_KEY;
    const run = runs.at(-1);
    if (run?.key === key && run.last === index - 1) run.last = index;
    else runs.push({ key, first: index, last: index });
  }
  return runs.map((run) => toRun(run, fromMs, toMs));
}

function toRun({ key, first, last }: Stretch, fromMs: number, toMs: number): ContextRun {
  return {
    beginMs: fromMs + first * MINUTE_MS,
    endMs: Math.min(toMs, fromMs + (last + 1) * MINUTE_MS),
    contextKey: key,
  };
}
