import { errorText } from '../base/text.js';
import { UNKNOWN_KEY } from '../booking/minuteLabels.js';
import { isPlainObject } from '../model/validation.js';
import { BRAIN_UNKNOWN_ID, type BrainCandidate } from './candidates.js';
import { dayClock, parseClock } from './dayClock.js';
import { withoutThinking } from './messages.js';

const MAX_REASONS = 3;
const UNSTATED_CONFIDENCE = 0.5;

/** One block of a model's answer, as it was read. */
export interface BrainBlock {
  readonly beginMs: number;
  readonly endMs: number;
  readonly key: string;
  readonly candidateId: string;
  readonly description: string;
  readonly confidence: number;
  readonly why: readonly string[];
}

export interface ReadAnswer {
  /** In time order and free of overlaps. */
  readonly blocks: readonly BrainBlock[];
  /** One English sentence for whatever was dropped or moved. */
  readonly problems: readonly string[];
}

interface Day {
  readonly dayStartMs: number;
  readonly dayEndMs: number;
}

/** Reads strictly: what the model got wrong is told, and never thrown. */
export function parseBrainAnswer(answer: string, candidates: readonly BrainCandidate[], day: Day): ReadAnswer {
  let entries: unknown;
  try {
    entries = jsonOf(answer)['blocks'];
  } catch (error) {
    return { blocks: [], problems: [`unreadable answer: ${errorText(error)}`] };
  }
  if (!Array.isArray(entries)) return { blocks: [], problems: ['the answer has no "blocks" array'] };

  const read = entries.map((entry) => readBlock(isPlainObject(entry) ? entry : {}, candidates, day));
  const defects = read.flatMap((block, index) => (typeof block === 'string' ? `block ${index + 1}: ${block}` : []));
  const { blocks, problems } = withoutOverlaps(
    read.filter((block) => typeof block !== 'string'),
    day,
  );
  return { blocks, problems: [...defects, ...problems] };
}

function jsonOf(answer: string): Readonly<Record<string, unknown>> {
  const whole = withoutThinking(answer);
  const [, fenced = '', behindFence] = whole.split('```', 3);
  const text = behindFence === undefined ? whole : fenced;
  const [first, last] = [text.indexOf('{'), text.lastIndexOf('}')];
  if (first === -1 || last < first) throw new Error('the answer holds no JSON object');
  return JSON.parse(text.slice(first, last + 1));
}

/** The block, or what is wrong with it. */
function readBlock(
  { start, end, candidate, description, confidence, why }: Readonly<Record<string, unknown>>,
  candidates: readonly BrainCandidate[],
  { dayStartMs, dayEndMs }: Day,
): BrainBlock | string {
  const beginMs = parseClock(start, dayStartMs);
  const endMs = parseClock(end, dayStartMs);
  if (beginMs === null || endMs === null || endMs > dayEndMs) {
    return `times ${asGiven(start)}-${asGiven(end)} are not on the day`;
  }
  if (endMs <= beginMs) return 'ends before it starts';
  const candidateId = trimmed(candidate);
  const key = candidateId === BRAIN_UNKNOWN_ID ? UNKNOWN_KEY : candidates.find(({ id }) => id === candidateId)?.key;
  if (key === undefined) return `"${candidateId}" is not a candidate`;
  const isStated = typeof confidence === 'number' && Number.isFinite(confidence);
  return {
    beginMs,
    endMs,
    key,
    candidateId,
    description: trimmed(description),
    confidence: isStated ? Math.min(1, Math.max(0, confidence)) : UNSTATED_CONFIDENCE,
    why: Array.isArray(why) ? why.filter((reason) => typeof reason === 'string').slice(0, MAX_REASONS) : [],
  };
}

function withoutOverlaps(read: readonly BrainBlock[], { dayStartMs }: Day): ReadAnswer {
  const clock = (atMs: number) => dayClock(atMs, dayStartMs);
  const blocks: BrainBlock[] = [];
  const problems: string[] = [];
  for (const block of read.toSorted((a, b) => a.beginMs - b.beginMs || a.endMs - b.endMs)) {
    const freeFromMs = blocks.at(-1)?.endMs ?? dayStartMs;
    if (block.endMs <= freeFromMs) {
      problems.push(`${clock(block.beginMs)}-${clock(block.endMs)}: inside an earlier block`);
      continue;
    }
    if (block.beginMs < freeFromMs) problems.push(`${clock(block.beginMs)}: overlaps, moved to ${clock(freeFromMs)}`);
    blocks.push({ ...block, beginMs: Math.max(block.beginMs, freeFromMs) });
  }
  return { blocks, problems };
}

function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

function asGiven(value: unknown): string {
  return typeof value === 'string' ? value : (JSON.stringify(value) ?? '?');
}
