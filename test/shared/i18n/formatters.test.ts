import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import {
  collectorLabel,
  collectorStateExplanation,
  dayKeyOf,
  dayKeysToRange,
  dayKeyToStartMs,
  formatBytes,
  formatClock,
  formatClockSeconds,
  formatCompactCount,
  formatCost,
  formatCredits,
  formatDateTime,
  formatDayLong,
  formatDayMonthDigits,
  formatDuration,
  formatNumber,
  formatPercent,
  formatRange,
  formatTimeOfDay,
  formatTokens,
  SIGNAL_LABELS,
  shiftDayKey,
  signalLabel,
  weekdayName,
} from '../../../src/shared/i18n/formatters.js';
import { setFormatLocale, setLanguage } from '../../../src/shared/i18n/texts.js';

process.env['TZ'] = 'Europe/Vienna';

const HOUR_MS = 3_600_000;
const MINUTE_MS = 60_000;

beforeEach(() => speak('de', 'de-AT'));

function speak(language: string, format: string): void {
  setLanguage(language);
  setFormatLocale(format);
}

/** The no-break spaces of the locale data as ordinary ones. */
function plain(text: string): string {
  return text.replace(/[\u00a0\u202f]/g, ' ');
}

test('numbers, sizes, counts and costs in German on an Austrian machine', () => {
  const cases: [string, string][] = [
    [formatNumber(1234.5, 1), '1 234,5'],
    [formatNumber(12.345, 2), '12,35'],
    [formatNumber(-0.04, 1), '0'],
    [formatNumber(2.5), '3'],
    [formatNumber(-2.5), '-3'],
    [formatNumber(Number.NaN), '–'],
    [formatCompactCount(9876), '9 876'],
    [formatCompactCount(51_700), '51,7k'],
    [formatCompactCount(517_000), '517k'],
    [formatCompactCount(1_234_567), '1235k'],
    [formatCompactCount(Number.POSITIVE_INFINITY), '–'],
    [formatPercent(0.74), '74 %'],
    [formatPercent(0.004), '< 1 %'],
    [formatPercent(0.005), '1 %'],
    [formatPercent(1.5), '100 %'],
    [formatPercent(Number.NaN), '0 %'],
    [formatBytes(1023), '1023 B'],
    [formatBytes(1024), '1 kB'],
    [formatBytes(1536), '1,5 kB'],
    [formatBytes(1_048_575), '1024 kB'],
    [formatBytes(5120 * 1024 ** 4), '5120 TB'],
    [formatBytes(-1), '–'],
    [formatTokens(999.6), '1 000'],
    [formatTokens(12_345), '12,3 Tsd.'],
    [formatTokens(999_999), '1 000 Tsd.'],
    [formatTokens(1_200_000), '1,2 Mio.'],
    [formatTokens(1e12), '1 000 Mrd.'],
    [formatCredits(0), '0 Credits'],
    [formatCredits(0.004), '< 0,01 Credits'],
    [formatCredits(0.005), '0,01 Credits'],
    [formatCredits(1.004), '1 Credit'],
    [formatCredits(null), '–'],
    [formatCost(12.345), '12,35 €'],
    [formatCost(12.345, 'USD'), '$ 12,35'],
    [formatCost(0.004), '< 0,01 €'],
    [formatCost(-0.004), '0,00 €'],
    [formatCost(-3.5), '-3,50 €'],
    [formatCost(1234.5), '1 234,50 €'],
  ];
  for (const [actual, expected] of cases) {
    assert.equal(plain(actual), expected);
  }
});

test('the words and signs of an English window', () => {
  speak('en', 'en-GB');
  assert.equal(formatTokens(12_345), '12.3k');
  assert.equal(formatTokens(3e9), '3B');
  assert.equal(formatCost(-3.5), '-€3.50');
  assert.equal(formatCost(0.004, 'USD'), '< $0.01');
  assert.equal(formatCredits(1.15), '1.15 credits');
});

test('a duration changes its unit before it is rounded', () => {
  const cases: [number, string][] = [
    [0, '–'],
    [400, '1 s'],
    [59_600, '60 s'],
    [60_000, '1 min'],
    [89_999, '1 min'],
    [90_000, '2 min'],
    [59.5 * MINUTE_MS, '1 h 00 min'],
    [125 * MINUTE_MS, '2 h 05 min'],
    [1234 * HOUR_MS, '1 234 h 00 min'],
  ];
  for (const [ms, expected] of cases) {
    assert.equal(plain(formatDuration(ms)), expected);
  }
});

test('clocks and dates follow the region, names the language', () => {
  const morning = new Date(2026, 8, 20, 8, 5, 23).getTime();
  assert.equal(formatClock(morning), '08:05');
  assert.equal(formatClockSeconds(morning), '08:05:23');
  assert.equal(formatRange(morning, morning + 75 * MINUTE_MS), '08:05–09:20');
  assert.equal(formatRange(morning, null), '08:05');
  assert.equal(formatTimeOfDay(24, 0), '00:00');
  assert.equal(formatDateTime(morning), '20.09.2026 08:05');
  assert.equal(formatDateTime(null), '–');
  assert.equal(formatDayMonthDigits(morning), '20.09.');
  assert.equal(formatDayLong('2026-09-20'), 'Sonntag, 20.09.2026');
  assert.equal(formatDayLong('no day'), 'no day');

  speak('de', 'en-US');
  assert.equal(formatClock(morning), '8:05\u00a0AM');
  assert.equal(plain(formatTimeOfDay(8, 5)), '8:05 AM');
  assert.equal(formatDayLong('2026-09-20'), 'Sonntag, 09/20/2026');

  speak('en', 'en-GB');
  assert.equal(formatDayLong('2026-09-20'), 'Sunday, 20/09/2026');
  assert.deepEqual(
    [7, -1, 3.9].map((weekday) => weekdayName(weekday, 'long')),
    ['Sunday', 'Saturday', 'Wednesday'],
  );
  speak('de', 'de-AT');
  assert.equal(weekdayName(0, 'short'), 'So');
});

test('day keys follow the local calendar', () => {
  assert.equal(dayKeyOf(new Date(2026, 0, 2, 23, 59).getTime()), '2026-01-02');
  assert.equal(dayKeyToStartMs('2026-02-30'), new Date(2026, 2, 2).getTime());
  for (const refused of ['2026-9-20', '2026-09-20T00:00', '', null]) {
    assert.equal(dayKeyToStartMs(refused), null);
  }
  assert.equal(shiftDayKey('2026-01-31', 1), '2026-02-01');
  assert.equal(shiftDayKey('2026-03-01', -1), '2026-02-28');
  assert.equal(shiftDayKey('2026-03-29', 1), '2026-03-30');

  const springForward = dayKeysToRange('2026-03-29', '2026-03-29');
  assert.equal(springForward && springForward.toMs - springForward.fromMs, 23 * HOUR_MS);
});

test('labels follow the language without being built again', () => {
  assert.equal(SIGNAL_LABELS['computer.active'], 'Rechner an');
  setLanguage('en');
  assert.equal(SIGNAL_LABELS['computer.active'], 'Computer on');
  assert.equal(signalLabel('toString'), 'toString');
  const cases = [
    ['store', 'Database'],
    ['remote:build-01', 'Computer build-01'],
    ['remote:build-01:sessions', 'Computer build-01 – SSH sessions'],
    ['remote:build-01:other', 'remote:build-01:other'],
    ['remote:Build', 'remote:Build'],
  ] as const;
  for (const [collector, expected] of cases) {
    assert.equal(collectorLabel(collector), expected);
  }
});

test('what is said of the window in front is not said of another source', () => {
  setLanguage('en');
  const cases = [
    ['unsupported', 'linux', 'windows', /^Under Wayland/],
    ['unsupported', 'linux', 'microphone', /^This platform/],
    ['untested', 'darwin', 'windows', /window titles stay empty/],
    ['untested', 'darwin', 'wifi', /^Not tested on this platform/],
  ] as const;
  for (const [state, platform, collector, sentence] of cases) {
    assert.match(collectorStateExplanation(state, platform, collector), sentence);
  }
});
