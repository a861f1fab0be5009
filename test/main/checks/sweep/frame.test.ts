import assert from 'node:assert/strict';
import { existsSync, statSync, symlinkSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { savePicture } from '../../../../src/main/checks/pictures.js';
import { finalRules } from '../../../../src/main/checks/sweep/finalChecks.js';
import { zoneAtNoon } from '../../../../src/main/checks/sweep/pretence.js';
import { RenderReports } from '../../../../src/main/checks/sweep/renderReports.js';
import { ownFolder } from '../../../../src/main/checks/sweep/uitest.js';
import type { Picture, ShellWindow } from '../../../../src/shell/contract.js';
import { tempFolder } from '../../../support/tempFolder.js';

test('it is noon in the pretended zone at every hour of the day', () => {
  for (let hour = 0; hour < 24; hour++) {
    const nowMs = Date.UTC(2026, 2, 29, hour, 59);
    assert.equal(new Date(nowMs).toLocaleTimeString('de', { timeZone: zoneAtNoon(nowMs) }), '12:59:00');
  }
});

test('only a later report of the same area answers a gesture', async () => {
  const reports = new RenderReports();
  reports.take({ tab: 'heute', counts: { git: 1 }, problems: [] });
  const before = reports.last.get('heute');
  const inVain = reports.after('heute', before, 1);
  reports.take({ tab: 'daten', counts: {}, problems: [] });
  assert.equal(await inVain, undefined);

  const awaited = reports.after('heute', before, 60_000);
  reports.take({ tab: 'heute', counts: { git: 2 }, problems: [] });
  assert.deepEqual((await awaited)?.counts, { git: 2 });
  assert.deepEqual((await reports.after('heute', before, 1))?.counts, { git: 2 }, 'also one that has come already');
});

test('a problem is kept, once, although a sound report follows', () => {
  const reports = new RenderReports();
  for (const problems of [['no marks'], ['no marks', 'no bars'], []])
    reports.take({ tab: 'heute', counts: {}, problems });
  assert.deepEqual([...reports.problems], ['tab heute reported: no marks', 'tab heute reported: no bars']);
});

test('the last reports fail the run for an empty track, a lost remote host and missing insights', () => {
  const ones = (names: string) => Object.fromEntries(names.split(' ').map((name) => [name, 1]));
  const day = {
    ...ones('aktiv notizen fenster claude codex git dateien wlan ssh tracker'),
    ...ones('claudeRemote gitRemote dateienRemote sshRemote'),
    legendSourceEntries: 2,
  };
  const insights = {
    ...{ dashboards: 10, navItems: 10, dashboardsChecked: 10, rangeGroups: 3, presets: 9, calendarPresets: 6 },
    ...{ kpis: 5, pendingDeltas: 0, brainLimited: 0, ...ones('charts activeDays previousDays brainBand') },
  };
  const linesOf = (...counts: Parameters<typeof finalRules>) =>
    finalRules(...counts).flatMap(([holds, line]) => (holds ? [] : line.replace(/ \(?\{.*/, '')));
  assert.deepEqual(linesOf(day, insights), []);
  assert.deepEqual(
    linesOf({ ...day, wlan: 0, gitRemote: 0, legendSourceEntries: 1 }, { ...insights, kpis: 4, charts: 0 }),
    [
      'the day view left a track empty:',
      'the day view did not mark the signals of the remote host in every track:',
      'the Auswertungen tab: the selected dashboard drew fewer than five KPI tiles; the selected dashboard drew no chart',
      'the Rechner legend names 1 machines instead of this one and the dev box',
    ],
  );
  assert.equal(linesOf(day, {})[0]?.split('; ').length, 9, 'a counter that is missing passes no rule');
});

test('an empty picture is taken once more, and never written', async (t) => {
  const picture: Picture = { png: Uint8Array.of(1, 2, 3), width: 1, height: 1 };
  for (const [shots, bytes] of [
    [[null, picture], 3],
    [[null, null, picture], undefined],
  ] as const) {
    const left = [...shots];
    const window = { show() {}, check: { run: async () => true, capture: async () => left.shift() } };
    const file = path.join(tempFolder(t), 'new', 'shot.png');
    assert.equal((await savePicture(window as unknown as ShellWindow, file))?.bytes, bytes);
    assert.equal(existsSync(file), bytes !== undefined);
  }
});

test('the pictures of an installed build go into no link', { skip: process.platform === 'win32' }, (t) => {
  const shared = tempFolder(t);
  const own = ownFolder(path.join(shared, 'shots'));
  assert.equal(statSync(own).mode & 0o777, 0o700);
  symlinkSync(own, path.join(shared, 'link'));
  assert.throws(() => ownFolder(path.join(shared, 'link')), /not a folder of this user/);
});
