import { WORDMARK_SCRIPTS } from '../../../../shared/sweep/areas/wordmark.js';
import type { Sweep } from '../sweep.js';

export async function probeWordmark(sweep: Sweep): Promise<void> {
  const wordmark = await sweep.scripts(WORDMARK_SCRIPTS).measure('.titlebar');
  if (!wordmark?.drawn) sweep.fail('the wordmark of the title bar did not draw: its logo did not load or has no width');
}
