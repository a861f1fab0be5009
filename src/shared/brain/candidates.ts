import { startOfLocalDay } from '../attribution/localDays.js';
import { oneLine } from '../base/text.js';
import { type BookingRow, bookedSpan, type EntityDescription } from '../booking/bookingRow.js';
import { type BookingModel, deriveBookingTemplates } from '../booking/bookingTemplates.js';
import type { ProposalTopic } from '../bridge/assistant.js';
import { collator } from '../i18n/texts.js';
import { isPlainObject } from '../model/validation.js';

/** What the model answers for a block that no candidate fits. */
export const BRAIN_UNKNOWN_ID = 'unknown';

const MAX_CANDIDATES = 40;
const MAX_EXAMPLES = 3;
const MAX_TOPIC_ENTRIES = 1_000;
const MAX_KEY_CHARS = 500;
const MAX_LABEL_CHARS = 200;

/** A booking target that the model may choose. */
export interface BrainCandidate {
  /** `c1`, `c2` and so on: the name that the model answers with. */
  readonly id: string;
  readonly key: string;
  readonly label: string;
  /** Texts it was booked with, for the style of the description. */
  readonly examples: readonly string[];
}

/** The well-formed topics of what a window sent, each named on one line. */
export function parseProposalTopics(payload: unknown): ProposalTopic[] {
  const topics: ProposalTopic[] = [];
  for (const entry of Array.isArray(payload) ? payload.slice(0, MAX_TOPIC_ENTRIES) : []) {
    if (topics.length === MAX_CANDIDATES) break;
    const { key, label, ms } = isPlainObject(entry) ? entry : { key: null, label: null, ms: null };
    if (typeof key !== 'string' || typeof label !== 'string' || typeof ms !== 'number') continue;
    const name = onOneLine(label);
    const isNamed = key !== '' && key.length <= MAX_KEY_CHARS && name !== '' && name.length <= MAX_LABEL_CHARS;
    if (isNamed && Number.isFinite(ms) && ms >= 0) topics.push({ key, label: name, ms });
  }
  return topics;
}

/** Topics of one name are one candidate: the model could not tell them apart. */
export function candidatesFromTopics(topics: readonly ProposalTopic[]): BrainCandidate[] {
  const groups = new Map<string, { readonly longest: ProposalTopic; readonly totalMs: number }>();
  for (const topic of topics) {
    const name = topic.label.toLocaleLowerCase();
    const { longest, totalMs } = groups.get(name) ?? { longest: topic, totalMs: 0 };
    groups.set(name, { longest: topic.ms > longest.ms ? topic : longest, totalMs: totalMs + topic.ms });
  }
  return numbered(
    [...groups.values()]
      .sort((a, b) => b.totalMs - a.totalMs || collator().compare(a.longest.label, b.longest.label))
      .map(({ longest: { key, label } }) => ({ key, label, examples: [] })),
  );
}

/**
 * The templates of a bookings export, without the bookings of the day itself. What tells bookings apart is still learned
 * from all of them, so that a template has the same key on every day.
 */
export function candidatesForDay(
  entity: EntityDescription,
  rows: readonly BookingRow[],
  dayStartMs: number,
): BrainCandidate[] {
  const { discriminators } = deriveBookingTemplates(entity, rows);
  const ofOtherDays = rows.filter((row) => startOfLocalDay(bookedSpan(row)?.beginMs ?? Number.NaN) !== dayStartMs);
  return candidatesFromTemplates(deriveBookingTemplates(entity, ofOtherDays, { discriminators }));
}

export function candidatesFromTemplates({ templates }: BookingModel): BrainCandidate[] {
  return numbered(
    templates.map(({ key, label, texts }) => ({
      key,
      label: onOneLine(label),
      examples: texts
        .map(({ value }) => (typeof value === 'string' ? onOneLine(value) : ''))
        .filter((text) => text !== '')
        .slice(0, MAX_EXAMPLES),
    })),
  );
}

function numbered(targets: readonly Omit<BrainCandidate, 'id'>[]): BrainCandidate[] {
  return targets.slice(0, MAX_CANDIDATES).map((target, index) => ({ id: `c${index + 1}`, ...target }));
}

function onOneLine(text: string): string {
  return oneLine(text.replace(/\p{Cc}/gu, ' '));
}
