import { MINUTE_MS } from '../base/time.js';
import { collator } from '../i18n/texts.js';
import type { TimeRange } from './rangeSelection.js';

/** A call, or a topic whose whole day is shorter than this, is easily forgotten. */
export const SHORT_MS = 900_000;
/** A context with less time is no topic of the day. */
export const MIN_TOPIC_MS = 60_000;
/** Work before this hour of the day is early, at or after the other late; both by the local clock. */
export const EARLY_HOUR = 7;
export const LATE_HOUR = 19;
/** The most evidence chips of a topic, the commits included. */
export const MAX_EVIDENCE = 4;

export interface DaySummaryInput {
  readonly dayStartMs: number;
  /** With the labels that the window shows. */
  readonly contexts: readonly { readonly key: string; readonly label: string; readonly kind: string }[];
  /** Fractional minutes by context key, those without a context under `unassignedKey`. */
  readonly contextMinutes: ReadonlyMap<string, number>;
  readonly unassignedKey: string;
  /** The present minutes as runs of one dominant context. */
  readonly runs: readonly ContextRun[];
  readonly commitsByContext: ReadonlyMap<string, number>;
  readonly meetings: readonly (TimeRange & { readonly label: string; readonly app: string })[];
  readonly commits: readonly SummaryCommit[];
  /** The agent sessions with a block on the day. */
  readonly sessions: readonly { readonly key: string | null; readonly label: string; readonly agent: string }[];
  /** The leading window title of a context. */
  readonly titles: ReadonlyMap<string, string>;
}

export interface ContextRun extends TimeRange {
  readonly contextKey: string;
}

export interface SummaryCommit {
  readonly atMs: number;
  /** Context of the work tree. */
  readonly key: string | null;
  readonly repo: string;
  readonly message: string;
}

/** A day in numbers: what it was about, and what is the first to be forgotten when it is booked. */
export interface DaySummary {
  /** Longest first. */
  readonly topics: readonly SummaryTopic[];
  readonly assignedMs: number;
  readonly unassignedMs: number;
  readonly unassignedRanges: readonly TimeRange[];
  readonly band: readonly BandPiece[];
  /** In time order. */
  readonly forgotten: readonly ForgottenItem[];
  readonly forgottenMs: number;
  /** Every meeting of the day, however long. */
  readonly callCount: number;
}

export interface SummaryTopic {
  readonly key: string;
  readonly label: string;
  readonly kind: string;
  readonly ms: number;
  readonly ranges: readonly TimeRange[];
  readonly commits: number;
  readonly sessions: number;
  readonly evidence: readonly string[];
}

/** A stretch of the day and its topic; null for time without one. */
export interface BandPiece extends TimeRange {
  readonly key: string | null;
}

export interface ForgottenItem {
  readonly kind: 'call' | 'short' | 'commit' | 'early' | 'late';
  /** Infinite for a short topic that never led a minute: it has no time of its own and goes last. */
  readonly atMs: number;
  /** 0 for a commit. */
  readonly ms: number;
  /** The call, the topic or the repository. */
  readonly what: string;
  /** The call's application or the commit's message. */
  readonly detail: string;
  readonly key: string | null;
}

export function buildDaySummary(input: DaySummaryInput): DaySummary {
  const runs = input.runs.toSorted((a, b) => a.beginMs - b.beginMs);
  const topics = summaryTopics(input, runs);
  const meetings = input.meetings.filter(({ beginMs, endMs }) => endMs > beginMs);
  const calls = meetings.filter(({ beginMs, endMs }) => endMs - beginMs < SHORT_MS);
  const shortTopics = topics.filter(({ ms }) => ms < SHORT_MS);
  const longTopics = topics.filter(({ ms }) => ms >= SHORT_MS);
  const earlyEndMs = new Date(input.dayStartMs).setHours(EARLY_HOUR);
  const lateBeginMs = new Date(input.dayStartMs).setHours(LATE_HOUR);

  const forgotten: ForgottenItem[] = [
    ...calls.map(({ beginMs, endMs, label, app }) => ({
      kind: 'call' as const,
      atMs: beginMs,
      ms: endMs - beginMs,
      what: label,
      detail: app,
      key: null,
    })),
    ...shortTopics
      // The call already names the topic that it was about.
      .filter(({ ranges }) => !ranges.some((range) => calls.some((call) => overlaps(range, call))))
      .map(({ key, label, ms, ranges }) => ({
        kind: 'short' as const,
        atMs: ranges[0]?.beginMs ?? Number.POSITIVE_INFINITY,
        ms,
        what: label,
        detail: '',
        key,
      })),
    ...commitsInPassing(input, runs, new Set(shortTopics.map(({ key }) => key))),
    ...workOutside('early', longTopics, Number.NEGATIVE_INFINITY, earlyEndMs),
    ...workOutside('late', longTopics, lateBeginMs, Number.POSITIVE_INFINITY),
  ];
  return {
    topics,
    assignedMs: sumMs(topics),
    unassignedMs: (input.contextMinutes.get(input.unassignedKey) ?? 0) * MINUTE_MS,
    unassignedRanges: rangesOf(runs, input.unassignedKey),
    band: runs.map(({ beginMs, endMs, contextKey }) => ({
      beginMs,
      endMs,
      key: contextKey === input.unassignedKey ? null : contextKey,
    })),
    forgotten: forgotten.sort((a, b) => a.atMs - b.atMs),
    forgottenMs: sumMs(forgotten),
    callCount: meetings.length,
  };
}

/** The topic that an easily forgotten thing belongs to: its own, else the one of its moment. */
export function forgottenTopic(summary: DaySummary, item: ForgottenItem): string | null {
  if (summary.topics.some(({ key }) => key === item.key)) return item.key;
  return summary.band.find((piece) => contains(piece, item.atMs))?.key ?? null;
}

export function contains(range: TimeRange, atMs: number): boolean {
  return range.beginMs <= atMs && atMs < range.endMs;
}

export function sumMs(items: readonly { readonly ms: number }[]): number {
  return items.reduce((sum, { ms }) => sum + ms, 0);
}

/** The order of topics: longest first, equals by name. */
export function compareTopics(a: SummaryTopic, b: SummaryTopic): number {
  return b.ms - a.ms || collator().compare(a.label, b.label);
}

function summaryTopics(input: DaySummaryInput, runs: readonly ContextRun[]): SummaryTopic[] {
  const contextByKey = new Map(input.contexts.map((context) => [context.key, context]));
  const topics: SummaryTopic[] = [];
  for (const [key, minutes] of input.contextMinutes) {
    const ms = minutes * MINUTE_MS;
    if (key === input.unassignedKey || ms < MIN_TOPIC_MS) continue;
    const sessions = input.sessions.filter((session) => session.key === key);
    const commits = input.commitsByContext.get(key) ?? 0;
    const chips = sessions.filter(({ label }) => label !== '').map(({ agent, label }) => `${agent}: ${label}`);
    const title = input.titles.get(key);
    if (title) chips.push(title);
    topics.push({
      key,
      label: contextByKey.get(key)?.label ?? key,
      kind: contextByKey.get(key)?.kind ?? 'workspace',
      ms,
      ranges: rangesOf(runs, key),
      commits,
      sessions: sessions.length,
      // The number of commits takes the place of one chip.
      evidence: [...new Set(chips)].slice(0, commits > 0 ? MAX_EVIDENCE - 1 : MAX_EVIDENCE),
    });
  }
  return topics.sort(compareTopics);
}

function rangesOf(runs: readonly ContextRun[], key: string): TimeRange[] {
  return runs.filter((run) => run.contextKey === key).map(({ beginMs, endMs }) => ({ beginMs, endMs }));
}

/** Commits made while something else was worked on, one per repository. */
function commitsInPassing(
  input: DaySummaryInput,
  runs: readonly ContextRun[],
  shortTopicKeys: ReadonlySet<string>,
): ForgottenItem[] {
  const itemByRepo = new Map<string, ForgottenItem>();
  for (const { atMs, key, repo, message } of input.commits.toSorted((a, b) => a.atMs - b.atMs)) {
    const run = runs.find((candidate) => contains(candidate, atMs));
    if (!run || run.contextKey === input.unassignedKey || run.contextKey === key) continue;
    if (itemByRepo.has(repo) || (key !== null && shortTopicKeys.has(key))) continue;
    itemByRepo.set(repo, { kind: 'commit', atMs, ms: 0, what: repo, detail: message, key });
  }
  return [...itemByRepo.values()];
}

/** One item per topic that was worked on inside the bounds, with only the time inside them. */
function workOutside(
  kind: 'early' | 'late',
  topics: readonly SummaryTopic[],
  fromMs: number,
  toMs: number,
): ForgottenItem[] {
  return topics.flatMap(({ key, label, ranges }) => {
    const parts = ranges
      .map(({ beginMs, endMs }) => ({ beginMs: Math.max(beginMs, fromMs), endMs: Math.min(endMs, toMs) }))
      .filter(({ beginMs, endMs }) => endMs > beginMs);
    const [first] = parts;
    if (!first) return [];
    const ms = parts.reduce((sum, { beginMs, endMs }) => sum + endMs - beginMs, 0);
    return [{ kind, atMs: first.beginMs, ms, what: label, detail: '', key }];
  });
}

function overlaps(a: TimeRange, b: TimeRange): boolean {
  return a.beginMs < b.endMs && b.beginMs < a.endMs;
}
