import type { BookingValue } from './bookingRow.js';

/** One booking's value of a member. */
export interface BookedValue {
  readonly value: BookingValue;
  /** The end of the booking. */
  readonly atMs: number;
  /** What the booking called the value. */
  readonly label: string | undefined;
}

/** How often bookings gave one value. */
export interface ValueCount {
  readonly value: BookingValue;
  readonly count: number;
  /** The latest end of a booking with the value. */
  readonly lastMs: number;
  readonly label?: string;
}

/** The most frequent value first, then the most recent one, then the one that came first. */
export function countValues(booked: readonly BookedValue[]): ValueCount[] {
  const counts = new Map<BookingValue, ValueCount>();
  for (const { value, atMs, label } of booked) {
    const known = counts.get(value);
    const isLatest = known === undefined || atMs >= known.lastMs;
    const newLabel = isLatest ? (label ?? known?.label) : (known.label ?? label);
    counts.set(value, {
      value,
      count: (known?.count ?? 0) + 1,
      lastMs: isLatest ? atMs : known.lastMs,
      ...(newLabel !== undefined && { label: newLabel }),
    });
  }
  return [...counts.values()].sort((a, b) => b.count - a.count || b.lastMs - a.lastMs);
}
