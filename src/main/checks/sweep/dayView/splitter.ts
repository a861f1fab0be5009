import { SPLITTER_SCRIPTS } from '../../../../shared/sweep/dayView/splitter.js';
import type { Sweep } from '../sweep.js';

const LARGE_STEP_PX = 64;

/** The keys on the left edge of the right panel. */
export async function probeSplitter(sweep: Sweep): Promise<void> {
  const trip = await sweep.scripts(SPLITTER_SCRIPTS).widenAndReset();
  if (trip === null) {
    sweep.fail('the right panel of the day view has no splitter');
    return;
  }
  const { before, wider, reset, stored } = trip;
  sweep.expectInTurn([
    [
      Math.abs(wider - before - LARGE_STEP_PX) <= 1 && Math.abs(reset - before) <= 1,
      `the splitter of the right panel went ${before} -> ${wider} -> ${reset} px (Shift+ArrowLeft should add ${LARGE_STEP_PX} px, Home go back)`,
    ],
    [stored === 'null', `Home on the splitter left the width "${stored}" in the storage`],
  ]);
}
