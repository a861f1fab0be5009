import { type Absent, type AttrSignal, textField } from './attrSignal.js';
import {
  isBrowserApp,
  looksLikeBrowserMeeting,
  MEETING_FAMILY_LABEL,
  type MeetingFamily,
  meetingFamily,
  slackChat,
} from './callNames.js';
import type { SeenWindow } from './foreground.js';
import {
  huddleMeeting,
  type MeetingContext,
  meetingOfApp,
  namedMeeting,
  UNNAMED_MEETING,
  WEB_CALL,
} from './meetingContext.js';
import type { Span } from './spans.js';

/** Who held the microphone: a redacted application, nobody known, a meeting application, a browser, another one. */
type CaptureKind = 'geschwaerzt' | 'unbekannt' | 'app' | 'browser' | 'andere';

/** One recorded use of the microphone, whole, whatever the range. */
export interface RecordedCapture extends Span {
  /** The row had no end. */
  readonly open: boolean;
  readonly processName: string;
  readonly kind: CaptureKind;
  /** Set for the kind `app`. */
  readonly family: MeetingFamily;
}

export interface CaptureMeeting {
  readonly family: MeetingFamily;
  /** What the application is called. A package's name is nothing a user reads. */
  readonly appLabel: string;
  /** Null for an application that holds no meetings. */
  readonly meeting: MeetingContext | null;
}

/** How many window titles a meeting reports. */
export const MEETING_TITLE_MAX = 6;

export interface MeetingTitle {
  readonly title: string;
  /** How long it was in front. */
  readonly ms: number;
}

/** The microphone captures by begin. One without an end runs to `nowMs` and is left out when there is none. */
export function recordedCaptures(
  signals: readonly (AttrSignal | Absent)[],
  nowMs: number | undefined,
): RecordedCapture[] {
  const captures: RecordedCapture[] = [];
  for (const signal of signals) {
    if (signal?.type !== 'audio.capture' || !Number.isFinite(signal.beginMs)) continue;
    const { beginMs } = signal;
    const open = !isFiniteNumber(signal.endMs);
    const endMs = [signal.endMs, nowMs].find(isFiniteNumber) ?? beginMs;
    if (endMs <= beginMs) continue;
    const processName = textField(signal, 'ProcessName');
    captures.push({ beginMs, endMs, open, processName, ...identify(signal, processName) });
  }
  return captures.sort((a, b) => a.beginMs - b.beginMs);
}

/** The meeting that a capture stands for, named by the windows seen meanwhile. */
export function meetingOfCapture(capture: RecordedCapture, windows: readonly SeenWindow[]): CaptureMeeting {
  switch (capture.kind) {
    case 'app':
      return appMeeting(capture.family, windows);
    case 'browser':
      return { family: '', appLabel: capture.processName, meeting: browserMeeting(windows) };
    case 'unbekannt': {
      const app = longest(windows.filter(({ family }) => family !== ''));
      return app === undefined
        ? { family: '', appLabel: '', meeting: UNNAMED_MEETING }
        : appMeeting(app.family, windows);
    }
    case 'andere':
      return { family: '', appLabel: capture.processName, meeting: null };
    case 'geschwaerzt':
      return { family: '', appLabel: '', meeting: null };
  }
}

/** The few windows that give a call the same name by their titles as all of them do: the longest of each sort. */
export function namingWindows(windows: readonly SeenWindow[]): SeenWindow[] {
  const bySort = new Map<string, SeenWindow>();
  for (const window of windows.toSorted(byPosition)) {
    const { family, isBrowser, title, callName } = window;
    const sort = [family, isBrowser && looksLikeBrowserMeeting(title), callName.name !== ''].join();
    if (window.ms > (bySort.get(sort)?.ms ?? -1)) bySort.set(sort, window);
  }
  return [...bySort.values()].sort(byPosition);
}

function byPosition(a: SeenWindow, b: SeenWindow): number {
  return a.position - b.position;
}

/** The titles of the meeting's own application, longest in front first. */
export function meetingTitles(
  capture: RecordedCapture,
  family: MeetingFamily,
  windows: readonly SeenWindow[],
): MeetingTitle[] {
  const titles = new Map<string, number>();
  for (const window of windows) {
    const isOwn =
      capture.kind === 'browser' ? window.isBrowser : family === '' ? window.family !== '' : window.family === family;
    if (isOwn && window.title !== '') titles.set(window.title, (titles.get(window.title) ?? 0) + window.ms);
  }
  return [...titles]
    .map(([title, ms]) => ({ title, ms }))
    .sort((a, b) => b.ms - a.ms)
    .slice(0, MEETING_TITLE_MAX);
}

function identify(signal: AttrSignal, processName: string): Pick<RecordedCapture, 'kind' | 'family'> {
  if (processName === 'redacted') return { kind: 'geschwaerzt', family: '' };
  if (processName === '') return { kind: 'unbekannt', family: '' };
  const fileName = textField(signal, 'FileName');
  const packageId = textField(signal, 'packageId');
  const family = meetingFamily(processName, fileName, packageId);
  if (family !== '') return { kind: 'app', family };
  return { kind: isBrowserApp(processName, fileName, packageId) ? 'browser' : 'andere', family };
}

/** Only windows of the application itself can name its call. */
function appMeeting(family: MeetingFamily, windows: readonly SeenWindow[]): CaptureMeeting {
  const appLabel = MEETING_FAMILY_LABEL[family];
  const own = windows.filter((window) => window.family === family);
  const named = longest(own.filter(({ callName }) => callName.name !== ''))?.callName;
  if (named !== undefined) {
    const meeting = named.huddle ? huddleMeeting(named.name, 'fenster') : namedMeeting(named.name);
    return { family, appLabel, meeting };
  }
  const chat = family === 'slack' ? openSlackChat(own) : undefined;
  return { family, appLabel, meeting: chat ? huddleMeeting(chat, 'chat') : meetingOfApp(family, appLabel) };
}

/**
 * The conversation that stood open longest, one whose huddle was running before all others. The windows of a huddle
 * have no title of their own, so this is the last resort for its name.
 */
function openSlackChat(windows: readonly SeenWindow[]): string | undefined {
  const chats = new Map<string, { readonly name: string; marked: boolean; ms: number }>();
  for (const { title, ms } of windows) {
    const chat = slackChat(title);
    if (chat === null) continue;
    const known = chats.get(chat.name.toLowerCase());
    if (known === undefined) {
      chats.set(chat.name.toLowerCase(), { ...chat, ms });
    } else {
      known.marked ||= chat.marked;
      known.ms += ms;
    }
  }
  const all = [...chats.values()];
  return (longest(all.filter(({ marked }) => marked)) ?? longest(all))?.name;
}

/** A browser is in a meeting only when a tab says so; any browser's tab may. */
function browserMeeting(windows: readonly SeenWindow[]): MeetingContext {
  const hinted = windows.filter(({ isBrowser, title }) => isBrowser && looksLikeBrowserMeeting(title));
  if (hinted.length === 0) return WEB_CALL;
  const named = longest(hinted.filter(({ callName }) => callName.name !== ''))?.callName;
  return named === undefined ? UNNAMED_MEETING : namedMeeting(named.name);
}

/** The first of those with the most time. */
function longest<T extends { readonly ms: number }>(items: readonly T[]): T | undefined {
  return items.reduce<T | undefined>(
    (best, item) => (best === undefined || item.ms > best.ms ? item : best),
    undefined,
  );
}

function isFiniteNumber(value: number | Absent): value is number {
  return Number.isFinite(value);
}
