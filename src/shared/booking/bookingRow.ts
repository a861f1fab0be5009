import type { Span } from '../attribution/spans.js';
import { isPlainObject } from '../model/validation.js';

/** The kind of record that the user's calendar books with, as its server describes it. */
export interface EntityDescription {
  readonly name: string;
  readonly primaryKeyName: string;
  /** The member whose value stands for the record wherever it is named. */
  readonly displayPropertyName: string;
  readonly properties: readonly PropertyDescription[];
}

export interface PropertyDescription {
  readonly name: string;
  /** `String`, `Relation`, `DateTime` or another type of the calendar. */
  readonly dataType: string;
  readonly label?: string;
  readonly relatedEntity?: string;
  readonly isRelation?: boolean;
  readonly isRequired?: boolean;
  readonly isPrimaryKey?: boolean;
  readonly isCalculated?: boolean;
  readonly isReadOnly?: boolean;
  readonly isBlob?: boolean;
}

/** One booking as the calendar's server returns it. A member that was not loaded is absent. */
export type BookingRow = Readonly<Record<string, unknown>>;

/** The value of a member in comparable form; a relation is its uuid. */
export type BookingValue = string | number | boolean | null;

export interface BookingRelation {
  readonly objectUuid: string;
  readonly displayValue?: unknown;
}

export const BEGIN_FIELD = 'APP_BeginTime';
export const END_FIELD = 'APP_EndTime';

/** Local time unless a zone follows. */
const DATE_AND_TIME = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(?::\d{2}(?:\.\d+)?)?(?:Z|[+-]\d{2}:\d{2})?$/;

/** Names of members come from outside: what every object inherits is no member. */
export function memberOf(row: BookingRow, name: string): unknown {
  return Object.hasOwn(row, name) ? row[name] : undefined;
}

/** What a booking holds in a member, in comparable form. A text of blanks alone counts as null. */
export function bookedValue(row: BookingRow, name: string): BookingValue {
  const value = memberOf(row, name) ?? null;
  switch (typeof value) {
    case 'string':
      return value.trim() === '' ? null : value;
    case 'number':
    case 'boolean':
      return value;
  }
  if (isPlainObject(value) && Object.hasOwn(value, 'objectUuid')) return relationOf(value)?.objectUuid ?? null;
  return value === null ? null : JSON.stringify(value);
}

/** Null for everything that points to no record. */
export function relationOf(value: unknown): BookingRelation | null {
  if (!isPlainObject(value)) return null;
  const { objectUuid, displayValue } = value;
  return typeof objectUuid === 'string' && objectUuid !== '' ? { objectUuid, displayValue } : null;
}

/** Two bookings with the same key are bookings of one template. */
export function templateKeyOf(discriminators: readonly string[], row: BookingRow): string {
  return JSON.stringify(discriminators.map((name) => bookedValue(row, name)));
}

export interface TimeFields {
  readonly beginField?: string;
  readonly endField?: string;
}

/** When the booking was, or null for one without a begin or an end. */
export function bookedSpan(
  row: BookingRow,
  { beginField = BEGIN_FIELD, endField = END_FIELD }: TimeFields = {},
): Span | null {
  const beginMs = parseMs(memberOf(row, beginField));
  const endMs = parseMs(memberOf(row, endField));
  return beginMs === null || endMs === null ? null : { beginMs, endMs };
}

/** A time in epoch milliseconds, or null for what is no time. */
function parseMs(value: unknown): number | null {
  const ms = typeof value === 'string' && DATE_AND_TIME.test(value) ? Date.parse(value) : value;
  return typeof ms === 'number' && Number.isFinite(ms) ? ms : null;
}
