import assert from 'node:assert/strict';
import { test } from 'node:test';
import { formatNumber } from '../../../src/shared/i18n/formatters.js';
import { setFormatLocale } from '../../../src/shared/i18n/texts.js';
import { parseTypedAmount, parseTypedWhole } from '../../../src/shared/i18n/typedNumbers.js';

const NONE = Number.NaN;

test('a typed number is the one that the region means by it, or none', () => {
  const cases = [
    // The region, the text, as a whole number, as an amount.
    ['de-DE', ' 0365 ', 365, 365],
    ['de-DE', '-5', -5, -5],
    ['de-DE', '1.000', 1000, 1000],
    ['de-DE', '1,000', NONE, NONE],
    ['de-DE', '0.500', NONE, NONE],
    ['de-DE', '1234.567', NONE, NONE],
    ['de-DE', '7,5', NONE, 7.5],
    ['de-DE', '1.00', NONE, 1],
    ['de-DE', ',5', NONE, 0.5],
    ['de-DE', '7,', NONE, 7],
    ['de-DE', '1.200,50', NONE, 1200.5],
    ['de-DE', '1.200.50', NONE, NONE],
    ['de-DE', '1,200.50', NONE, NONE],
    ['de-AT', '1 000', 1000, 1000],
    ['de-AT', '1.000', NONE, NONE],
    ['de-AT', '7 5', NONE, NONE],
    ['de-CH', "1'200.50", NONE, 1200.5],
    ['es-ES', '1.000', 1000, 1000],
    ['en-US', '100,000', 100_000, 100_000],
    ['en-US', '1.000', NONE, NONE],
    ['en-US', '1e3', NONE, NONE],
    ['en-US', '$20.50', NONE, NONE],
    ['en-US', '.', NONE, NONE],
    ['en-US', '', NONE, NONE],
  ] as const;
  for (const [locale, text, ...expected] of cases) {
    setFormatLocale(locale);
    assert.deepEqual([parseTypedWhole(text), parseTypedAmount(text)], expected, `${locale}: ${text}`);
  }
});

test('what a field or its refusal writes reads back as the same number', () => {
  for (const locale of ['de-DE', 'de-AT', 'de-CH', 'en-US', 'en-IN', 'fr-FR', 'es-ES', 'ar-EG', 'fa-IR', 'bn-BD']) {
    setFormatLocale(locale);
    for (const value of [0, 0.5, 1.67, 3650, 1200.5, 100_000]) {
      for (const text of [formatNumber(value, 2, false), formatNumber(value, 2, true)]) {
        const expected = [Number.isInteger(value) ? value : NONE, value];
        assert.deepEqual([parseTypedWhole(text), parseTypedAmount(text)], expected, `${locale}: ${text}`);
      }
    }
  }
});
