import type { Span } from '../attribution/spans.js';
import { DAY_MS } from '../base/time.js';
import { compareUnits } from '../day/compareText.js';
import { isPlainObject } from '../model/validation.js';
import {
  type BookingRow,
  type BookingValue,
  bookedSpan,
  bookedValue,
  type EntityDescription,
  memberOf,
  templateKeyOf,
} from './bookingRow.js';
import { type FieldOptions, type FieldProfile, type FieldRole, profileFields, textFieldOf } from './fieldProfiles.js';
import { sumOf } from './sumOf.js';
import { type TemplateRequirement, templateRequirements } from './templateRequirements.js';
import { type BookedValue, countValues, type ValueCount } from './valueCounts.js';

/** What the user's past bookings teach about booking in this tenant. */
export interface BookingModel {
  /** The name of the entity. */
  readonly entity: string;
  /** The bookings with a begin and an end. */
  readonly rowCount: number;
  readonly fields: readonly FieldProfile[];
  /** The members whose values make a template, in the entity's order. */
  readonly discriminators: readonly string[];
  /** The members that have the same value in every booking. */
  readonly constants: Readonly<Record<string, BookingValue>>;
  /** The ones in use first. */
  readonly templates: readonly BookingTemplate[];
  readonly requirements: readonly TemplateRequirement[];
}

/** Values that occur together in real bookings, and so are known to pass the tenant's checks. */
export interface BookingTemplate {
  readonly key: string;
  readonly values: Readonly<Record<string, BookingValue>>;
  /** The values as the user knows them. */
  readonly labels: Readonly<Record<string, string>>;
  readonly label: string;
  readonly count: number;
  readonly totalMs: number;
  readonly firstMs: number;
  readonly lastMs: number;
  /** How many bookings it has, older ones counting less. */
  readonly score: number;
  /** The values of the members that vary inside the template. */
  readonly modifiers: Readonly<Record<string, readonly ValueCount[]>>;
  /** The texts it was booked with most. */
  readonly texts: readonly ValueCount[];
}

export interface DerivationOptions extends FieldOptions {
  /** After how many days a booking counts half as much for the score. */
  readonly halfLifeDays?: number;
  readonly maxTextsPerTemplate?: number;
  /** The moment from which the age of a booking counts; the latest end of all bookings unless given. */
  readonly nowMs?: number;
}

const NO_VALUE_LABEL = '–';

/** What the bookings of every template are read for. */
interface TemplatePlan {
  readonly discriminators: readonly string[];
  readonly modifiers: readonly string[];
  readonly textField: string | null;
  readonly maxTexts: number;
  readonly halfLifeMs: number;
  readonly nowMs: number;
}

interface PlacedRow extends Span {
  readonly row: BookingRow;
}

/** Which bookings the user makes, learned from the ones there are: a booking that exists has passed every check. */
export function deriveBookingTemplates(
  entity: EntityDescription,
  rows: readonly BookingRow[],
  options: DerivationOptions = {},
): BookingModel {
  const placed = rows.flatMap((row) => {
    const span = bookedSpan(row, options);
    return span === null ? [] : { row, ...span };
  });
  const fields = profileFields(
    entity,
    placed.map(({ row }) => row),
    options,
  );
  const namesOf = (role: FieldRole) => fields.filter((field) => field.role === role).map(({ name }) => name);
  const discriminators = namesOf('unterscheidung');
  const plan = {
    discriminators,
    modifiers: namesOf('merkmal'),
    textField: textFieldOf(entity, options),
    maxTexts: options.maxTextsPerTemplate ?? 5,
    halfLifeMs: (options.halfLifeDays ?? 28) * DAY_MS,
    nowMs: options.nowMs ?? placed.reduce((latest, { endMs }) => Math.max(latest, endMs), Number.NEGATIVE_INFINITY),
  };

  const rowsByKey = new Map<string, PlacedRow[]>();
  for (const booking of placed) {
    const key = templateKeyOf(discriminators, booking.row);
    const sameKey = rowsByKey.get(key);
    if (sameKey) sameKey.push(booking);
    else rowsByKey.set(key, [booking]);
  }
  const templates = [...rowsByKey]
    .map(([key, bookings]) => describeTemplate(key, bookings, plan))
    .sort((a, b) => b.score - a.score || b.count - a.count || compareUnits(a.key, b.key));
  return {
    entity: entity.name,
    rowCount: placed.length,
    fields,
    discriminators,
    constants: Object.fromEntries(
      fields.flatMap(({ name, constant }) => (constant === undefined ? [] : [[name, constant]])),
    ),
    templates,
    requirements: templateRequirements(fields, templates),
  };
}

function describeTemplate(key: string, bookings: readonly PlacedRow[], plan: TemplatePlan): BookingTemplate {
  const { discriminators, modifiers, textField, halfLifeMs, nowMs } = plan;
  // The key is the list of the values.
  const values: readonly BookingValue[] = JSON.parse(key);
  const byEnd = bookings.toSorted((a, b) => a.endMs - b.endMs);
  const labels = discriminators.map((name, i) => {
    const latest = byEnd.map(({ row }) => displayValueOf(row, name)).findLast((label) => label !== undefined);
    return latest ?? String(values[i] ?? NO_VALUE_LABEL);
  });
  const texts = textField === null ? [] : valuesOf(bookings, textField).filter(({ value }) => value !== null);
  return {
    key,
    values: Object.fromEntries(discriminators.map((name, i) => [name, values[i] ?? null])),
    labels: Object.fromEntries(discriminators.map((name, i) => [name, labels[i] ?? ''])),
    label: labels.join(' · '),
    count: bookings.length,
    totalMs: sumOf(bookings.map(({ beginMs, endMs }) => Math.max(0, endMs - beginMs))),
    firstMs: Math.min(...bookings.map(({ beginMs }) => beginMs)),
    lastMs: Math.max(...bookings.map(({ endMs }) => endMs)),
    score: sumOf(bookings.map(({ endMs }) => 0.5 ** (Math.max(0, nowMs - endMs) / halfLifeMs))),
    modifiers: Object.fromEntries(modifiers.map((name) => [name, countValues(valuesOf(bookings, name))])),
    texts: countValues(texts).slice(0, plan.maxTexts),
  };
}

function valuesOf(bookings: readonly PlacedRow[], name: string): BookedValue[] {
  return bookings.map(({ row, endMs }) => ({
    value: bookedValue(row, name),
    atMs: endMs,
    label: displayValueOf(row, name),
  }));
}

function displayValueOf(row: BookingRow, name: string): string | undefined {
  const relation = memberOf(row, name);
  const display = isPlainObject(relation) ? relation['displayValue'] : '';
  return typeof display === 'string' && display !== '' ? display : undefined;
}
