import { textField } from '../../attribution/attrSignal.js';
import { remembered } from '../../attribution/remembered.js';
import { tallyAmounts } from '../amounts.js';
import { REDACTED_APP } from '../constants.js';
import type { DayAnalytics } from '../dayAnalytics.js';
import { appCategory, windowAppName } from './appNames.js';
import { countByHour, timeByHour } from './byHour.js';
import type { DayRows } from './dayRows.js';

/** Two windows further apart than this are no switch, and the gap ends the run of an application. */
export const APP_SWITCH_GAP_MS = 120_000;

/** Which applications were in front, and how often that changed. */
export function foregroundFigures(rows: DayRows) {
  const segments = rows
    .cut('window.active')
    .map((segment) => ({ ...segment, app: windowAppName(segment.row), ms: segment.endMs - segment.beginMs }))
    .sort((a, b) => a.beginMs - b.beginMs);

  const categoryOf = remembered((processName: string) =>
    remembered((fileName: string) => appCategory(processName, fileName)),
  );
  const appCategoryMs = { browser: 0, ide: 0, communication: 0, agent: 0, office: 0, other: 0 };
  for (const { app, row, ms } of segments) {
    const category =
      app === REDACTED_APP ? 'other' : categoryOf(textField(row, 'ProcessName'))(textField(row, 'FileName'));
    appCategoryMs[category] += ms;
  }

  const { switches, longestRunMs } = appRuns(segments);
  return {
    appMs: tallyAmounts(segments.map(({ app, ms }) => [app, ms])),
    appCategoryMs,
    appSwitches: switches.length,
    appSwitchesByHour: countByHour(switches),
    foregroundByHour: timeByHour(segments),
    longestAppRunMs: longestRunMs,
  } satisfies Partial<DayAnalytics>;
}

interface Run {
  readonly app: string;
  readonly beginMs: number;
  readonly endMs: number;
  /** Time in front, without the gaps. */
  readonly ms: number;
}

function appRuns(segments: readonly Run[]): { switches: number[]; longestRunMs: number } {
  const switches: number[] = [];
  let longestRunMs = 0;
  let run: Run = { app: '', beginMs: 0, endMs: Number.NEGATIVE_INFINITY, ms: 0 };
  for (const segment of segments) {
    const isClose = segment.beginMs - run.endMs < APP_SWITCH_GAP_MS;
    if (isClose && run.app === segment.app) {
      run = { ...run, endMs: Math.max(run.endMs, segment.endMs), ms: run.ms + segment.ms };
    } else {
      if (isClose) switches.push(segment.beginMs);
      run = segment;
    }
    longestRunMs = Math.max(longestRunMs, run.ms);
  }
  return { switches, longestRunMs };
}
