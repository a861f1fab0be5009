import { scriptGroup } from '../scriptGroup.js';

export type ZoomButton = 'out' | 'in' | 'auto' | 'day';
/** `auto`, `day`, or pixels per hour. */
export type ZoomMode = string | number;

/** What several probes do to the day view. A click answers whether it found its button. */
export const DAY_GESTURES = scriptGroup<{
  /** Also false for a disabled one. */
  clickZoom(which: ZoomButton): boolean;
  /** A button of the day's head, by its text or its label. */
  clickDayButton(label: string): boolean;
  /** Answers where the axis really came to stand; -1 without one. */
  scrollTo(topPx: number): number;
  zoom(): { readonly mode: ZoomMode; readonly pixelsPerHour: number } | null;
  setZoom(mode: ZoomMode): boolean;
  selectMinutes(from: number, to: number): boolean;
  clearSelection(): void;
}>('dayGestures');
