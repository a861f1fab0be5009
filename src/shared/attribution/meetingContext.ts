import { shortenLabel } from './workContext.js';

/** Key of a meeting without a name, and the first part of every other meeting's key. */
export const MEETING_KEY = 'besprechung';
export const MEETING_LABEL = 'Besprechung';
/** A call in a browser whose tabs name no meeting product. */
export const WEB_CALL_KEY = 'webanruf';
export const WEB_CALL_LABEL = 'Web-Anruf';

/**
 * Where a meeting's name comes from: a window title, the chat that stood open (a guess), the application alone, or
 * nowhere.
 */
export type TitleSource = 'fenster' | 'chat' | 'app' | 'ohne';

export interface MeetingContext {
  readonly key: string;
  readonly label: string;
  /** The whole label of a named meeting, of which `label` may be cut. */
  readonly fullLabel?: string;
  readonly titleSource: TitleSource;
}

export const UNNAMED_MEETING: MeetingContext = { key: MEETING_KEY, label: MEETING_LABEL, titleSource: 'ohne' };
export const WEB_CALL: MeetingContext = { key: WEB_CALL_KEY, label: WEB_CALL_LABEL, titleSource: 'ohne' };

/** A meeting named by a window. Keys are made from the whole name: a window and the microphone find the same one. */
export function namedMeeting(name: string): MeetingContext {
  return {
    key: `${MEETING_KEY}:${name.toLowerCase()}`,
    ...labels(`${MEETING_LABEL}: ${name}`),
    titleSource: 'fenster',
  };
}

export function huddleMeeting(name: string, titleSource: 'fenster' | 'chat'): MeetingContext {
  return { key: `${MEETING_KEY}:huddle:${name.toLowerCase()}`, ...labels(`Huddle: ${name}`), titleSource };
}

/** A call of a meeting application that no window named. */
export function meetingOfApp(family: string, appLabel: string): MeetingContext {
  return { key: `${MEETING_KEY}:app:${family}`, label: `${MEETING_LABEL} (${appLabel})`, titleSource: 'app' };
}

function labels(text: string): { label: string; fullLabel: string } {
  return { label: shortenLabel(text), fullLabel: text.trim() };
}
