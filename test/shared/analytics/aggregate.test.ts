import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { contextRows, foldContextKinds } from '../../../src/shared/analytics/aggregate/contextRows.js';
import { isDayKey, isoWeek } from '../../../src/shared/analytics/aggregate/dayKeys.js';
import { describeDelta } from '../../../src/shared/analytics/aggregate/deltas.js';
import { formatFinePercent, formatKpiDuration } from '../../../src/shared/analytics/aggregate/figureTexts.js';
import {
  isWeekendOnly,
  normalizeRange,
  presetRange,
  previousRange,
} from '../../../src/shared/analytics/aggregate/ranges.js';
import { longestMeetingFreeMs, recoveryFindings } from '../../../src/shared/analytics/aggregate/rhythm.js';
import { OTHER_KEY, planStack, stackRow } from '../../../src/shared/analytics/aggregate/stacks.js';
import { summarySentences } from '../../../src/shared/analytics/aggregate/summarySentences.js';
import type { DayAnalytics } from '../../../src/shared/analytics/dayAnalytics.js';
import { setFormatLocale, setLanguage } from '../../../src/shared/i18n/texts.js';
import { analyticsDay, dayWindow } from '../../support/analyticsDays.js';
import { at, span } from '../../support/at.js';

beforeEach(() => {
  setLanguage('de');
  setFormatLocale('de-AT');
});

const range = (text: string) => ({ fromDayKey: text.slice(0, 10), toDayKey: text.slice(-10) });
const plain = (text: string) => text.replaceAll('\u00a0', ' ');

function workday(dayKey: string, times: string, fields: Partial<DayAnalytics> = {}, breaks: string[] = []) {
  const { fromMs } = dayWindow(dayKey);
  const onDay = (text: string) => ({ beginMs: fromMs + span(text).beginMs, endMs: fromMs + span(text).endMs });
  const { beginMs, endMs } = onDay(times);
  const day = { firstActiveMs: beginMs, lastActiveMs: endMs, userActiveMs: endMs - beginMs, breaks: breaks.map(onDay) };
  return analyticsDay(dayKey, { ...day, ...fields });
}

test('day keys are dates of the calendar, with its weeks', () => {
  assert.deepEqual(['2024-02-29', '2026-02-30', '2026-2-3'].map(isDayKey), [true, false, false]);
  assert.deepEqual(['2026-01-01', '2027-01-01', '2024-12-30'].map(isoWeek), [
    { year: 2026, week: 1 },
    { year: 2026, week: 53 },
    { year: 2025, week: 1 },
  ]);
  const ranges = ['2026-10-03 2026-10-04', '2026-10-04 2026-10-10', '2026-10-04 2026-10-03'];
  assert.deepEqual(ranges.map(range).map(isWeekendOnly), [true, false, false]);
});

test('presets, previous periods and typed ranges have their days', () => {
  for (const [preset, days] of [
    ['yesterday', '2026-10-06'],
    ['this-week', '2026-10-05 2026-10-07'],
    ['last-week', '2026-09-28 2026-10-04'],
    ['last-month', '2026-09-01 2026-09-30'],
    ['last-8-weeks', '2026-08-17 2026-10-07'],
    ['unheard of', '2026-09-24 2026-10-07'],
  ] as const) {
    assert.deepEqual(presetRange(preset, '2026-10-07'), range(days), preset);
  }
  for (const [days, previous] of [
    ['2026-10-05 2026-10-07', '2026-09-28 2026-09-30'],
    ['2026-09-01 2026-09-30', '2026-08-01 2026-08-31'],
    ['2024-03-01 2024-03-30', '2024-02-01 2024-02-29'],
    ['2026-01-01 2026-01-15', '2025-12-01 2025-12-15'],
    ['2026-03-01', '2026-02-22'],
    ['2026-09-24 2026-10-07', '2026-09-10 2026-09-23'],
  ] as const) {
    assert.deepEqual(previousRange(range(days)), range(previous), days);
  }
  for (const [typed, days, clamped] of [
    ['2026-10-10 2026-10-01', '2026-10-01 2026-10-06', false],
    ['2026-11-01 2026-11-05', '2026-10-06', false],
    ['2026-08-06 2026-02-30', '2026-08-06 2026-10-06', false],
    ['2026-06-01 2026-10-06', '2026-08-06 2026-10-06', true],
  ] as const) {
    assert.deepEqual(normalizeRange(range(typed), '2026-10-06', 62), { ...range(days), clamped }, typed);
  }
});

test('figures and their changes read as they should', () => {
  const percents = [0.004, 0.005, 0.0996, 2.5, -0.00001, Number.NaN].map(formatFinePercent).map(plain);
  assert.deepEqual(percents, ['< 1 %', '0,5 %', '10 %', '250 %', '0 %', '–']);
  assert.deepEqual([0, at('7:14'), at('101:18')].map(formatKpiDuration), ['0 min', '7 h 14 min', '101:18']);
  for (const [kind, current, previous, text] of [
    ['ratio', 0, 0, '± 0 %'],
    ['ratio', 3, 0, '▲ neu'],
    ['ratio', 100.4, 100, '± 0 %'],
    ['ratio', 50, 100, '▼ 50 %'],
    ['ratio', 12, 1, '▲ 12-fach'],
    ['ratio', null, 1, 'kein Vergleich'],
    ['clock', 480, 500, '▼ 20 min früher'],
    ['points', 0.301, 0.298, '± 0 Pp.'],
    ['points', 0.4, 0.25, '▲ 15 Pp.'],
    ['none', 1, 2, ''],
  ] as const) {
    assert.equal(plain(describeDelta(kind, current, previous, true).text), text);
  }
});

test('a stack folds a rest of two and names a rest of one', () => {
  const totals = { a: 9, b: 8, c: 7, tail: 50 };
  assert.deepEqual(planStack(totals, 2, ['none', 'tail']), { keys: ['a', 'b', 'c', 'tail'], rest: [] });
  const plan = planStack({ ...totals, constructor: 20 }, 2, ['tail']);
  assert.deepEqual(plan.keys, ['constructor', 'a', OTHER_KEY, 'tail']);
  assert.deepEqual(stackRow(totals, plan), [0, 9, 15, 50]);
});

const CONTEXTS = [
  { key: 'repo:shop', label: 'Shop', kind: 'workspace' },
  { key: 'besprechung:a', label: 'Besprechung: A', kind: 'meeting' },
  { key: 'besprechung:b', label: 'Besprechung: B', kind: 'meeting' },
] as const;

test('contexts are listed by their time with the unassigned one last, and calls fold into one', () => {
  const contextMinutes = { unklar: 60, 'besprechung:a': 4, 'besprechung:b': 6, 'repo:shop': 30 };
  const day = analyticsDay('2026-10-05', { contextMinutes, commitsByContext: { 'repo:lib': 2 } });
  const rows = contextRows({ contexts: CONTEXTS }, [day]).map(({ label, share, days }) => `${label} ${share} ${days}`);
  assert.deepEqual(rows, [
    'Shop 0.3 1',
    'Besprechung: B 0.06 1',
    'Besprechung: A 0.04 0',
    'repo:lib 0 0',
    'ohne Zuordnung 0.6 1',
  ]);
  const folded = foldContextKinds(contextMinutes, CONTEXTS);
  assert.deepEqual(folded, { unklar: 60, '__gruppe:besprechung': 10, 'repo:shop': 30 });
});

test('recovery findings begin beyond their limits and never reach over a missing day', () => {
  const monday = workday('2026-10-05', '08:00-18:00', {}, ['12:00-12:20', '15:00-15:45']);
  const days = [
    monday,
    workday('2026-10-06', '05:00-23:00', {}, ['11:00-11:30', '17:00-17:30']),
    workday('2026-10-07', '08:00-09:00'),
    workday('2026-10-09', '00:00-01:00'),
  ];
  assert.deepEqual(recoveryFindings(days), {
    longSpans: [{ dayKey: '2026-10-06', spanMs: at('18') }],
    shortRests: [{ ...range('2026-10-06 2026-10-07'), restMs: at('9') }],
    noBreak: [{ dayKey: '2026-10-05', stretchMs: at('7') }],
  });
  const call = { beginMs: monday.fromMs + at('9'), endMs: monday.fromMs + at('10'), app: 'Teams' };
  assert.equal(longestMeetingFreeMs({ ...monday, meetings: [call] }), at('2:40'));
});

test('the summary says what the days say and leaves out what is nothing', () => {
  const quiet = workday('2026-10-05', '08:00-12:00');
  const full = workday('2026-10-06', '08:00-16:00', {
    presentMinutes: 480,
    contextMinutes: { 'besprechung:a': 360, 'repo:shop': 120 },
    meetings: [{ ...span('09:00-10:00'), app: 'Teams' }],
    meetingMs: at('9'),
    focusBlocks: [{ ...span('10:00-10:52'), contextKey: 'repo:shop' }],
    activeByHour: quiet.activeByHour.with(21, at('0:05')),
    agents: { ...quiet.agents, agentHoursMs: at('18') },
    commits: 1,
  });
  const summary = (...days: DayAnalytics[]) =>
    summarySentences({ range: { ...range('2026-10-05 2026-10-06'), contexts: CONTEXTS }, days }).map(plain);
  assert.deepEqual(summary(quiet, full), [
    'Im Zeitraum 05.10.–06.10.2026 warst du an 2 Tagen aktiv, insgesamt 12 h 00 min (Ø 6 h 00 min je Tag).',
    'Der längste Tag war Dienstag, 06.10., mit 8 h 00 min aktiver Zeit.',
    'Der Arbeitsbereich mit der meisten Zeit war „Shop“: 2 h 00 min (25 % der Arbeitszeit).',
    '13 % der Arbeitszeit warst du in Calls (1 Call, zusammen 1 h 00 min).',
    '1 Fokusblock von mindestens 25 Minuten, der längste dauerte 52 min.',
    'An einem Abend warst du nach 20 Uhr noch aktiv.',
    'KI-Agenten haben 18 h 00 min gearbeitet – das 1,5-Fache deiner aktiven Zeit.',
    '1 Commit im Zeitraum.',
  ]);
  setLanguage('en');
  assert.deepEqual(summary(quiet), ['In the period 05.10.–06.10.2026 you were active on 1 day, 4 h 00 min in total.']);
  assert.deepEqual(summary(), ['No activity was recorded in the period 05.10.–06.10.2026.']);
});
