import { DAY_GESTURES, type ZoomButton, type ZoomMode } from '../../../../shared/sweep/dayView/gestures.js';
import type { Sweep } from '../sweep.js';

// Gestures that draw the day anew. Each waits for that drawing, and answers false when its button was not there.

export function clickZoom(sweep: Sweep, which: ZoomButton): Promise<boolean> {
  return sweep.actOnDay(() => sweep.scripts(DAY_GESTURES).clickZoom(which));
}

/** "Heute" on today draws nothing, and would wait in vain. */
export function clickDayButton(sweep: Sweep, label: 'Vorwoche' | 'Heute'): Promise<boolean> {
  return sweep.actOnDay(() => sweep.scripts(DAY_GESTURES).clickDayButton(label));
}

export async function setZoom(sweep: Sweep, mode: ZoomMode): Promise<void> {
  const day = sweep.scripts(DAY_GESTURES);
  if ((await day.zoom())?.mode !== mode) await sweep.actOnDay(() => day.setZoom(mode));
}

/** A trip to another area and back. */
export async function leaveAndReturn(sweep: Sweep): Promise<boolean> {
  await sweep.openTab('daten');
  return sweep.openTab('heute');
}
