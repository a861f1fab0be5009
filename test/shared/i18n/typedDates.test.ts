import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setFormatLocale } from '../../../src/shared/i18n/texts.js';
import { formatTypedDate, parseTypedDate } from '../../../src/shared/i18n/typedDates.js';

test('a typed day is read in the order of the region, and a day that does not exist is none', () => {
  const cases = [
    ['de-AT', '5.10.2026', '2026-10-05'],
    ['de-AT', ' 05.10.26 ', '2026-10-05'],
    ['en-US', '5/10/2026', '2026-05-10'],
    ['en-US', '2026-10-05', '2026-10-05'],
    ['de-AT', '31.02.2026', null],
    ['de-AT', '05.10.202', null],
    ['de-AT', '05.10.', null],
  ] as const;
  for (const [locale, text, dayKey] of cases) {
    setFormatLocale(locale);
    assert.equal(parseTypedDate(text), dayKey, `${text} in ${locale}`);
  }
});

test('what a field shows is read back as the same day, also with other digits and calendars', () => {
  for (const locale of ['de-AT', 'en-US', 'ja-JP', 'ko-KR', 'bg-BG', 'ar-EG', 'fa-IR', 'th-TH']) {
    setFormatLocale(locale);
    assert.equal(parseTypedDate(formatTypedDate('2026-10-05')), '2026-10-05', locale);
  }
});
