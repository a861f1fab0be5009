import {
  APP_COLUMNS_SCRIPTS,
  type AppColumns,
  type FoldState,
  type FoldTrip,
} from '../../../../shared/sweep/dayView/appColumns.js';
import { FENSTER_BAR_PX, FENSTER_COLUMN_PX } from '../../../../shared/sweep/dayView/wanted.js';
import { inTurn, type Rule, type Sweep } from '../sweep.js';
import { json } from '../wording.js';

/** No bar of the unfolded track is lower. Folded, a window is as high as its time, and some last for seconds. */
const MIN_BAR_PX = 3;
/** One sub-column and the lines of the grid. */
const FOLDED_TRACK_PX = FENSTER_COLUMN_PX + 2;

/** The Fenster track with a sub-column for each application, which the lines call the Apps mode, and its fold. */
export async function probeAppColumns(sweep: Sweep): Promise<AppColumns | null> {
  if (sweep.isGoneBefore('the Apps columns were checked')) return null;
  const reportedPx = sweep.counts()['fensterTrackPx'] ?? 0;
  const answer = await sweep.scripts(APP_COLUMNS_SCRIPTS).measureAndFold();
  const reading = sweep.measured(answer, 'apps', 'the renderer did not answer the Apps columns probe');
  if (reading === null) return null;
  sweep.expect([
    ...columnRules(reading),
    [
      reportedPx === reading.expectedTrackWidth,
      `the renderer sized the Fenster track at ${reportedPx} px for its Apps columns`,
    ],
    ...foldRules(reading.fold),
  ]);
  return reading;
}

function columnRules(reading: AppColumns): Rule[] {
  const { labelled, bands, columns, headTimes, widths, trackWidth, expectedTrackWidth } = reading;
  return [
    [reading.bars > 0, 'the Apps mode drew no bar at all'],
    [labelled === 0, `${labelled} bars of the Apps mode carry a label, although their titles belong in the tooltip`],
    [reading.redactedBars > 0, 'the Apps mode drew no redacted bar, although the fixture has a redacted window'],
    [columns > 0 && bands.length === columns, `the Apps mode names ${bands.length} bands over ${columns} sub-columns`],
    [!bands.includes(''), 'a band of the Apps mode carries no name'],
    [
      headTimes.every((time) => /^\d+:\d\d$/.test(time)),
      `the heads of the Apps columns do not all show a time as h:mm: ${json(headTimes)}`,
    ],
    ...inTurn([
      [widths.length === 1, `the bars of the Apps mode have ${widths.length} different widths: ${widths.join(', ')}`],
      [
        widths[0] === `${FENSTER_BAR_PX}px`,
        `the bars of the Apps mode are ${widths[0]} wide instead of ${FENSTER_BAR_PX}px`,
      ],
    ]),
    [
      Math.abs(trackWidth - expectedTrackWidth) <= 1,
      `the Fenster track is ${trackWidth} px wide in Apps mode instead of the ${expectedTrackWidth} px its ${columns} columns need`,
    ],
  ];
}

function foldRules({ before, folded, restored, bracketFolded, bracketRestored }: FoldTrip): Rule[] {
  return [
    [
      before.expanded === 'true',
      `the Fenster track starts folded, or without the bracket that folds it (aria-expanded="${before.expanded}")`,
    ],
    bracketRule(before, 'at first'),
    ...foldedRules(folded, 'after a double-click on its head', before),
    [
      folded.minHeight >= 0 && folded.minHeight < MIN_BAR_PX,
      `the folded Fenster column draws its shortest window ${folded.minHeight} px high, not below ${MIN_BAR_PX} px`,
    ],
    ...restoredRules(restored, 'after a double-click on the band of the folded column', before),
    ...foldedRules(bracketFolded, 'after a click on the bracket over the heads', before),
    ...restoredRules(bracketRestored, 'after a second click on the bracket', before),
  ];
}

function bracketRule({ bracket, bracketColours }: FoldState, moment: string): Rule {
  return [
    bracket && bracketColours.startsWith('linear-gradient('),
    `${moment} the Fenster heads are not under a bracket in the colours of the applications (bracket ${bracket}, border-image-source "${bracketColours}")`,
  ];
}

function foldedRules(state: FoldState, moment: string, before: FoldState): Rule[] {
  const { columns, bands, lefts, width, name, icon, expanded, barWidths, headHeight } = state;
  return [
    [
      columns === 1 && bands === 1 && lefts === 1,
      `${moment} the Fenster track shows ${columns} head cells, ${bands} bands and bars at ${lefts} positions instead of one column`,
    ],
    [
      Math.abs(width - FOLDED_TRACK_PX) <= 1,
      `${moment} the Fenster track is ${width} px wide instead of ${FOLDED_TRACK_PX} px`,
    ],
    [name === '' && icon, `${moment} the Fenster head shows "${name}" ${icon ? 'beside' : 'without'} its icon`],
    [expanded === 'false', `${moment} the bracket over the Fenster head says aria-expanded="${expanded}"`],
    bracketRule(state, moment),
    [barWidths === before.barWidths, `${moment} the Fenster bars are ${barWidths} wide instead of ${before.barWidths}`],
    [!state.clipped, `${moment} the head of the ${width} px wide Fenster track cuts its content off`],
    [
      headHeight === before.headHeight,
      `${moment} the head row is ${headHeight} px high instead of ${before.headHeight} px`,
    ],
  ];
}

function restoredRules(state: FoldState, moment: string, before: FoldState): Rule[] {
  const { columns, width, expanded, name, icon } = state;
  return [
    [
      columns === before.columns && Math.abs(width - before.width) <= 1,
      `${moment} the Fenster track has ${columns} columns at ${width} px instead of the ${before.columns} at ${before.width} px it started with`,
    ],
    [expanded === 'true', `${moment} the bracket over the Fenster heads says aria-expanded="${expanded}"`],
    bracketRule(state, moment),
    [name === 'Fenster' && !icon, `${moment} the Fenster head is named "${name}"${icon ? ' with an icon' : ''}`],
  ];
}
