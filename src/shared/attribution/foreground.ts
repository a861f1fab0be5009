import { type Absent, type AttrSignal, isRedacted, textField } from './attrSignal.js';
import { firstIndexWhere } from './bisect.js';
import { isBrowserApp, type MeetingFamily, meetingFamily, NO_NAME, nameOfTitle, type TitleName } from './callNames.js';
import { remembered } from './remembered.js';
import type { Span } from './spans.js';

/** A window as the rules for calls see it. */
export interface CallWindow {
  readonly title: string;
  readonly family: MeetingFamily;
  readonly isBrowser: boolean;
  /** The name that the window gives a call; none for an application that holds no calls. */
  readonly callName: TitleName;
}

export interface SeenWindow extends CallWindow {
  /** How long it was in front. */
  readonly ms: number;
  /** Its place among the recorded rows. */
  readonly position: number;
}

/** The foreground windows of a range, prepared for many questions about spans. */
export interface Foreground {
  /**
   * The windows that were in front during a span, in the order of the recorded rows. With `afterMs` only those that
   * were still there after it.
   */
  during(span: Span, afterMs?: number): SeenWindow[];
}

interface Row {
  readonly signal: AttrSignal;
  /** Its part inside the range. */
  readonly span: Span;
  readonly position: number;
}

/** Redacted windows and rows without an end are left out. */
export function readForeground(signals: readonly (AttrSignal | Absent)[], fromMs: number, toMs: number): Foreground {
  const rows: Row[] = [];
  for (const signal of signals) {
    if (signal?.type !== 'window.active' || isRedacted(signal)) continue;
    const span = clipSpan(signal.beginMs, signal.endMs ?? signal.beginMs, fromMs, toMs);
    if (span !== null) rows.push({ span, signal, position: rows.length });
  }
  rows.sort((a, b) => a.span.beginMs - b.span.beginMs);
  // The latest end up to each row: before the first one that reaches into a span, none does.
  let latestEndMs = Number.NEGATIVE_INFINITY;
  const latestEnds = rows.map(({ span }) => {
    latestEndMs = Math.max(latestEndMs, span.endMs);
    return latestEndMs;
  });
  // Most windows of a day are in front during no call and are never looked at.
  const whole = remembered(({ signal, span, position }: Row) => ({
    ...readWindow(signal),
    position,
    ms: span.endMs - span.beginMs,
  }));

  return {
    during({ beginMs, endMs }, afterMs = beginMs) {
      const first = firstIndexWhere(rows.length, (i) => (latestEnds[i] ?? 0) > afterMs);
      const after = firstIndexWhere(rows.length, (i) => (rows[i]?.span.beginMs ?? 0) >= endMs);
      return rows
        .slice(first, after)
        .filter(({ span }) => span.endMs > afterMs)
        .sort((a, b) => a.position - b.position)
        .map((row) => {
          const ms = Math.min(endMs, row.span.endMs) - Math.max(beginMs, row.span.beginMs);
          const window = whole(row);
          return ms === window.ms ? window : { ...window, ms };
        });
    },
  };
}

/** The part of a span inside a range, or null when there is none. */
export function clipSpan(beginMs: number, endMs: number, fromMs: number, toMs: number): Span | null {
  const begin = Math.max(beginMs, fromMs);
  const end = Math.min(endMs, toMs);
  return end > begin ? { beginMs: begin, endMs: end } : null;
}

function readWindow(signal: AttrSignal): CallWindow {
  const processName = textField(signal, 'ProcessName');
  const fileName = textField(signal, 'FileName');
  const title = textField(signal, 'WindowTitle');
  const family = meetingFamily(processName, fileName);
  const isBrowser = isBrowserApp(processName, fileName);
  const holdsCalls = family !== '' || isBrowser;
  return { title, family, isBrowser, callName: holdsCalls ? nameOfTitle(processName, title, fileName) : NO_NAME };
}
