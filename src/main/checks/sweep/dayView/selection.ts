import { DAY_GESTURES } from '../../../../shared/sweep/dayView/gestures.js';
import { SELECTION_SCRIPTS, type ShownSelection } from '../../../../shared/sweep/dayView/selection.js';
import { SELECTION_FROM_MINUTES, SELECTION_TO_MINUTES } from '../constants.js';
import type { Sweep } from '../sweep.js';
import { clockOfMinutes } from '../wording.js';

/** A selected range reaches the axis and the head of the right panel. */
export async function probeSelection(sweep: Sweep): Promise<ShownSelection | null> {
  if (sweep.isGoneBefore('the selection was checked')) return null;
  const page = sweep.scripts(SELECTION_SCRIPTS);
  if (!(await page.hasHook())) return sweep.fail('the day view did not install its uitest hook');
  const answer = await page.select(SELECTION_FROM_MINUTES, SELECTION_TO_MINUTES);
  const shown = sweep.measured(answer, 'selection', 'the renderer did not answer the selection probe');
  if (shown === null) return null;
  await sweep.capture('heute-auswahl', 'heuteAuswahl');
  await sweep.scripts(DAY_GESTURES).clearSelection();

  const { chips, ranges, dimmed, header } = shown;
  const expected = [SELECTION_FROM_MINUTES, SELECTION_TO_MINUTES].map(clockOfMinutes).join('–');
  sweep.expect([
    [chips === 1, `the selection shows ${chips} chips instead of exactly one`],
    [
      ranges > 0 && dimmed > 0,
      `the selection overlay drew ${ranges} tinted and ${dimmed} dimmed boxes; both have to exist`,
    ],
    [header === expected, `the selection header says "${header}" instead of the selected "${expected}"`],
  ]);
  return shown;
}
