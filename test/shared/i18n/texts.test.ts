import assert from 'node:assert/strict';
import { afterEach, test } from 'node:test';
import {
  contextDisplayLabel,
  dateTimeFormat,
  getFormatLocale,
  getLanguage,
  type Language,
  MAX_CACHED,
  nameLocale,
  numberFormat,
  resolveFormatLocale,
  resolveLanguage,
  setFormatLocale,
  setLanguage,
} from '../../../src/shared/i18n/texts.js';

afterEach(() => {
  setLanguage('de');
  setFormatLocale('de-AT');
});

test('the language follows the setting, then the preferred languages, then English', () => {
  const cases: [string, unknown[], Language][] = [
    ['system', ['it-IT', 'en-US'], 'en'],
    ['system', ['fr-FR', 'de_CH'], 'de'],
    ['system', [null, ' DE-at '], 'de'],
    ['system', [], 'en'],
    ['de', ['en-US'], 'de'],
    ['en', ['de-AT'], 'en'],
  ];
  for (const [setting, preferred, expected] of cases) {
    assert.equal(resolveLanguage(setting, preferred), expected, `${setting} over ${preferred}`);
  }
  setLanguage('fr');
  assert.equal(getLanguage(), 'de');
});

test('an unusable regional format falls back to the usual one of the language', () => {
  const cases: [unknown, Language, string][] = [
    ['de_AT', 'de', 'de-AT'],
    ['de-at', 'en', 'de-AT'],
    ['en-US', 'de', 'en-US'],
    [undefined, 'en', 'en-GB'],
    [' ', 'de', 'de-AT'],
    ['xx-YY', 'en', 'en-GB'],
    ['not a tag', 'de', 'de-AT'],
  ];
  for (const [tag, language, expected] of cases) {
    assert.equal(resolveFormatLocale(tag, language), expected, String(tag));
  }
});

test('a bad tag leaves the regional format in place', () => {
  setFormatLocale('en-US');
  for (const tag of ['', 'xx-YY', 'not a tag', null]) {
    setFormatLocale(tag);
  }
  assert.equal(getFormatLocale(), 'en-US');
});

test('names of weekdays follow the language, and the region where it speaks it', () => {
  const cases = [
    ['de', 'de-AT', 'de-AT'],
    ['en', 'de-AT', 'en'],
    ['en', 'en-US', 'en-US'],
    ['de', 'en-US', 'de'],
  ] as const;
  for (const [language, format, expected] of cases) {
    setLanguage(language);
    setFormatLocale(format);
    assert.equal(nameLocale(), expected);
  }
});

test('a formatter is built once, until its cache overflows', () => {
  const first = numberFormat({ maximumFractionDigits: 1 });
  assert.equal(numberFormat({ maximumFractionDigits: 1 }), first);
  for (let digits = 0; digits < MAX_CACHED; digits++) {
    numberFormat({ minimumIntegerDigits: 1 + (digits % 20), maximumFractionDigits: Math.floor(digits / 20) });
  }
  assert.notEqual(numberFormat({ maximumFractionDigits: 1 }), first);
});

test('times follow a machine that travels to another zone', () => {
  const noon = Date.UTC(2026, 0, 5, 12);
  const format = () => dateTimeFormat({ hour: '2-digit', minute: '2-digit' }).format(noon);
  const before = process.env['TZ'];
  try {
    process.env['TZ'] = 'Europe/Vienna';
    assert.equal(format(), '13:00');
    process.env['TZ'] = 'Asia/Tokyo';
    assert.equal(format(), '21:00');
  } finally {
    if (before === undefined) delete process.env['TZ'];
    else process.env['TZ'] = before;
  }
});

test('only the key of a context decides whether its label is translated', () => {
  setLanguage('en');
  const cases = [
    ['besprechung:app:teams', 'Besprechung (Teams)', 'Meeting (Teams)'],
    ['besprechung:x', 'Besprechung: Plan\nfor May', 'Meeting: Plan\nfor May'],
    ['besprechung:x', 'Besprechungsraum', 'Besprechungsraum'],
    ['web', 'anything', 'Web'],
    ['arbeitsbereich:mail', 'E-Mail', 'E-Mail'],
    ['app:', 'unbekannt', 'unknown'],
  ] as const;
  for (const [key, label, expected] of cases) {
    assert.equal(contextDisplayLabel(key, label), expected);
  }
  setLanguage('de');
  assert.equal(contextDisplayLabel('besprechung:app:teams', 'Besprechung (Teams)'), 'Besprechung (Teams)');
});
