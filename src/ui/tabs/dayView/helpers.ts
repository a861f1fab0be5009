import type { MeetingSpan } from '../../../shared/attribution/meetings.js';
import type { UiDay, UiSignal } from '../../../shared/bridge/day.js';
import { colourToken } from '../../../shared/colours/palette.js';
import { folderKey } from '../../../shared/day/filePlacement.js';
import type { FolderBlock } from '../../../shared/day/folderBlocks.js';
import { formatClock, formatCounted, formatDuration, formatRange } from '../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../shared/i18n/texts.js';

/** A label and its value in a tooltip. */
export type TooltipField = readonly [label: string, value: string];

/** The column of the Dateien track for blocks of folders without a column of their own. */
export const OTHER_FOLDERS_KEY = '__andere-ordner';

/** Stands where a path would, for a folder of a remote host. */
export const REMOTE_FOLDERS_TITLE = t({ de: 'auf einem entfernten Rechner', en: 'on a remote computer' });

/** Stands where a path would, for files outside every tracked folder. */
export const OUTSIDE_TITLE = t({
  de: 'außerhalb der beobachteten Ordner',
  en: 'outside the watched folders',
});

/** What a window says whose title an exclusion rule withheld. */
export const REDACTED_FIELDS: readonly TooltipField[] = [
  [
    t({ de: 'Hinweis', en: 'Note' }),
    t({
      de: 'Titel und Pfad werden durch eine Ausnahmeregel nicht gespeichert.',
      en: 'An exclusion rule keeps the title and the path from being stored.',
    }),
  ],
];

const MAX_DATA_FIELDS = 12;
const MAX_FIELD_LENGTH = 200;

const SOURCE_WORDS: ReadonlyMap<string, BilingualText> = new Map([
  ['commit', { de: 'Commit-Betreff', en: 'Commit subject' }],
  ['session', { de: 'Session-Titel', en: 'Session title' }],
  ['meeting', { de: 'Besprechungsname', en: 'Meeting name' }],
  ['file', { de: 'Dateipfad', en: 'File path' }],
  ['window', { de: 'Fenstertitel', en: 'Window title' }],
]);

export function byType<Signal extends Pick<UiSignal, 'type'>>(signals: readonly Signal[], type: string): Signal[] {
  return signals.filter((signal) => signal.type === type);
}

/** Tells whether the day is still going on: only there is a now, and a time that has not come yet. */
export function isLiveDay({ nowMs, fromMs, toMs }: Pick<UiDay, 'nowMs' | 'fromMs' | 'toMs'>): boolean {
  return nowMs >= fromMs && nowMs < toMs;
}

/** "08:05–09:20 · 1 h 15 min", or the begin alone. */
export function rangeText(beginMs: number, endMs: number | null): string {
  return endMs === null ? formatClock(beginMs) : `${formatRange(beginMs, endMs)} · ${formatDuration(endMs - beginMs)}`;
}

/** "08:05–08:40", or one time for a file that was saved once. */
export function fileRange(firstMs: number, lastMs: number): string {
  return formatRange(firstMs, lastMs > firstMs ? lastMs : null);
}

/** What a signal recorded, for its tooltip. */
export function dataFields({ data }: Pick<UiSignal, 'data'>): TooltipField[] {
  return Object.entries(data ?? {})
    .filter(([, value]) => value !== null && value !== undefined && value !== '')
    .slice(0, MAX_DATA_FIELDS)
    .map(([key, value]) => {
      const text = typeof value === 'object' ? JSON.stringify(value) : String(value);
      return [key, text.slice(0, MAX_FIELD_LENGTH)];
    });
}

/** The evidence for a meeting's name: the windows of its application that were in front. */
export function meetingTitleFields({ titles }: Pick<MeetingSpan, 'titles'>): TooltipField[] {
  if (titles.length === 0) {
    const none = {
      de: 'kein Fenster der Anwendung im Vordergrund',
      en: 'no window of the application in the foreground',
    };
    return [[t({ de: 'Fenster', en: 'Window' }), t(none)]];
  }
  const label = t({ de: 'Titel', en: 'Title' });
  return titles.map(({ title, ms }) => [label, `${title} · ${formatDuration(ms)}`]);
}

/** A huddle has no title of its own. */
export function meetingNameNote(meetings: readonly Pick<MeetingSpan, 'titleSource'>[]): string | undefined {
  if (!meetings.some(({ titleSource }) => titleSource === 'chat')) return undefined;
  return t({
    de: 'Name aus dem geöffneten Chat, nicht aus dem Huddle',
    en: 'Name from the open chat, not from the huddle',
  });
}

/** Where a word of the tag cloud was found. */
export function sourceWord(source: string): string {
  const word = SOURCE_WORDS.get(source);
  return word ? t(word) : source;
}

/** The column that holds a block of the Dateien track, or null. */
export function fileColumnKey(
  block: Pick<FolderBlock, 'legendKey' | 'groupKey' | 'rootPath' | 'sources'>,
  columns: readonly { readonly key: string; readonly title: string }[],
): string | null {
  const rootKey = folderKey(block.groupKey, []);
  const own = columns.find(({ key }) => key === block.legendKey) ?? columns.find(({ key }) => key === rootKey);
  if (own) return own.key;
  // A remote host may have the same folder as this machine.
  const path = block.sources ? '' : pathKey(block.rootPath);
  if (path === '') return null;
  return columns.find(({ title }) => pathKey(title.split(' · ', 1)[0] ?? '') === path)?.key ?? null;
}

/** The colour of the day for an index, or the neutral grey. */
export function windowColour(colorIndex: number | null | undefined): string {
  return colourToken(colorIndex);
}

/** Sets the fill of a bar. Labels on it are white on every colour. */
export function paintWindowColour(element: HTMLElement, colorIndex: number | null | undefined): void {
  element.style.setProperty('--c', windowColour(colorIndex));
}

function pathKey(path: string): string {
  return path
    .replace(/[\\/]+/g, '/')
    .replace(/\/$/, '')
    .toLowerCase();
}

export function changesText(changes: number): string {
  return t({ de: formatCounted(changes, 'Änderung', 'Änderungen'), en: formatCounted(changes, 'change', 'changes') });
}
