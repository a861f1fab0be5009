import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { DASHBOARD_TITLES } from '../../../../src/main/checks/shots/plan.js';
import type { AgentUsageGroup, AgentUsageReport } from '../../../../src/shared/agents/usage.js';
import type { DayAnalytics } from '../../../../src/shared/analytics/dayAnalytics.js';
import type { RangeAnalytics } from '../../../../src/shared/analytics/rangeAnalytics.js';
import { shiftDayKey } from '../../../../src/shared/i18n/formatters.js';
import { analyticsDay } from '../../../support/analyticsDays.js';
import { at } from '../../../support/at.js';
import { PageStage } from '../../../support/pages.js';
import { BOOTSTRAP } from '../../../support/trackerAnswers.js';
import { workingWeeks } from '../../../support/workingWeeks.js';
import { computed, insightsAnswers, openInsights, showDashboard, storeChoices, textsOf } from '../../insightsPage.js';
import { click } from '../../settingsPage.js';

const stage = new PageStage();
after(() => stage.close());

/** From a Monday to a Sunday. */
const WEEK = { fromDayKey: '2025-09-08', toDayKey: '2025-09-14' };
const NOTHING = workingWeeks(WEEK, '9999');
const WORKED = { computerOnMs: at('8'), userActiveMs: at('6') };

type Week = readonly Partial<DayAnalytics>[];

interface Shown extends Partial<Omit<RangeAnalytics, 'days'>> {
  /** From Monday on. */
  readonly days: Week;
  readonly before?: Week;
  readonly hideWeekends?: boolean;
}

async function show(id: string, { days, before = [], hideWeekends, ...range }: Shown, answers = {}) {
  const page = await stage.open({
    answers: insightsAnswers(({ fromDayKey, toDayKey }) => {
      const week = fromDayKey === WEEK.fromDayKey ? days : before;
      const full = week.map((day, i) => analyticsDay(shiftDayKey(fromDayKey, i), { ...WORKED, ...day }));
      return { ...NOTHING, ...range, fromDayKey, toDayKey, days: full };
    }, answers),
  });
  const choice = JSON.stringify({ preset: 'custom', ...WEEK, hideWeekends });
  await storeChoices(page, { 'insights.range.v1': choice, 'insights.dashboard.v1': id });
  await openInsights(page);
  await computed(page);
  return { page, texts: (selector: string) => textsOf(page, selector) };
}

test('hidden weekends leave the average, not the sums, and the summary is copied with its workspaces', async () => {
  const copied: unknown[] = [];
  const shop = { contextMinutes: { shop: 60 } };
  const { page, texts } = await show(
    'ueberblick',
    { days: [shop, {}, {}, {}, {}, { ...shop, userActiveMs: at('1') }], before: [{}, {}], hideWeekends: true },
    {
      'tracker:clipboard-write': (payload: unknown) => copied.push(payload) > 1,
      'tracker:config-get': { ...BOOTSTRAP.config, colours: { byContext: { shop: { colour: 'w3' } } } },
    },
  );
  assert.deepEqual((await texts('.ins-kpi')).slice(0, 3), [
    'Aktive Zeit | 31:00 | kein Vergleich',
    'Ø je Arbeitstag | 6 h 00 min | kein Vergleich',
    'Tage mit Aktivität | 6 | von 6 Tagen | kein Vergleich',
  ]);
  assert.equal(
    await page.run(() => document.querySelector<HTMLElement>('.ins-rank-fill')?.style.background),
    'var(--w3)',
  );
  assert.deepEqual(await texts('.ins-nav-item.is-empty .ins-nav-name'), [
    'Meetings & Kommunikation',
    'KI-Agenten',
    'Code & Dateien',
    'Orte (WLAN)',
  ]);
  for (const outcome of ['Kopieren hat nicht geklappt', 'Kopiert']) {
    await click(page, '[data-focus="copy-summary"]');
    await page.until((text) => document.querySelector('.ins-card [role="status"]')?.textContent === text, outcome);
  }
  const { text } = copied[0] as { text: string };
  assert.match(
    text,
    /^Zusammenfassung 08\.09\.–14\.09\.2025\n\nIm Zeitraum .*\n\nArbeitsbereiche:\n- shop: 2 h 00 min$/s,
  );

  await showDashboard(page, 'meetings');
  assert.equal((await texts('.ins-kpi'))[3], 'Ø Dauer | – | kein Vergleich');
  assert.deepEqual(await texts('.ins-nodata'), ['keine Daten', 'keine Daten', 'keine Daten', 'keine Daten']);
  await showDashboard(page, 'rhythmus');
  assert.equal((await texts('.ins-heat')).length, 5 * 24);
});

test('a noise filter that holds the microphone all day makes no time in calls', async () => {
  const filtered = { meetingMs: at('10'), meetingByAppMs: { easyeffects: at('10') }, presentMinutes: 90 };
  const call = (begin: string, end: string) => ({ beginMs: at(begin), endMs: at(end), app: 'Teams' });
  const { page, texts } = await show('ueberblick', {
    days: [filtered, { ...filtered, meetings: [call('9', '9:30'), call('9:15', '9:45')] }],
  });
  assert.equal((await texts('.ins-kpi'))[3], 'Calls | 2 | 45 min | kein Vergleich');
  await showDashboard(page, 'meetings');
  assert.deepEqual(await texts('.ins-kpi'), [
    'Zeit in Calls | 45 min | kein Vergleich',
    'Anteil an der Arbeitszeit | 25 % | kein Vergleich',
    'Calls | 2 | kein Vergleich',
    'Ø Dauer | 23 min | kein Vergleich',
    'Meetingfreie Tage | 1 | von 2 Tagen mit Aktivität | kein Vergleich',
  ]);
  const [perDay] = await page.run(() =>
    [...document.querySelectorAll('.ins-page svg')].map((chart) => chart.ariaLabel),
  );
  assert.equal(perDay?.replaceAll('\u00a0', ' '), 'Mikrofonzeit je Tag, insgesamt 20 h 00 min');
  assert.ok(!(await texts('.ins-note')).join().includes('kein Mikrofon'));
});

test('each application in calls has a colour of its own, and the windows keep theirs', async () => {
  // Each two of these prefer one colour, and the windows alone use up the palette.
  const calls = { Teams: at('2'), chrome: at('1'), Slack: at('0:30'), Discord: at('0:20') };
  const windows = Object.fromEntries(Array.from({ length: 12 }, (_, i) => [`app ${i}`, at('1')]));
  const { page } = await show('meetings', {
    days: [{ meetingMs: at('3'), meetingByAppMs: calls, appMs: { ...windows, chrome: at('5') } }],
  });
  const colours = await page.run(() =>
    [...(document.querySelector('.ins-legend')?.querySelectorAll<HTMLElement>('.ins-swatch') ?? [])].map(
      (swatch) => swatch.style.background,
    ),
  );
  assert.equal(new Set(colours).size, 4, colours.join());
  assert.equal(colours[1], 'var(--w1)');
});

test('the days elsewhere of both periods are counted against the main place of the current one', async () => {
  const place = (name: string) => ({ wifiActiveMs: { [name]: at('5') } });
  const { texts } = await show('orte', {
    days: [place('Office'), place('Office'), place(''), { wifiActiveMs: { Train: at('0:14') }, userActiveMs: 0 }],
    before: [place('Home'), place('Home'), place('Home'), place('Home')],
  });
  assert.deepEqual((await texts('.ins-kpi')).slice(0, 3), [
    'Orte | 2 | ▲ 100 %',
    'Hauptort | 67 % | Office | ▼ 33 Pp.',
    'Tage woanders | 1 | nicht hauptsächlich in „Office“ | ▼ 75 %',
  ]);
  assert.deepEqual(await texts('.ins-rank-label'), ['Office', 'verborgenes Netz']);
});

test('the sources of a day tell serious errors from brief ones, and a failed day says why', async () => {
  const { texts } = await show('datenbasis', {
    days: [
      { signalCounts: { future: 100, 'tracker.error': 7 }, trackerErrors: 2, trackerBriefErrors: 5 },
      { signalCounts: { future: 26, 'tracker.error': 1 }, trackerBriefErrors: 1, truncated: true },
    ],
    failedDays: [{ dayKey: '2025-09-10', message: 'too slow' }],
  });
  assert.deepEqual(await texts('.ins-matrix thead'), ['Tag | Aufzeichnungsfehler | future | Pausiert | Gekürzt']);
  assert.deepEqual(await texts('td:is(.is-error, .is-level-2, .is-warn)'), ['7', '26', 'ja']);
  assert.deepEqual(await texts('.ins-kpi-sub'), ['von 3 Tagen', 'und 6 kurze Aussetzer']);
  assert.deepEqual(await texts('.ins-failed li'), ['Mittwoch, 10.09.2025 | too slow']);
  assert.match((await texts('.ins-messages')).join(), /^Ein Tag konnte nicht berechnet werden/);
});

test('the sources of a day name the shade that means more in the theme on the screen', async (t) => {
  const { page } = await show('datenbasis', { days: [{ signalCounts: { future: 1 } }] });
  const { look } = stage.shell;
  const { theme } = look;
  t.after(() => {
    look.theme = theme;
  });
  for (const [shown, words] of [
    ['dark', 'je heller, desto mehr'],
    ['light', 'je dunkler, desto mehr'],
  ] as const) {
    look.theme = shown;
    await page.until((said) => document.querySelector('.ins-page')?.textContent.includes(said), words);
  }
});

test('credits stay apart from money, and an unknown price never looks like nothing', async () => {
  const empty = NOTHING.agentUsageByContextModel as AgentUsageReport;
  const group = (context: string, model: string, costUsd: number | null, nanoAiu?: number): AgentUsageGroup => {
    const counts = { input: 100, output: 0, cacheRead: 0, cacheCreation5m: 0, cacheCreation1h: 0 };
    const tokens = { [model]: { ...counts, ...(nanoAiu && { nanoAiu }) } };
    return { ...empty.totals, key: { context, contextLabel: context.toUpperCase(), model }, tokens, costUsd };
  };
  const groups = [
    group('lib', 'house', null),
    group('shop', 'copilot/x', null, 1.15e9),
    ...['a', 'b', 'c', 'd'].map((model, i) => group('shop', model, i + 1)),
  ];
  const { texts } = await show('agenten', {
    days: [{ agents: { ...analyticsDay(WEEK.fromDayKey).agents, sessions: 1 } }],
    agentUsageByModel: null,
    agentUsageByContextModel: { ...empty, groups, totals: { ...empty.totals, unknownModels: ['copilot/x', 'house'] } },
  });
  const card = '.ins-card:has(.ins-rank):has(.ins-table)';
  assert.deepEqual(await texts(`${card} .ins-rank-row`), [
    'SHOP | 10,00 € | 100 % | 500 Token',
    'LIB | – | – | 100 Token',
  ]);
  assert.deepEqual(await texts(`${card} thead`), ['Arbeitsbereich | d | c | b | a | 2 weitere | Summe']);
  assert.deepEqual(await texts(`${card} td:nth-last-child(-n + 2)`), [
    '1,15 Credits | 100 Token',
    '10,00 € · 1,15 Credits | 500 Token',
    '– | 100 Token',
    '– | 100 Token',
  ]);
  assert.match(
    (await texts(`${card} .ins-note`)).join(),
    /^„2 weitere“: house, copilot\/x\. .* Ohne Preis: house\. Copilot/,
  );
  assert.ok(
    (await texts('.ins-note')).includes('Der Token-Verbrauch konnte für diesen Zeitraum nicht berechnet werden.'),
  );
});

test('the screenshot run finds the dashboards by the titles that they have', async () => {
  const { texts } = await show('ueberblick', { days: [{}] });
  const titles = await texts('.ins-nav-name');
  for (const { de } of Object.values(DASHBOARD_TITLES)) assert.ok(titles.includes(de), de);
});
