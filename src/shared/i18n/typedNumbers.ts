import { numberFormat } from './texts.js';

/**
 * A whole number: digits alone, or grouped exactly as the regional format does it. Not a number for anything else, as
 * "1.000" is a thousand to one reader and one to the next.
 */
export function parseTypedWhole(text: string): number {
  const typed = plain(text);
  if (/^[+-]?\d+$/.test(typed)) return Number(typed);
  const value = Number(typed.replace(/[^\d-]/g, ''));
  return typed === plain(numberFormat({ useGrouping: 'always' }).format(value)) ? value : Number.NaN;
}

/** A whole number, or one with decimals behind a comma or a point. Exactly three digits are never taken for decimals. */
export function parseTypedAmount(text: string): number {
  const [, whole = '', sign, decimals = ''] = /^(.*)([.,])(\d*)$/.exec(plain(text)) ?? [];
  if (sign === undefined || decimals.length === 3) return parseTypedWhole(text);
  if (whole.includes(sign)) return Number.NaN;
  if (whole !== '' && Number.isNaN(parseTypedWhole(whole))) return Number.NaN;
  return Number(`${whole.replace(/[^\d-]/g, '')}.${decimals}`);
}

/** With the keys of any keyboard in place of the region's own digits, blanks, apostrophe and Arabic decimal sign. */
function plain(text: string): string {
  const digits = Array.from({ length: 10 }, (_, digit) => numberFormat().format(digit));
  return text
    .trim()
    .replace(/\p{Nd}/gu, (digit) => (digits.includes(digit) ? String(digits.indexOf(digit)) : digit))
    .replace(/\s/g, ' ')
    .replaceAll('’', "'")
    .replaceAll('\u066b', '.');
}
