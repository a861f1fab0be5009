import { MINUTE_MS } from '../../../../shared/base/time.js';
import { isRoundedAway, type OverviewLogRow, type OverviewRow } from '../../../../shared/day/dayOverview.js';
import type { SummaryTopic } from '../../../../shared/day/daySummary.js';
import type { TimeRange } from '../../../../shared/day/rangeSelection.js';
import { formatClock } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { keyedButton } from '../../../shared/focusKeys.js';
import { bookRow } from './booking.js';
import { forgottenFlag, forgottenFlags, forgottenNote } from './forgotten.js';
import {
  chevron,
  clockCell,
  clockRange,
  composition,
  evidenceCounts,
  lengthCell,
  NO_TOPIC,
  pieceName,
  rangeButton,
  rowNote,
  rowsOf,
  type Sheet,
  setMember,
  swatch,
  timeCell,
  topicButton,
  totalLine,
} from './sheet.js';

/** The day in time order, and beside it the sum of each topic. */
export function ablauf(sheet: Sheet): HTMLElement {
  const form = append(el('section', 'simple-ablauf'), logSection(sheet), sumsSection(sheet));
  form.ariaLabel = t({ de: 'Der Tag im Ablauf', en: 'The day as a timeline' });
  return form;
}

/** The keys of the rows that have something to open. */
export function openableRowKeys(sheet: Sheet): string[] {
  return rowsOf(sheet).filter(opens).map(rowOpenKey);
}

function opens({ pieces }: OverviewRow): boolean {
  return pieces.length > 1;
}

function rowOpenKey({ key, beginMs }: OverviewRow): string {
  return `${key ?? ''}|${beginMs}`;
}

function logSection(sheet: Sheet): HTMLElement {
  const hint = t({
    de: 'Klick auf eine Zeile: ihre Blöcke im Kalender',
    en: 'Click a row: its blocks in the calendar',
  });
  return append(
    el('section', 'card simple-log'),
    append(
      el('div', 'simple-heading'),
      el('h2', '', t({ de: 'Der Tag zum Übertragen', en: 'The day to copy' })),
      el('p', 'hint', hint),
    ),
    sheet.log.length === 0
      ? el('p', 'hint', t({ de: 'Noch keine Blöcke.', en: 'No blocks yet.' }))
      : append(el('ol'), ...sheet.log.map((entry) => logEntry(sheet, entry))),
  );
}

function logEntry(sheet: Sheet, entry: OverviewLogRow): HTMLElement {
  switch (entry.kind) {
    case 'block':
      return blockRow(sheet, entry.row);
    case 'away': {
      const text = isRoundedAway(sheet, entry)
        ? { de: 'Beim Runden entfallen', en: 'Left out by the rounding' }
        : { de: 'Keine Aktivität', en: 'No activity' };
      return gapLine('simple-log-row is-away', entry, t(text));
    }
    case 'item': {
      const { atMs } = entry.item;
      const clock = clockCell(Number.isFinite(atMs) ? formatClock(atMs) : '');
      return append(el('li', 'simple-log-row is-item'), clock, forgottenFlag(entry.item, false));
    }
  }
}

function gapLine(className: string, gap: TimeRange, text: string): HTMLElement {
  return append(el('li', className), clockCell(clockRange(gap)), el('span', 'simple-name', text), lengthCell(gap));
}

function blockRow(sheet: Sheet, row: OverviewRow): HTMLElement {
  const name =
    row.key === null ? NO_TOPIC : (sheet.summary.topics.find(({ key }) => key === row.key)?.label ?? row.key);
  const note = rowNote(row, name);
  const runs = opens(row) ? pieceList(sheet, row) : null;
  const line = append(
    runs ? rowToggle(sheet, row, runs) : el('div', 'simple-log-line'),
    clockCell(clockRange(row)),
    swatch(sheet, row.key),
    append(el('span', 'simple-name'), el('strong', '', name), note !== '' && el('span', 'simple-note', note)),
    timeCell(row.ms),
    runs && chevron(),
  );
  return append(el('li', 'simple-log-row'), line, rangeButton(sheet, row, name), runs, forgottenFlags(row.forgotten));
}

function rowToggle({ folds }: Sheet, row: OverviewRow, runs: HTMLElement): HTMLButtonElement {
  const key = rowOpenKey(row);
  const show = () => {
    runs.hidden = !folds.openRows.has(key);
    toggle.ariaExpanded = String(folds.openRows.has(key));
  };
  const toggle = keyedButton('simple-log-line', '', `row:${key}`, () => {
    setMember(folds.openRows, key, !folds.openRows.has(key));
    show();
  });
  show();
  return toggle;
}

function pieceList(sheet: Sheet, { pieces }: OverviewRow): HTMLElement {
  const list = el('ol', 'simple-log-runs');
  for (const [index, piece] of pieces.entries()) {
    const gap = { beginMs: pieces[index - 1]?.endMs ?? piece.beginMs, endMs: piece.beginMs };
    if (gap.endMs - gap.beginMs >= MINUTE_MS) {
      const text = isRoundedAway(sheet, gap)
        ? { de: 'beim Runden entfallen', en: 'left out by the rounding' }
        : { de: 'keine Aktivität', en: 'no activity' };
      list.append(gapLine('simple-log-run is-gap', gap, t(text)));
    }
    list.append(
      append(
        el('li', 'simple-log-run'),
        clockCell(clockRange(piece)),
        swatch(sheet, piece.key),
        el('span', 'simple-name', pieceName(piece)),
        lengthCell(piece),
        rangeButton(sheet, piece, pieceName(piece)),
      ),
    );
  }
  return list;
}

function sumsSection(sheet: Sheet): HTMLElement {
  const { topics, unassignedMs } = sheet.summary;
  return append(
    el('section', 'card simple-sums'),
    el('h2', '', t({ de: 'Summe je Thema', en: 'Total per topic' })),
    composition(sheet),
    append(
      el('div'),
      append(el('ul'), ...topics.map((topic) => sumLine(sheet, topic)), unassignedMs > 0 && sumLine(sheet, null)),
      totalLine(sheet),
    ),
    forgottenNote(sheet, t({ de: 'gelb im Ablauf markiert', en: 'marked yellow in the timeline' })),
    bookRow(sheet.view),
  );
}

/** Null stands for the time without topic. */
function sumLine(sheet: Sheet, topic: SummaryTopic | null): HTMLElement {
  const note = topic
    ? evidenceCounts(topic)
    : t({ de: 'kein Signal sprach klar für ein Thema', en: 'no signal clearly spoke for one' });
  return append(
    el('li', 'simple-sum'),
    swatch(sheet, topic?.key ?? null),
    el('strong', 'simple-name', topic?.label ?? NO_TOPIC),
    timeCell(topic?.ms ?? sheet.summary.unassignedMs),
    topicButton(sheet, topic),
    note !== '' && el('span', 'simple-note', note),
  );
}
