import { linesOf, type Rule } from './sweep.js';
import { json } from './wording.js';

type Counts = Readonly<Record<string, number>>;

const TRACKS = ['aktiv', 'notizen', 'fenster', 'claude', 'codex', 'git', 'dateien', 'wlan', 'ssh', 'tracker'];
const REMOTE_TRACKS = ['claude', 'git', 'dateien', 'ssh'];
const DASHBOARDS = 10;

/** What the last reports of the day and of the insights have to say of the synthetic day. */
export function finalRules(day: Counts, insights: Counts): Rule[] {
  const remote = Object.fromEntries(REMOTE_TRACKS.map((track) => [track, day[`${track}Remote`] ?? 0]));
  const machines = day['legendSourceEntries'] ?? 0;
  const faults = linesOf(insightsRules(insights));
  return [
    [TRACKS.every((track) => day[track]), `the day view left a track empty: ${json(day)}`],
    [
      Object.values(remote).every(Boolean),
      `the day view did not mark the signals of the remote host in every track: ${json(remote)}`,
    ],
    [faults.length === 0, `the Auswertungen tab: ${faults.join('; ')} (${json(insights)})`],
    [machines === 2, `the Rechner legend names ${machines} machines instead of this one and the dev box`],
  ];
}

function insightsRules(counts: Counts): Rule[] {
  const { dashboards, navItems, rangeGroups, presets, calendarPresets, dashboardsChecked, pendingDeltas } = counts;
  const { kpis = 0, charts = 0, activeDays = 0, previousDays = 0, brainBand, brainLimited } = counts;
  return [
    [dashboards === DASHBOARDS && navItems === DASHBOARDS, 'not all ten dashboards are listed'],
    [
      rangeGroups === 3 && presets === 9 && calendarPresets === 6,
      'the range picker is not Kalender (6), Bis heute (3) and Von - bis',
    ],
    [dashboardsChecked === DASHBOARDS, 'not every dashboard could be built'],
    [kpis >= 5, 'the selected dashboard drew fewer than five KPI tiles'],
    [charts >= 1, 'the selected dashboard drew no chart'],
    [pendingDeltas === 0, 'the comparison with the previous period never arrived'],
    [activeDays >= 1, 'the fixture day is not counted as a day with activity'],
    [previousDays >= 1, 'the previous period was not computed'],
    [
      brainBand === 1 && brainLimited === 0,
      'the panel has no "Frag deine KI" band, or it counts 14 days as too long for a question',
    ],
  ];
}
