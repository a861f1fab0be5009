import { clipSpan } from '../attribution/foreground.js';
import { MINUTE_MS } from '../base/time.js';
import { type BookingRow, bookedSpan, type TimeFields, templateKeyOf } from './bookingRow.js';
import type { BookingModel } from './bookingTemplates.js';

export interface BookedMinute {
  readonly minuteMs: number;
  /** The key of the template it was booked on. */
  readonly key: string;
}

/** The minutes of a local day that the user booked, in time order. Where bookings overlap the first one counts. */
export function labelMinutesFromBookings(
  rows: readonly BookingRow[],
  { discriminators }: Pick<BookingModel, 'discriminators'>,
  dayStartMs: number,
  dayEndMs: number,
  options: TimeFields = {},
): BookedMinute[] {
  const keys = new Map<number, string>();
  for (const row of rows) {
    const booked = bookedSpan(row, options);
    const span = booked && clipSpan(booked.beginMs, booked.endMs, dayStartMs, dayEndMs);
    if (span === null) continue;
    const key = templateKeyOf(discriminators, row);
    const firstMs = dayStartMs + Math.ceil((span.beginMs - dayStartMs) / MINUTE_MS) * MINUTE_MS;
    for (let minuteMs = firstMs; minuteMs < span.endMs; minuteMs += MINUTE_MS) {
      if (!keys.has(minuteMs)) keys.set(minuteMs, key);
    }
  }
  return [...keys].map(([minuteMs, key]) => ({ minuteMs, key })).sort((a, b) => a.minuteMs - b.minuteMs);
}
