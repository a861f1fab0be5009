import { clipLine } from '../../../../shared/base/text.js';
import { HOUR_MS } from '../../../../shared/base/time.js';
import {
  type DaySummary,
  type ForgottenItem,
  forgottenTopic,
  type SummaryTopic,
} from '../../../../shared/day/daySummary.js';
import type { TimeRange } from '../../../../shared/day/rangeSelection.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { keyed } from '../../../shared/focusKeys.js';
import { attachHint } from '../../../shared/tooltip.js';
import { bookRow } from './booking.js';
import { forgottenFlags, forgottenNote } from './forgotten.js';
import {
  chevron,
  clockCell,
  clockRange,
  composition,
  evidenceCounts,
  NO_TOPIC,
  painted,
  rangeButton,
  rowNote,
  rowsOf,
  type Sheet,
  setMember,
  swatch,
  timeCell,
  topicButton,
  totalLine,
  totalMs,
} from './sheet.js';

const LEAST_FRAME_HOURS = 4;
const EMPTY_FRAME_HOURS = [8, 17] as const;
const LEAST_SEGMENT_PERCENT = 0.4;
const MAX_EVIDENCE_CHARS = 72;

/** The day by topic: a row each, which opens to its blocks, its evidence and what to check. */
export function themen(sheet: Sheet): HTMLElement {
  const { topics, unassignedMs } = sheet.summary;
  const rows = append(
    el('div'),
    columnHeads(),
    ...topics.map((topic) => topicRow(sheet, topic)),
    topics.length === 0 && el('p', 'hint simple-trow', t({ de: 'Noch keine Themen.', en: 'No topics yet.' })),
    (unassignedMs > 0 || itemsOf(sheet.summary, null).length > 0) && noTopicRow(sheet),
    totalLine(sheet),
  );
  const form = append(
    el('section', 'simple-themen'),
    append(el('section', 'card'), composition(sheet), sumSentence(sheet.summary)),
    append(
      el('section', 'card'),
      el('h2', '', t({ de: 'Das kannst du buchen', en: 'What you can book' })),
      rows,
      forgottenNote(sheet, t({ de: 'beim Thema als „prüfen“ markiert', en: 'marked "to check" at the topic' })),
      bookRow(sheet.view),
    ),
  );
  form.ariaLabel = t({ de: 'Der Tag nach Themen', en: 'The day by topic' });
  return form;
}

function sumSentence(summary: DaySummary): HTMLElement {
  const count = summary.topics.length;
  const sentence = append(
    el('p'),
    timeCell(summary.assignedMs),
    count === 1
      ? t({ de: ' bei 1 Thema', en: ' on 1 topic' })
      : t({ de: ` bei ${count} Themen`, en: ` on ${count} topics` }),
  );
  if (summary.unassignedMs > 0) {
    const without = t({ de: ' ohne Thema = ', en: ' without one = ' });
    sentence.append(' + ', timeCell(summary.unassignedMs), without, timeCell(totalMs(summary)));
  }
  return sentence;
}

function columnHeads(): HTMLElement {
  const heads = append(
    el('div', 'simple-trow-line is-heads'),
    el('span', 'simple-trow-name', t({ de: 'Thema', en: 'Topic' })),
    el('span', 'simple-when', t({ de: 'Wann', en: 'When' })),
    el('span', 'simple-time', t({ de: 'Dauer', en: 'Time' })),
  );
  heads.ariaHidden = 'true';
  return heads;
}

function topicRow(sheet: Sheet, topic: SummaryTopic): HTMLElement {
  const { openTopics } = sheet.folds;
  const items = itemsOf(sheet.summary, topic.key);
  const checks = t({ de: `${items.length} prüfen`, en: `${items.length} to check` });
  const row = append(
    el('details', 'simple-trow'),
    append(
      keyed(el('summary', 'simple-trow-line'), `topic:${topic.key}`),
      nameCell(sheet, topic.key, topic.label),
      strip(sheet, topic.key, topic.ranges),
      items.length > 0 && el('span', 'simple-checks', checks),
      timeCell(topic.ms),
      chevron(),
    ),
    append(
      el('div', 'simple-trow-body'),
      blocksOf(sheet, topic),
      evidenceOf(topic),
      items.length > 0 &&
        append(
          el('div', 'simple-trow-checks'),
          subHeading({ de: 'Prüfen, bevor du buchst', en: 'Check before booking' }),
          forgottenFlags(items),
        ),
    ),
  );
  row.open = openTopics.has(topic.key);
  row.addEventListener('toggle', () => setMember(openTopics, topic.key, row.open));
  return row;
}

function noTopicRow(sheet: Sheet): HTMLElement {
  const { unassignedMs, unassignedRanges } = sheet.summary;
  return append(
    el('div', 'simple-trow is-none'),
    append(
      el('div', 'simple-trow-line'),
      nameCell(sheet, null, NO_TOPIC),
      strip(sheet, null, unassignedRanges),
      topicButton(sheet, null),
      unassignedMs > 0 && timeCell(unassignedMs),
    ),
    forgottenFlags(itemsOf(sheet.summary, null)),
  );
}

function nameCell(sheet: Sheet, key: string | null, label: string): HTMLElement {
  const name = el('strong', '', label);
  attachHint(name, label, { whenTruncated: name });
  return append(el('span', 'simple-trow-name'), swatch(sheet, key), name);
}

function blocksOf(sheet: Sheet, topic: SummaryTopic): HTMLElement {
  const lines = rowsOf(sheet)
    .filter(({ key }) => key === topic.key)
    .map((row) =>
      append(
        el('li'),
        clockCell(clockRange(row)),
        timeCell(row.ms),
        el('span', 'simple-note', rowNote(row, topic.label)),
        rangeButton(sheet, row, topic.label),
      ),
    );
  return append(
    el('div'),
    append(subHeading({ de: 'Blöcke', en: 'Blocks' }), topicButton(sheet, topic)),
    append(el('ul', 'simple-trow-blocks'), ...lines),
  );
}

function evidenceOf(topic: SummaryTopic): HTMLElement {
  const lines = [evidenceCounts(topic), ...topic.evidence.map((line) => clipLine(line, MAX_EVIDENCE_CHARS))].filter(
    Boolean,
  );
  return append(
    el('div'),
    subHeading({ de: 'Im Vorschlag', en: 'In the proposal' }),
    lines.length === 0
      ? el('p', 'hint', t({ de: 'Keine', en: 'None' }))
      : append(el('ul', 'simple-trow-evidence'), ...lines.map((line) => el('li', '', line))),
  );
}

function subHeading(text: BilingualText): HTMLElement {
  return append(el('div', 'simple-trow-heading'), el('h3', '', t(text)));
}

function itemsOf(summary: DaySummary, topicKey: string | null): ForgottenItem[] {
  return summary.forgotten.filter((item) => forgottenTopic(summary, item) === topicKey);
}

/** When a topic was, on the frame that all strips share. */
function strip(sheet: Sheet, key: string | null, ranges: readonly TimeRange[]): HTMLElement {
  const frame = dayFrame(sheet);
  const percent = (ms: number) => (100 * ms) / (frame.endMs - frame.beginMs);
  const bar = painted('simple-when simple-strip', sheet, key);
  bar.ariaHidden = 'true';
  for (const { beginMs, endMs } of ranges) {
    const { style } = bar.appendChild(el('span'));
    style.left = `${percent(beginMs - frame.beginMs).toFixed(3)}%`;
    style.width = `${Math.max(LEAST_SEGMENT_PERCENT, percent(endMs - beginMs)).toFixed(3)}%`;
  }
  return bar;
}

/** The whole hours that cover the day's pieces. */
function dayFrame({ dayStartMs, summary: { band } }: Sheet): TimeRange {
  const hours = band.flatMap(({ beginMs, endMs }) => [beginMs, endMs]).map((atMs) => (atMs - dayStartMs) / HOUR_MS);
  const covered = hours.length === 0 ? EMPTY_FRAME_HOURS : hours;
  const first = Math.floor(Math.min(...covered));
  const last = Math.max(first + LEAST_FRAME_HOURS, Math.ceil(Math.max(...covered)));
  return { beginMs: dayStartMs + first * HOUR_MS, endMs: dayStartMs + last * HOUR_MS };
}
