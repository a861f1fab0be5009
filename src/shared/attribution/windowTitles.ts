import { appFamily, normalizeAppName, PRODUCT_SUFFIXES } from './appFamily.js';
import type { Absent } from './attrSignal.js';

// Other programs choose these titles, at any length, and every row of a day goes through here. So separators and
// brackets are found first and their neighbours looked at then: a pattern that begins with optional blanks would start
// over at each of fifty thousand blanks.

const DASHES = /[-–—]/g;

/** The characters with which an application separates its own name from the rest of a title. */
const SUFFIX_SEPARATORS: readonly string[] = ['-', '–', '—', '|'];

const VS_PRODUCT = 'microsoft visual studio';
const TEAMS_PRODUCT = 'microsoft teams';

/** The navigation targets of Teams: titles of the application itself, not of a meeting. */
const TEAMS_HUBS: ReadonlySet<string> = new Set([
  'chat',
  'chats',
  'aktivität',
  'aktivitaet',
  'activity',
  'kalender',
  'calendar',
  'dateien',
  'files',
  'teams',
  'anrufe',
  'calls',
  'communities',
  'apps',
  'aufgaben',
  'tasks',
  'einstellungen',
  'settings',
  'suche',
  'search',
  'store',
  'hilfe',
  'help',
  'whiteboard',
  'onenote',
]);

/** What Teams writes in front of the meeting's name while a call is shrunk to its small window. */
const TEAMS_VIEW_PREFIXES: readonly string[] = ['meeting compact view'];

const BROWSER_PROFILE = /(?:work|personal|persönlich|privat|profile [0-9]+)$/i;
const OTHER_TABS = /(?:and [0-9]+ more (?:pages?|tabs?)|und [0-9]+ weitere (?:seiten?|registerkarten?))$/i;
const ZERO_WIDTH_SPACES = /\u200b/g;

/** The solution or folder that the title of an IDE names; empty for every other application. */
export function workspaceNameFromTitle(
  processName: string | Absent,
  windowTitle: string | Absent,
  fileName?: string | Absent,
): string {
  const title = (windowTitle ?? '').trim();
  if (title === '') return '';
  switch (appFamily(processName, fileName)) {
    case 'vs':
      return visualStudioSolution(title);
    case 'vscode':
      return vsCodeFolder(title);
    default:
      return '';
  }
}

/** The solution of a Visual Studio title, with or without a document in front. */
export function visualStudioSolution(title: string): string {
  const segments = titleSegments(title);
  const product = segments.findIndex((segment) => stripStateSuffix(segment).toLowerCase() === VS_PRODUCT);
  return stripStateSuffix(segments[product - 1] ?? '');
}

/** The folder of a VS Code title; empty when only a file is open. */
export function vsCodeFolder(title: string): string {
  const segments = titleSegments(title);
  const product = segments.findIndex((segment) =>
    PRODUCT_SUFFIXES.vscode.includes(stripStateSuffix(segment).toLowerCase()),
  );
  // With one segment in front of the product, that one is the file.
  if (product < 2) return '';
  const unmarked = (segments[product - 1] ?? '').replace(/^[●•*]\s*/, '');
  return stripStateSuffix(unmarked);
}

/** The name of the meeting in a Teams title, whole; empty when the title is that of the application itself. */
export function teamsMeetingName(title: string | Absent): string {
  const parts = (title ?? '').split('|').map((part) => part.trim());
  if (parts.length < 2 || parts.pop()?.toLowerCase() !== TEAMS_PRODUCT) return '';
  // The signed-in account and the organisation are the same in every window and would name every meeting.
  if (parts.length > 1 && parts.at(-1)?.includes('@')) {
    parts.pop();
    if (parts.length > 1) parts.pop();
  }
  if (parts.length > 1 && TEAMS_VIEW_PREFIXES.includes(parts[0]?.toLowerCase() ?? '')) parts.shift();
  const subject = parts.join(' | ').trim();
  return TEAMS_HUBS.has(subject.toLowerCase()) ? '' : subject;
}

/** A title without the application's own name at its end, for texts in which that name says nothing. */
export function stripAppSuffix(windowTitle: string | Absent, processName: string | Absent): string {
  const title = withoutZeroWidthSpaces(windowTitle ?? '').trim();
  const base = stripStateSuffix(title);
  const lowerBase = base.toLowerCase();
  for (const product of [...PRODUCT_SUFFIXES[appFamily(processName)], normalizeAppName(processName)]) {
    if (product === '' || !lowerBase.endsWith(product)) continue;
    const withSeparator = base.slice(0, -product.length).trimEnd();
    if (!SUFFIX_SEPARATORS.includes(withSeparator.at(-1) ?? '')) continue;
    const beforeSeparator = withSeparator.slice(0, -1);
    const rest = beforeSeparator.trimEnd();
    // Without a blank in front of the separator it is a hyphenated word, not an appended name.
    if (rest !== '' && rest !== beforeSeparator) return rest;
  }
  return title;
}

/** A title without what a browser writes between that of the page and its own name: the other tabs and the profile. */
export function stripBrowserState(title: string): string {
  return withoutOtherTabs(withoutProfile(title));
}

/** A browser puts them into its own product name. */
export function withoutZeroWidthSpaces(title: string): string {
  return title.replace(ZERO_WIDTH_SPACES, '');
}

/** Null for a text that does not end in a blank. */
export function withoutBlanksAtEnd(text: string): string | null {
  const trimmed = text.trimEnd();
  return trimmed === text ? null : trimmed;
}

/**
 * The parts of a text between separators that have a blank on each side, trimmed. The blanks belong to the separator,
 * so one that follows at once starts the next part.
 */
export function splitAtSpaced(text: string, separators: RegExp): string[] {
  const parts: string[] = [];
  let begin = 0;
  for (const { index } of text.matchAll(separators)) {
    if (!isBlank(text[index - 1]) || !isBlank(text[index + 1])) continue;
    const part = text.slice(begin, index).trim();
    if (part === '' && parts.length > 0) continue;
    parts.push(part);
    begin = index + 1;
  }
  parts.push(text.slice(begin).trim());
  return parts;
}

/** Removes the profile of a browser window, such as " - Work". */
function withoutProfile(title: string): string {
  const begin = title.search(BROWSER_PROFILE);
  const separated = begin === -1 ? null : withoutBlanksAtEnd(title.slice(0, begin));
  if (!separated?.endsWith('-')) return title;
  return withoutBlanksAtEnd(separated.slice(0, -1)) ?? title;
}

/** Removes the count of a browser's other tabs, such as " and 3 more pages". */
function withoutOtherTabs(title: string): string {
  const begin = title.search(OTHER_TABS);
  return (begin === -1 ? null : withoutBlanksAtEnd(title.slice(0, begin))) ?? title;
}

function titleSegments(title: string): string[] {
  return splitAtSpaced(title, DASHES).filter((segment) => segment !== '');
}

/** Drops the states at the end of a title, such as "(Debugging) [Administrator]". Their words differ by language. */
function stripStateSuffix(title: string): string {
  let text = title.trim();
  while (text.endsWith(')') || text.endsWith(']')) {
    let open = text.length - 2;
    while (open >= 0 && !'()[]'.includes(text.charAt(open))) open -= 1;
    if (text[open] !== '(' && text[open] !== '[') break;
    text = text.slice(0, open).trimEnd();
  }
  return text;
}

function isBlank(character: string | undefined): boolean {
  return character !== undefined && /\s/.test(character);
}
