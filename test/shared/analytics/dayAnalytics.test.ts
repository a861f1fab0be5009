import assert from 'node:assert/strict';
import { test } from 'node:test';
import { appCategory, microphoneAppName } from '../../../src/shared/analytics/day/appNames.js';
import { buildDayAnalytics } from '../../../src/shared/analytics/day/buildDayAnalytics.js';
import {
  countContextSwitches,
  findContextRuns,
  findFocusBlocks,
} from '../../../src/shared/analytics/day/minuteContexts.js';
import type { DayAnalyticsInput } from '../../../src/shared/analytics/dayAnalytics.js';
import { HOUR_MS, MINUTE_MS } from '../../../src/shared/base/time.js';
import type { SignalData, SignalType, StoredSignal } from '../../../src/shared/model/signals.js';
import { dayWindow } from '../../support/analyticsDays.js';
import { at, span } from '../../support/at.js';
import { agentSession, captureRow, commitRow, fileRow, windowRow } from '../../support/dayRows.js';
import { signal } from '../../support/signals.js';

process.env['TZ'] = 'UTC';

const row = (type: SignalType, times: string, data: SignalData = {}) => signal({ type, ...span(times), data });
const point = (type: SignalType, time: string, data: SignalData = {}) => signal({ type, beginMs: at(time), data });
const REPOS = ['/work/shop', '/work/shop-fix'].map((workTree, i) => ({ workTree, key: 'shop', isMain: i === 0 }));

function build(signals: StoredSignal[], more: Partial<DayAnalyticsInput> = {}) {
  const day = dayWindow('1970-01-01');
  return buildDayAnalytics({ ...day, signals, sessions: [], repos: REPOS, nowMs: at('48'), truncated: false, ...more });
}

test('rows over midnight count with their part of the day, counted ones on the day they begin', () => {
  const { analytics } = build(
    [
      signal({ type: 'user.active', beginMs: -HOUR_MS, endMs: HOUR_MS }),
      signal({ type: 'user.active', beginMs: at('09:00') }),
      signal({ ...fileRow('00:00-00:03', '/work/shop/early.ts'), beginMs: -2 * MINUTE_MS }),
      signal({ ...commitRow('0', '/work/shop'), beginMs: -MINUTE_MS }),
      fileRow('23:58-24:03', '/work/shop/late.ts'),
      signal({ type: 'user.active', beginMs: Number.NaN }),
    ],
    { nowMs: at('10:30') },
  );
  assert.equal(analytics.userActiveMs, at('2:30'));
  assert.deepEqual(analytics.activeByHour.slice(9, 12), [HOUR_MS, HOUR_MS / 2, 0]);
  assert.deepEqual([analytics.firstActiveMs, analytics.lastActiveMs], [0, at('10:30')]);
  assert.deepEqual([analytics.commits, analytics.fileChanges], [0, 1]);
  assert.deepEqual(analytics.signalCounts, { 'user.active': 2, 'file.changed': 2 });
});

test('the hour that the clocks repeat holds both passes', (t) => {
  process.env['TZ'] = 'Europe/Vienna';
  t.after(() => {
    process.env['TZ'] = 'UTC';
  });
  const day = dayWindow('2026-10-25');
  const { analytics } = build([signal({ type: 'user.active', beginMs: day.fromMs, endMs: day.toMs })], day);
  assert.deepEqual(analytics.activeByHour, new Array(24).fill(HOUR_MS).with(2, 2 * HOUR_MS));
  assert.equal(analytics.presentMinutes, 1500);
});

test('a call is presence and owns its minutes, a short use of the microphone is neither', () => {
  const { analytics, contexts } = build([
    ...['08:00-12:00', '12:40-14:00', '14:14:59-15:00', '15:15-17:00'].map((times) => row('user.active', times)),
    windowRow('11:00-13:00', 'Code', 'cart.ts - shop - Visual Studio Code'),
    captureRow('12:00-12:40', 'ms-teams'),
    captureRow('15:05-15:05:20', 'ms-teams'),
  ]);
  assert.deepEqual(analytics.breaks, [span('15:00-15:15')]);
  assert.deepEqual(analytics.meetings, [{ ...span('12:00-12:40'), app: 'Teams' }]);
  assert.deepEqual(analytics.meetingByAppMs, { Teams: at('0:40:20') });
  const minutesByKind = contexts.map(({ key, kind }) => [kind, analytics.contextMinutes[key]]);
  assert.deepEqual(Object.fromEntries(minutesByKind), { meeting: 40, workspace: 80, unklar: 391 });
  assert.equal(analytics.presentMinutes, 511);
  assert.equal(analytics.contextSwitches, 2);
});

test('applications are summed under any name, and only close windows make a switch', () => {
  const { analytics } = build([
    windowRow('09:00-09:10', 'Code', ''),
    windowRow('09:11-09:21', 'Code', ''),
    windowRow('09:21-09:22', '__proto__', ''),
    windowRow('09:24-09:25', 'constructor', ''),
    windowRow('10:00-10:01', 'chrome', '', { redacted: true }),
  ]);
  assert.deepEqual(Object.entries(analytics.appMs), [
    ['Code', at('0:20')],
    ['__proto__', MINUTE_MS],
    ['constructor', MINUTE_MS],
    ['geschwärzt', MINUTE_MS],
  ]);
  assert.deepEqual([analytics.appSwitches, analytics.longestAppRunMs], [1, at('0:20')]);
  assert.deepEqual([analytics.appCategoryMs.ide, analytics.appCategoryMs.other], [at('0:20'), at('0:03')]);
});

test('applications and holders of the microphone get their category and name', () => {
  for (const [name, file, category] of [
    ['Microsoft Teams (work or school)', '', 'communication'],
    ['ChatGPT Atlas', '', 'agent'],
    ['WhatsApp.Root.exe', '', 'communication'],
    ['Editor', 'C:\\Tools\\notepad++.exe', 'ide'],
    ['Windows PowerShell', '', 'ide'],
    ['gnome-terminal-server', '', 'ide'],
    ['soffice.bin', '', 'office'],
    ['thunderbird-bin', '', 'communication'],
    ['firefox-esr', '', 'browser'],
    ['calc', '', 'other'],
  ] as const) {
    assert.equal(appCategory(name, file), category, name);
  }
  assert.deepEqual(
    ['5319275A.WhatsAppDesktop', 'abc.def', 'redacted', ''].map((name) => microphoneAppName(name, name)),
    ['WhatsAppDesktop', 'abc.def', 'geschwärzt', 'unbekannt'],
  );
});

test('agents count by session and by the clock; a session without a block does not count', () => {
  const session = (id: string, times: string, more = {}) =>
    agentSession('/work/shop', '09:05', { id, blocks: [{ ...span(times), promptCount: 1 }], ...more });
  const { analytics, sessions } = build([row('user.active', '09:00-09:30')], {
    sessions: [
      session('a', '09:00-10:00'),
      session('b', '10:00-11:00', { source: 'build' }),
      ...['c', 'd', 'e', 'f'].map((id) => session(id, '10:30-11:00')),
      session('one message', '12:00-12:00'),
      agentSession('/work/other', '13:00'),
    ],
  });
  const { agents } = analytics;
  assert.deepEqual([agents.sessions, agents.prompts, agents.wallMs, agents.agentHoursMs], [7, 7, at('2'), at('4')]);
  assert.deepEqual(agents.concurrencyMs, [0, at('1:30'), 0, 0, at('0:30')]);
  assert.equal(agents.whileUserAwayMs, at('1:30'));
  assert.deepEqual(agents.bySourceMs, { local: at('3'), build: at('1') });
  assert.deepEqual(sessions.map(({ source }) => source).slice(0, 2), [undefined, 'build']);
  assert.deepEqual([sessions[6]?.beginMs, sessions[6]?.endMs], [at('12'), at('12')]);
});

test('a commit of two work trees counts once, and bursts count apart', () => {
  const file = (FilePath: string, data: SignalData = {}) => row('file.changed', '09:00-09:05', { FilePath, ...data });
  const { analytics } = build([
    ...['/work/shop', '/work/shop-fix'].map((ArtifactUri) => point('git.commit', '09:00', { Id: 'a1', ArtifactUri })),
    file('/work/shop/Report.PDF', { count: 2.6 }),
    file('/work/shop/.gitignore', { count: -4 }),
    file('/tmp/x.constructor'),
    file('/work/shop', { count: 900, burst: true }),
  ]);
  assert.deepEqual(analytics.commitsByContext, { 'repo:shop': 1 });
  assert.deepEqual(analytics.fileChangesByExt, { pdf: 3, '': 1, constructor: 1 });
  assert.deepEqual(analytics.fileChangesByContext, { 'repo:shop': 4, unklar: 1 });
  assert.equal(analytics.burstChanges, 900);
});

test('without a connection the strongest network of a scan names the place, until the next scan', () => {
  const scan = (time: string, ...networks: [string, number][]) =>
    point('wifi.scan', time, { networks: networks.map(([SSID, signal]) => ({ SSID, signal })) });
  const { analytics } = build([
    row('user.active', '08:00-13:00'),
    scan('08:00', ['', 99], ['Office', 70], ['Cafe', 70]),
    row('wifi.connected', '09:00-12:00', { SSID: 'Office' }),
    scan('12:10', ['Cafe', 10]),
    scan('12:15'),
    row('wifi.connected', '12:50-14:00'),
  ]);
  assert.deepEqual(analytics.wifiActiveMs, { Office: at('3:15'), Cafe: at('0:05'), '': at('0:10') });
});

test('switches, focus blocks and runs follow the leading context of the minutes', () => {
  // "-" is absent, "?" present without a context.
  for (const [pattern, switches, blocks, runs] of [
    ['24A', 0, '', 1],
    ['20A 2B 10A', 0, 'A 0-32', 3],
    ['20A 3B 25A', 2, 'A 23-48', 3],
    ['20A 30B', 1, 'B 20-50', 2],
    ['30A 3- 5A', 0, 'A 0-30', 2],
    ['30A 1? 1C 25B', 1, 'A 0-30, B 32-57', 4],
    ['10A 5? 2B 9- 1B', 1, '', 4],
    ['2A 1? 2A 3B', 0, '', 4],
  ] as const) {
    const minutes = pattern.split(' ').flatMap((part) => {
      const key = part.slice(-1);
      const minute = { present: key !== '-', shares: [], dominant: key.replace(/[-?]/, '') };
      return Array.from({ length: Number.parseInt(part, 10) }, () => minute);
    });
    const found = findFocusBlocks(minutes, 0, at('24')).map(
      ({ contextKey, beginMs, endMs }) => `${contextKey} ${beginMs / MINUTE_MS}-${endMs / MINUTE_MS}`,
    );
    assert.deepEqual(
      [countContextSwitches(minutes), found.join(', '), findContextRuns(minutes, 0, at('24')).length],
      [switches, blocks, runs],
      pattern,
    );
  }
});
