import { clipLine } from '../../../../shared/base/text.js';
import type { DayOverview, OverviewPiece, OverviewRow } from '../../../../shared/day/dayOverview.js';
import type { DaySummary, SummaryTopic } from '../../../../shared/day/daySummary.js';
import type { TimeRange } from '../../../../shared/day/rangeSelection.js';
import { formatCount, formatDuration, formatRange } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { keyed } from '../../../shared/focusKeys.js';
import { iconButton, smallIcon } from '../../../shared/iconButtons.js';
import type { DayViewHost } from '../contract.js';

// What the two forms of the overview are both drawn from and with.

/** A minute without topic stays visible among hours. */
const LEAST_UNASSIGNED_SHARE = 0.006;
const NAMES_IN_NOTE = 2;
const MAX_NOTE_NAME_CHARS = 40;

export const NO_TOPIC = t({ de: 'Ohne Thema', en: 'No topic' });

/** What the user has opened. It outlives drawings and days. */
export interface OverviewFolds {
  readonly openTopics: Set<string>;
  readonly openRows: Set<string>;
  rulesOpen: boolean;
}

export interface Sheet extends DayOverview {
  readonly view: DayViewHost;
  readonly dayStartMs: number;
  readonly folds: OverviewFolds;
  colourOf(topicKey: string): string;
}

export function rowsOf({ log }: DayOverview): OverviewRow[] {
  return log.flatMap((entry) => (entry.kind === 'block' ? entry.row : []));
}

export function totalMs({ assignedMs, unassignedMs }: DaySummary): number {
  return assignedMs + unassignedMs;
}

export function clockRange({ beginMs, endMs }: TimeRange): string {
  return formatRange(beginMs, endMs);
}

export function clockCell(text: string): HTMLElement {
  return el('span', 'simple-clock', text);
}

export function timeCell(ms: number): HTMLElement {
  return el('span', 'simple-time', formatDuration(ms));
}

export function lengthCell({ beginMs, endMs }: TimeRange): HTMLElement {
  return timeCell(endMs - beginMs);
}

export function chevron(): SVGSVGElement {
  return smallIcon('M6 4l4 4-4 4', 'simple-chevron');
}

/** An element in the colour of a topic, or hatched for none. */
export function painted(className: string, sheet: Sheet, key: string | null): HTMLElement {
  const element = el('span', key === null ? `${className} is-none` : className);
  if (key !== null) element.style.setProperty('--c', sheet.colourOf(key));
  return element;
}

export function swatch(sheet: Sheet, key: string | null): HTMLElement {
  return painted('simple-swatch', sheet, key);
}

/** The magnifier that opens the Details with these ranges selected. */
function detailsButton({ view }: Sheet, what: string, ranges: readonly TimeRange[]): HTMLButtonElement {
  const label = t({ de: `In den Details ansehen: ${what}`, en: `See in the details: ${what}` });
  const button = iconButton('M7 2.5a4.5 4.5 0 1 0 0 9 4.5 4.5 0 0 0 0-9zM10.3 10.3l3.2 3.2', label, 'simple-open');
  button.addEventListener('click', () => view.showDetails(ranges.map(({ beginMs, endMs }) => ({ beginMs, endMs }))));
  return button;
}

/** The magnifier of a row or a piece. Its focus key leaves the end out: the last one of today keeps growing. */
export function rangeButton(sheet: Sheet, range: OverviewRow | OverviewPiece, name: string): HTMLButtonElement {
  const focusKey = `${'pieces' in range ? 'row' : 'piece'}-details:${range.beginMs}`;
  return keyed(detailsButton(sheet, `${clockRange(range)} ${name}`, [range]), focusKey);
}

/** The magnifier of a whole topic, or of the time without one. */
export function topicButton(sheet: Sheet, topic: SummaryTopic | null): HTMLButtonElement {
  const button = detailsButton(sheet, topic?.label ?? NO_TOPIC, topic?.ranges ?? sheet.summary.unassignedRanges);
  return keyed(button, `topic-details:${topic?.key ?? ''}`);
}

export function composition(sheet: Sheet): HTMLElement {
  const { summary } = sheet;
  const part = (key: string | null, weight: number) => {
    const element = painted('simple-part', sheet, key);
    element.style.flexGrow = String(weight);
    return element;
  };
  const bar = append(
    el('div', 'simple-composition'),
    ...summary.topics.map(({ key, ms }) => part(key, ms)),
    summary.unassignedMs > 0 && part(null, Math.max(summary.unassignedMs, LEAST_UNASSIGNED_SHARE * totalMs(summary))),
  );
  bar.ariaHidden = 'true';
  return bar;
}

export function totalLine({ summary }: Sheet): HTMLElement {
  return append(el('div', 'simple-total'), el('span', '', t({ de: 'Summe', en: 'Total' })), timeCell(totalMs(summary)));
}

export function pieceName({ name }: OverviewPiece): string {
  return name || t({ de: 'Unklar', en: 'Unclear' });
}

/** What a row holds beyond its name. */
export function rowNote({ pieces }: OverviewRow, name: string): string {
  const others = [...new Set(pieces.map(pieceName))].filter((other) => other !== name);
  const named = others.slice(0, NAMES_IN_NOTE).map((other) => clipLine(other, MAX_NOTE_NAME_CHARS));
  return named.join(', ') + (others.length > named.length ? ` +${others.length - named.length}` : '');
}

export function evidenceCounts({ commits, sessions }: SummaryTopic): string {
  const counts = [
    [commits, commits === 1 ? { de: 'Commit', en: 'commit' } : { de: 'Commits', en: 'commits' }],
    [
      sessions,
      sessions === 1 ? { de: 'Agent-Sitzung', en: 'agent session' } : { de: 'Agent-Sitzungen', en: 'agent sessions' },
    ],
  ] as const;
  return counts.flatMap(([count, what]) => (count > 0 ? `${formatCount(count)} ${t(what)}` : [])).join(' · ');
}

export function setMember(keys: Set<string>, key: string, isMember: boolean): void {
  if (isMember) keys.add(key);
  else keys.delete(key);
}
