import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

export interface StripHeights {
  readonly nav: number;
  readonly lowestDay: number;
}

export const HEAD_STRIP_SCRIPTS = scriptGroup<{
  /** As the head is and with a second line forced into it; `want` is the least height allowed. */
  measure(): PageAnswer<{ readonly want: number; readonly plain: StripHeights; readonly wrapped: StripHeights }>;
}>('headStrip');
