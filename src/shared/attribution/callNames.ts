import {
  appFamily,
  executableName,
  normalizeAppName,
  packagedBaseName,
  packagedNameMentions,
  packagedNames,
  TEAMS_NAMES,
} from './appFamily.js';
import type { Absent } from './attrSignal.js';
import { lastPathSegment } from './paths.js';
import { splitAtSpaced, stripBrowserState, teamsMeetingName, withoutZeroWidthSpaces } from './windowTitles.js';

/** The meeting application; empty for an application that is none. */
export type MeetingFamily = 'teams' | 'slack' | 'zoom' | 'webex' | 'discord' | '';

export const MEETING_FAMILY_LABEL: Readonly<Record<MeetingFamily, string>> = {
  teams: 'Teams',
  slack: 'Slack',
  zoom: 'Zoom',
  webex: 'Webex',
  discord: 'Discord',
  '': '',
};

/** Product names, executables and package names side by side: windows and the microphone name one application apart. */
const MEETING_FAMILY_BY_NAME: ReadonlyMap<string, MeetingFamily> = new Map<string, MeetingFamily>([
  ...TEAMS_NAMES.map((name) => [name, 'teams'] as const),
  ['slack', 'slack'],
  ['91750d7e.slack', 'slack'],
  ['zoom', 'zoom'],
  ['zoom.us', 'zoom'],
  ['zoommtg', 'zoom'],
  ['zoom workplace', 'zoom'],
  ['cpthost', 'zoom'],
  ['webex', 'webex'],
  ['webexmta', 'webex'],
  ['ciscowebexstart', 'webex'],
  ['cisco webex meetings', 'webex'],
  ['discord', 'discord'],
  ['discordptb', 'discord'],
  ['discordcanary', 'discord'],
]);

/** The products a packaged name may carry behind a publisher that the table does not list; the first wins. */
const MEETING_FAMILY_HINTS: readonly MeetingFamily[] = ['teams', 'slack', 'zoom', 'webex', 'discord'];

/**
 * The browsers that `appFamily` does not know. It must not learn them: their windows would change their contexts, and
 * with them the colours of recorded days.
 */
export const MORE_BROWSERS: readonly string[] = [
  'firefox-esr',
  'chromium',
  'google chrome for testing',
  'brave',
  'brave browser',
  'opera',
  'vivaldi',
  'vivaldi-bin',
  'safari',
  'arc',
  'iexplore',
];

const SEGMENT_SEPARATOR = /[-–—|]/g;

/** Product names that may end the title of a meeting's window and never name the meeting. */
const PRODUCT_TAILS: ReadonlySet<string> = new Set([
  'microsoft teams',
  'teams',
  'slack',
  'zoom',
  'zoom workplace',
  'zoom meeting',
  'webex',
  'cisco webex meetings',
  'discord',
  'google chrome',
  'chrome',
  'microsoft edge',
  'edge',
  'mozilla firefox',
  'firefox',
  ...MORE_BROWSERS,
]);

const MAX_PRODUCT_TAILS = 4;

/** Titles that are the application or a placeholder of it, never a name. */
const GENERIC_TITLES: ReadonlySet<string> = new Set([
  'besprechung',
  'meeting',
  'zoom meeting',
  'zoom besprechung',
  'huddle',
  'anruf',
  'call',
  'videoanruf',
  'video call',
  'neue besprechung',
  'new meeting',
  'transparent window',
  'electron',
  'slack',
  'slack huddle',
  'huddles',
  'mini player',
  'shared screen',
  'bildschirmfreigabe',
  'screen sharing',
]);

/** Views of Slack whose title has the shape of a conversation's. */
const SLACK_VIEWS: ReadonlySet<string> = new Set([
  'home',
  'activity',
  'later',
  'threads',
  'dms',
  'direct messages',
  'mentions & reactions',
  'saved items',
  'files',
  'canvases',
  'lists',
  'search',
  'drafts & sent',
  'people',
  'channels',
  'apps',
  'unreads',
  'all unreads',
  'startseite',
  'aktivitäten',
  'später',
  'direktnachrichten',
  'dateien',
  'suche',
  'entwürfe & gesendet',
  'personen',
  'kanäle',
]);

/** What Slack writes behind the name of a conversation with one person or a few. */
const DIRECT_MESSAGE_KINDS: ReadonlySet<string> = new Set([
  'dm',
  'direct message',
  'group dm',
  'direktnachricht',
  'gruppen-dm',
  'gruppennachricht',
]);

/** A channel or a direct message. */
const CHAT_TITLE = /^[#@]/;

/** The microphone that Slack appends to the conversation whose huddle is running. */
const HUDDLE_MARK = /[\u{1F3A4}\u{1F399}]\uFE0F?$/u;

const HUDDLE_TITLE = /^huddle(?:\s*:\s*|\s+(?:in|mit|with)\s+|\s+)(\S.*)$/is;

const BROWSER_MEETING_HINT = /google\s*meet|\bmeet\b|teams|\bzoom\b|webex|whereby|jitsi|gather/i;

/** The name that one window title gives a call. */
export interface TitleName {
  /** Empty for none. */
  readonly name: string;
  /** Whether it is the name of a Slack huddle. */
  readonly huddle: boolean;
}

export const NO_NAME: TitleName = { name: '', huddle: false };

/** The conversation of a Slack chat window. */
export interface SlackChat {
  readonly name: string;
  /** Whether its huddle was running. */
  readonly marked: boolean;
}

export function meetingFamily(
  processName: string | Absent,
  fileName?: string | Absent,
  packageId?: string | Absent,
): MeetingFamily {
  const packaged = packagedNames(processName, packageId);
  const names = [
    normalizeAppName(processName),
    executableName(fileName),
    packagedBaseName(lastPathSegment(fileName)),
    ...packaged,
  ];
  for (const name of names) {
    const family = MEETING_FAMILY_BY_NAME.get(name);
    if (family !== undefined) return family;
  }
  for (const name of packaged) {
    const family = MEETING_FAMILY_HINTS.find((product) => packagedNameMentions(name, product));
    if (family !== undefined) return family;
  }
  return '';
}

export function isBrowserApp(
  processName: string | Absent,
  fileName?: string | Absent,
  packageId?: string | Absent,
): boolean {
  return (
    appFamily(processName, fileName, packageId) === 'browser' ||
    [normalizeAppName(processName), executableName(fileName)].some((name) => MORE_BROWSERS.includes(name))
  );
}

/** Whether the title of a browser tab speaks of a meeting product. */
export function looksLikeBrowserMeeting(title: string): boolean {
  return BROWSER_MEETING_HINT.test(title);
}

/** The name that a window gives the call it belongs to. An open chat never names one. */
export function nameOfTitle(
  processName: string | Absent,
  windowTitle: string | Absent,
  fileName?: string | Absent,
  packageId?: string | Absent,
): TitleName {
  const title = withoutZeroWidthSpaces(windowTitle ?? '').trim();
  if (title === '') return NO_NAME;
  // Dropping "Microsoft Teams" as a product's name would turn the application's own tabs into meetings.
  if (appFamily(processName, fileName, packageId) === 'teams') return { name: teamsMeetingName(title), huddle: false };
  if (CHAT_TITLE.test(title)) return NO_NAME;

  const family = meetingFamily(processName, fileName, packageId);
  let name = stripProductTails(splitHuddleMark(title).text);
  // A meeting product may have named itself in front of what the browser tells.
  if (isBrowserApp(processName, fileName, packageId)) name = stripProductTails(stripBrowserState(name));
  if (family === 'slack') {
    const huddle = slackHuddleName(name);
    if (huddle !== '') return { name: huddle, huddle: true };
    if (slackChatParts(title) !== null) return NO_NAME;
  }
  return isPlaceholderTitle(name, family) ? NO_NAME : { name, huddle: false };
}

/** The conversation of a Slack window; null for a view of the application or any other window. */
export function slackChat(title: string): SlackChat | null {
  const parts = slackChatParts(title);
  if (parts === null) return null;
  const name = conversationName(parts[0] ?? '');
  if (name === '#' || SLACK_VIEWS.has(name.toLowerCase()) || isPlaceholderTitle(name, 'slack')) return null;
  return { name, marked: splitHuddleMark(title).marked };
}

/** The segments of a title with the shape of a Slack conversation; views of Slack have the same shape. */
function slackChatParts(title: string): string[] | null {
  const { text } = splitHuddleMark(title);
  const parts = splitAtSpaced(text, SEGMENT_SEPARATOR).filter((part) => part !== '');
  const isConversation = parts.length >= 3 && parts.at(-1)?.toLowerCase() === 'slack';
  return isConversation || CHAT_TITLE.test(text) ? parts : null;
}

/** The huddle that a title names itself. */
function slackHuddleName(title: string): string {
  const [segment = ''] = splitAtSpaced(title, SEGMENT_SEPARATOR);
  const name = conversationName(HUDDLE_TITLE.exec(segment)?.[1] ?? '');
  return name === '#' || isPlaceholderTitle(name, 'slack') ? '' : name;
}

/** The conversation in the first segment of a Slack title: "ops (Channel)" is "#ops". */
function conversationName(segment: string): string {
  const text = segment.trim();
  if (text.startsWith('@')) return text.slice(1).trim();
  const open = text.lastIndexOf('(');
  const kind = text.slice(open + 1, -1);
  const base = text.slice(0, Math.max(0, open)).trimEnd();
  if (!text.endsWith(')') || base === '' || kind === '' || kind.includes(')')) return text;
  const lowerKind = kind.trim().toLowerCase();
  if (lowerKind.includes('channel') || lowerKind.includes('kanal')) return base.startsWith('#') ? base : `#${base}`;
  return DIRECT_MESSAGE_KINDS.has(lowerKind) ? base : text;
}

function stripProductTails(title: string): string {
  let text = title.trim();
  for (let i = 0; i < MAX_PRODUCT_TAILS; i += 1) {
    const segments = splitAtSpaced(text, SEGMENT_SEPARATOR);
    if (segments.length < 2 || !PRODUCT_TAILS.has(segments.at(-1)?.toLowerCase() ?? '')) break;
    text = segments.slice(0, -1).join(' - ').trim();
  }
  return text;
}

function isPlaceholderTitle(title: string, family: MeetingFamily): boolean {
  const name = title.trim().toLowerCase();
  return name === '' || GENERIC_TITLES.has(name) || name === MEETING_FAMILY_LABEL[family].toLowerCase();
}

function splitHuddleMark(title: string): { text: string; marked: boolean } {
  const trimmed = title.trim();
  const text = trimmed.replace(HUDDLE_MARK, '').trim();
  return { text, marked: text !== trimmed };
}
