import { dayKeyOf, dayKeyToStartMs } from './formatters.js';
import { dateTimeFormat, t } from './texts.js';

/** Whatever the region counts its years by, a typed day is one of the calendar that day keys use. */
const TYPED: Intl.DateTimeFormatOptions = {
  day: '2-digit',
  month: '2-digit',
  year: 'numeric',
  calendar: 'gregory',
  numberingSystem: 'latn',
};

const PLACEHOLDERS = new Map([
  ['day', { de: 'TT', en: 'dd' }],
  ['month', { de: 'MM', en: 'mm' }],
  ['year', { de: 'JJJJ', en: 'yyyy' }],
]);

/** A day as it is typed in the regional format, such as "05.10.2026"; empty for a text that is no day key. */
export function formatTypedDate(dayKey: string): string {
  const startMs = dayKeyToStartMs(dayKey);
  return startMs === null ? '' : dateTimeFormat(TYPED).format(startMs);
}

/** What an empty field shows, such as "TT.MM.JJJJ". */
export function typedDatePattern(): string {
  return regionalParts()
    .map(({ type, value }) => t(PLACEHOLDERS.get(type) ?? { de: value, en: value }))
    .join('');
}

/** The key of a day typed in the regional order or as `YYYY-MM-DD`; null where there is no such day. */
export function parseTypedDate(text: string): string | null {
  const numbers = text.match(/\d+/g) ?? [];
  if (numbers.length !== 3) return null;
  const order = /^\s*\d{4}-/.test(text)
    ? ['year', 'month', 'day']
    : regionalParts()
        .map(({ type }): string => type)
        .filter((type) => PLACEHOLDERS.has(type));
  const digits = (part: string) => (numbers[order.indexOf(part)] ?? '').padStart(2, '0');
  const year = numbers[order.indexOf('year')] ?? '';
  const key = `${year.length === 2 ? `20${year}` : year}-${digits('month')}-${digits('day')}`;
  const startMs = dayKeyToStartMs(key);
  // The 31st of February would roll over into March.
  return startMs !== null && dayKeyOf(startMs) === key ? key : null;
}

function regionalParts(): Intl.DateTimeFormatPart[] {
  return dateTimeFormat(TYPED).formatToParts(0);
}
