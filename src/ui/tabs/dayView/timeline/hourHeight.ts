import { clampZoom, MAX_WORK_SPAN_HOUR_PX, MIN_ZOOM_HOUR_PX } from '../../../../shared/day/timeline.js';
import { MAX_AUTO_HOUR_PX } from '../constants.js';
import type { MinuteRange, ZoomMode } from '../viewState.js';

/** The height of an hour in px. Rounded down, so that a fitted stretch never overflows its room by the rounding. */
export function hourHeight(
  mode: ZoomMode,
  availablePx: number,
  fitSpan: MinuteRange | null,
  axisMinutes: number,
): number {
  if (typeof mode === 'number') return clampZoom(mode);
  const hours = (fitSpan ? fitSpan.endMinutes - fitSpan.startMinutes : axisMinutes) / 60;
  const largest = fitSpan ? MAX_WORK_SPAN_HOUR_PX : MAX_AUTO_HOUR_PX;
  return Math.min(largest, Math.max(MIN_ZOOM_HOUR_PX, Math.floor(availablePx / hours)));
}
