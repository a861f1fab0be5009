import { LOCAL_DEVELOPMENT_ORIGINS } from '../../../shared/config/origins.js';
import type { Size } from '../../../shell/contract.js';

/** How long an area may take to report that it drew, and a page to load anew. */
export const TAB_TIMEOUT_MS = 20_000;
/** The day view gathers resize events before it answers them, and reports only if it has to draw. */
export const RESIZE_ANSWER_MS = 500;

/** Below the width at which the right panel of the day gets narrower. */
export const NARROW_WINDOW: Size = { width: 1000, height: 700 };
export const WIDE_WINDOW: Size = { width: 1920, height: 1000 };

/** What the checks of a selection pick: 09:00 to 11:00. */
export const SELECTION_FROM_MINUTES = 540;
export const SELECTION_TO_MINUTES = 660;

/** The one calendar that is paired when the run begins. */
export const PAIRING_TEST_ORIGIN = LOCAL_DEVELOPMENT_ORIGINS[0] as string;
export const FIXTURE_TOKEN_LABEL = 'Kalender im Browser (uitest)';
