import { HEAD_STRIP_SCRIPTS, type StripHeights } from '../../../../shared/sweep/dayView/headStrip.js';
import type { Rule, Sweep } from '../sweep.js';
import { json } from '../wording.js';

/** A week strip that a wrapped head squeezes does not overflow: only its height shows it. */
export async function probeHeadStrip(sweep: Sweep): Promise<void> {
  if (sweep.isGoneBefore('the week strip was measured')) return;
  const answer = await sweep.scripts(HEAD_STRIP_SCRIPTS).measure();
  const strip = sweep.measured(answer, 'week strip', 'the renderer did not answer the head probe');
  if (strip === null) return;
  const isHighEnough = (heights: StripHeights, state: string): Rule => [
    Math.min(heights.nav, heights.lowestDay) >= strip.want,
    `the week strip of the head is lower than ${strip.want} px ${state}: ${json(heights)} - the head squeezes it`,
  ];
  sweep.expect([isHighEnough(strip.plain, 'as it is'), isHighEnough(strip.wrapped, 'with the head wrapped')]);
}
