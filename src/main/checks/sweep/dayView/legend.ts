import { type FensterLegend, LEGEND_SCRIPTS } from '../../../../shared/sweep/dayView/legend.js';
import { APPS_MAX_COLUMNS } from '../../../../shared/sweep/dayView/wanted.js';
import { focusWindow } from '../input.js';
import { inTurn, type Rule, type Sweep } from '../sweep.js';
import { type Seeded, seededProcessNames } from '../syntheticDay/seed.js';
import { LEGEND_COUNTERS } from './legendHeads.js';

const EXPECTED_GROUPS = Object.keys(LEGEND_COUNTERS).length;

interface Reading extends FensterLegend {
  // As the day reported them.
  readonly groups: number;
  readonly windowEntries: number;
  readonly sessionEntries: number;
  readonly codexEntries: number;
  readonly laneCount: number;
  /** The windows that were written for the focused application. */
  readonly expectedSegments: number;
  /** Filled in by the probe of "andere". */
  readonly fensterAll: null;
}

/** The legend against what was written, and the heads of the Fenster track against their bars. */
export async function probeLegend(sweep: Sweep): Promise<Reading | null> {
  if (sweep.isGoneBefore('the legend was checked')) return null;
  await focusWindow(sweep);
  const page = sweep.scripts(LEGEND_SCRIPTS);
  const seen = sweep.measured(await page.focusFirstHead(), 'legend', 'the renderer did not answer the legend probe');
  if (seen === null) return null;
  await sweep.page.blur();
  const { seeded } = sweep.stage;
  const countOf = (counter: string) => sweep.counts()[counter] ?? 0;
  const reading = {
    groups: countOf('legendGroups'),
    windowEntries: countOf(LEGEND_COUNTERS.fenster),
    sessionEntries: countOf(LEGEND_COUNTERS.claude),
    codexEntries: countOf(LEGEND_COUNTERS.codex),
    laneCount: countOf('fensterLanes'),
    ...seen,
    expectedSegments: seeded[`window.active:${seen.focusedKey}`] ?? 0,
    fensterAll: null,
  };
  sweep.expect([...entryRules(reading, seeded), ...headRules(reading), ...highlightRules(reading)]);
  return reading;
}

function entryRules({ groups, windowEntries, sessionEntries, codexEntries }: Reading, seeded: Seeded): Rule[] {
  const applications = seededProcessNames(seeded).length;
  const [claude, codex] = [seeded['claude.sessionWorkspaces'] ?? 0, seeded['codex.sessionWorkspaces'] ?? 0];
  return [
    [groups === EXPECTED_GROUPS, `the legend has ${groups} groups instead of ${EXPECTED_GROUPS}`],
    [
      windowEntries === applications,
      `the Fenster legend names ${windowEntries} applications instead of ${applications}`,
    ],
    [sessionEntries === claude, `the Claude legend names ${sessionEntries} session workspaces instead of ${claude}`],
    [codexEntries === codex, `the Codex legend names ${codexEntries} session workspaces instead of ${codex}`],
  ];
}

function headRules(reading: Reading): Rule[] {
  const { windowHeads, windowEntries, distinctWindowColors, laneCount, subHeaders, scatteredKeys } = reading;
  return [
    [
      windowHeads === Math.min(windowEntries, APPS_MAX_COLUMNS),
      `the Fenster track has ${windowHeads} heads for the ${windowEntries} applications of the legend (${APPS_MAX_COLUMNS} columns at most before "andere")`,
    ],
    [
      distinctWindowColors === windowHeads,
      `the Fenster heads show ${distinctWindowColors} different colours for ${windowHeads} applications, so two of them look alike`,
    ],
    ...inTurn([
      [laneCount > 0, 'the Fenster lane reported no sub-column at all'],
      [
        subHeaders === laneCount,
        `the Fenster header names ${subHeaders} sub-columns while the lane drew ${laneCount} of them`,
      ],
    ]),
    [
      reading.laneKeysChecked > 0,
      'not one bar of the Fenster lane could be matched to the sub-column of its application',
    ],
    [
      scatteredKeys.length === 0,
      `bars of one application are scattered over several sub-columns: ${scatteredKeys.join(', ')}`,
    ],
  ];
}

function highlightRules(reading: Reading): Rule[] {
  const { focusedKey: key, barsWithFocusedKey: bars, expectedSegments, highlightedBars, totalBars } = reading;
  return [
    ...inTurn([
      [bars > 0, `no bar of the Fenster lane carries the legend key "${key}"`],
      [reading.barColorsMatchSwatch, `the ${bars} bars of "${key}" do not all show the colour of its head`],
    ]),
    [reading.focused, 'the first Fenster head did not take the keyboard focus'],
    [reading.filtering, 'focusing a Fenster head did not mark the lane as filtering'],
    ...inTurn([
      [expectedSegments > 0, `the fixture wrote no segment for the highlighted process "${key}"`],
      // Fewer are fine: windows that follow each other closely are one bar.
      [
        bars <= expectedSegments,
        `"${key}" is drawn as ${bars} bars, but the fixture wrote only ${expectedSegments} segments`,
      ],
    ]),
    [
      highlightedBars === bars,
      `highlighting "${key}" left ${highlightedBars} of ${totalBars} bars undimmed, but ${bars} of them carry its key`,
    ],
  ];
}
