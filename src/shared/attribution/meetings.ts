import { compareUnits } from '../day/compareText.js';
import { normalizeAppName } from './appFamily.js';
import type { Absent, AttrSignal } from './attrSignal.js';
import {
  type MeetingTitle,
  meetingOfCapture,
  meetingTitles,
  namingWindows,
  type RecordedCapture,
  recordedCaptures,
} from './captureMeeting.js';
import { clipSpan, type Foreground, readForeground, type SeenWindow } from './foreground.js';
import type { TitleSource } from './meetingContext.js';
import type { Span } from './spans.js';

// During a call the user often types notes in an editor, and every other signal points there. The microphone alone
// tells that it was a meeting.

/**
 * The longest break inside one call. Muting, another device or a lost poll cut a capture into pieces up to about a
 * minute apart.
 */
export const MEETING_GAP_MS = 120_000;

/** A meeting application takes the microphone for a few seconds at its start and when it rings. */
export const MEETING_SPAN_MIN_MS = 30_000;

export interface MeetingInput {
  /** In any order; only windows and microphone captures are read. */
  readonly signals: readonly (AttrSignal | Absent)[];
  /** The range may be infinite. */
  readonly fromMs: number;
  readonly toMs: number;
  /** Where a capture without an end ends. Without it such a capture is left out. */
  readonly nowMs?: number;
  /** The longest break inside one call, `MEETING_GAP_MS` unless given. `micSpans` does not read it. */
  readonly gapMs?: number;
}

/** One use of the microphone inside the range, with the meeting it stands for. */
export interface MicSpan extends Span {
  readonly open: boolean;
  readonly processName: string;
  readonly appLabel: string;
  readonly meeting: { readonly key: string; readonly label: string } | null;
}

/** One call inside the range. */
export interface MeetingSpan extends Span {
  /** The call is still running. */
  readonly open: boolean;
  /** What its application is called; may be empty. */
  readonly app: string;
  readonly key: string;
  readonly label: string;
  readonly fullLabel: string;
  readonly titleSource: TitleSource;
  /** The titles of its application's windows, longest in front first. */
  readonly titles: readonly MeetingTitle[];
}

/** A call too short to be a meeting. */
export interface BriefCapture extends Span {
  readonly app: string;
}

interface MergedCall {
  readonly beginMs: number;
  endMs: number;
  open: boolean;
  /** The capture that names the call. */
  longest: RecordedCapture;
  readonly members: RecordedCapture[];
  /** What names it up to `seenUntilMs`. A call may have a thousand pieces: each must not look through all before it. */
  naming: readonly SeenWindow[];
  seenUntilMs: number;
}

/** Every capture of the range with the meeting it stands for, by begin. */
export function micSpans({ signals, fromMs, toMs, nowMs }: MeetingInput): MicSpan[] {
  const captures = recordedCaptures(signals, nowMs);
  if (captures.length === 0) return [];
  const foreground = readForeground(signals, fromMs, toMs);
  const brief = new Set(
    mergedCalls(captures, MEETING_GAP_MS, foreground)
      .filter(isBrief)
      .flatMap((call) => call.members),
  );
  return captures.flatMap((capture) => {
    const span = clipSpan(capture.beginMs, capture.endMs, fromMs, toMs);
    if (span === null) return [];
    const { appLabel, meeting } = meetingOfCapture(capture, foreground.during(span));
    return {
      ...span,
      open: capture.open,
      processName: capture.processName,
      appLabel,
      meeting: meeting === null || brief.has(capture) ? null : { key: meeting.key, label: meeting.label },
    };
  });
}

/** The meetings of the range, one per call, by begin and key. */
export function meetingSpansForDay(input: MeetingInput): MeetingSpan[] {
  return callsInRange(input)
    .flatMap(({ call, span, windows }) => {
      const { family, appLabel, meeting } = meetingOfCapture(call.longest, windows);
      if (isBrief(call) || meeting === null) return [];
      return {
        ...span,
        open: call.open,
        app: appLabel,
        key: meeting.key,
        label: meeting.label,
        fullLabel: meeting.fullLabel ?? meeting.label,
        titleSource: meeting.titleSource,
        titles: meetingTitles(call.longest, family, windows),
      };
    })
    .sort((a, b) => a.beginMs - b.beginMs || compareUnits(a.key, b.key));
}

/** The calls of the range that were too short to be meetings, by begin. */
export function briefMeetingCaptures(input: MeetingInput): BriefCapture[] {
  return callsInRange(input)
    .filter(({ call }) => isBrief(call))
    .map(({ call, span, windows }) => ({ ...span, app: meetingOfCapture(call.longest, windows).appLabel }))
    .sort((a, b) => a.beginMs - b.beginMs);
}

function callsInRange({ signals, fromMs, toMs, nowMs, gapMs }: MeetingInput) {
  const captures = recordedCaptures(signals, nowMs);
  if (captures.length === 0) return [];
  const foreground = readForeground(signals, fromMs, toMs);
  const longestGapMs = gapMs !== undefined && Number.isFinite(gapMs) ? Math.max(0, gapMs) : MEETING_GAP_MS;
  return mergedCalls(captures, longestGapMs, foreground).flatMap((call) => {
    const span = clipSpan(call.beginMs, call.endMs, fromMs, toMs);
    return span === null ? [] : { call, span, windows: foreground.during(span) };
  });
}

/** A call is judged as recorded, not by its part inside the range. */
function isBrief(call: MergedCall): boolean {
  return lengthOf(call) < MEETING_SPAN_MIN_MS;
}

/** The calls of each application, the applications in the order of their first capture. */
function mergedCalls(captures: readonly RecordedCapture[], gapMs: number, foreground: Foreground): MergedCall[] {
  const groups = new Map<string, RecordedCapture[]>();
  for (const capture of captures) {
    const key = callGroup(capture);
    if (key === null) continue;
    const group = groups.get(key);
    if (group === undefined) groups.set(key, [capture]);
    else group.push(capture);
  }
  return [...groups.values()].flatMap((group) => mergeCaptures(group, gapMs, foreground));
}

function callGroup({ kind, family, processName }: RecordedCapture): string | null {
  switch (kind) {
    case 'app':
      return `app:${family}`;
    case 'browser':
      return `browser:${normalizeAppName(processName)}`;
    case 'unbekannt':
      return 'unbekannt';
    default:
      return null;
  }
}

function mergeCaptures(captures: readonly RecordedCapture[], gapMs: number, foreground: Foreground): MergedCall[] {
  const calls: MergedCall[] = [];
  for (const capture of captures) {
    const call = calls.at(-1);
    if (call === undefined || capture.beginMs - call.endMs > gapMs || namedDifferently(call, capture, foreground)) {
      const { beginMs, endMs, open } = capture;
      calls.push({ beginMs, endMs, open, longest: capture, members: [capture], naming: [], seenUntilMs: beginMs });
      continue;
    }
    if (capture.endMs >= call.endMs) {
      call.endMs = capture.endMs;
      call.open = capture.open;
    }
    if (lengthOf(capture) > lengthOf(call.longest)) call.longest = capture;
    call.members.push(capture);
  }
  return calls;
}

function lengthOf({ beginMs, endMs }: Span): number {
  return endMs - beginMs;
}

/** Two meetings held back to back stay two when windows name both of them, and differently. */
function namedDifferently(call: MergedCall, capture: RecordedCapture, foreground: Foreground): boolean {
  const next = meetingOfCapture(capture, foreground.during(capture)).meeting;
  if (next?.titleSource !== 'fenster') return false;
  call.naming = namingWindows([...call.naming, ...foreground.during(call, call.seenUntilMs)]);
  call.seenUntilMs = call.endMs;
  const previous = meetingOfCapture(call.longest, call.naming).meeting;
  return previous?.titleSource === 'fenster' && previous.key !== next.key;
}
