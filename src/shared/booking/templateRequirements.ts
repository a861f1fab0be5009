import type { BookingValue } from './bookingRow.js';
import type { FieldProfile } from './fieldProfiles.js';
import { sumOf } from './sumOf.js';

/**
 * How often a member that may stay empty was filled, by the value of another one. Tenants have such rules per project:
 * a task that one project demands and another does not know.
 */
export interface TemplateRequirement {
  readonly field: string;
  readonly byField: string;
  /** The values with the most bookings first. */
  readonly values: readonly FilledShare[];
}

export interface FilledShare {
  readonly value: BookingValue;
  readonly label: string;
  /** The bookings with the value. */
  readonly rows: number;
  /** The share of them in which the member is filled. */
  readonly filledShare: number;
}

/** What is read of a template. */
interface BookedCombination {
  readonly values: Readonly<Record<string, BookingValue>>;
  readonly labels: Readonly<Record<string, string>>;
  readonly count: number;
  readonly lastMs: number;
}

export function templateRequirements(
  fields: readonly FieldProfile[],
  templates: readonly BookedCombination[],
): TemplateRequirement[] {
  const discriminators = fields.filter(({ role }) => role === 'unterscheidung');
  return discriminators
    .filter(({ nullShare }) => nullShare > 0)
    .flatMap(({ name: field }) =>
      discriminators
        .filter(({ name }) => name !== field)
        .map(({ name: byField }) => ({ field, byField, values: filledShares(templates, field, byField) })),
    );
}

function filledShares(templates: readonly BookedCombination[], field: string, byField: string): FilledShare[] {
  const distinct = new Set(templates.map(({ values }) => values[byField] ?? null));
  return [...distinct]
    .map((value) => {
      const group = templates.filter(({ values }) => (values[byField] ?? null) === value);
      const latest = group.reduce((a, b) => (b.lastMs > a.lastMs ? b : a));
      const rows = countBookings(group);
      const filled = countBookings(group.filter(({ values }) => (values[field] ?? null) !== null));
      return { value, label: latest.labels[byField] ?? '', rows, filledShare: filled / rows };
    })
    .sort((a, b) => b.rows - a.rows);
}

function countBookings(templates: readonly BookedCombination[]): number {
  return sumOf(templates.map(({ count }) => count));
}
