import { hasRemoteSource, REMOTE_CLASS, sourcesDataset } from '../../../../shared/day/daySources.js';
import type { TimeRange } from '../../../../shared/day/rangeSelection.js';
import { spanToBox, type TimelineSpan } from '../../../../shared/day/timeline.js';
import { el, px } from '../../../shared/elements.js';
import { attachTooltip } from '../../../shared/tooltip.js';
import type { TooltipContent } from '../../../shared/tooltipContent.js';
import { withSpanClickNote } from '../clickNotes.js';
import { FENSTER_COLUMN_PX, MIN_BAR_PX, SESSION_BAR_GAP_PX } from '../constants.js';
import type { DayViewHost } from '../contract.js';
import type { TrackDraw } from './track.js';

type Axis = Pick<TrackDraw, 'day' | 'view'>;

export function isOnAxis(span: TimelineSpan, { day, view }: Axis): boolean {
  return spanToBox(span, day.fromMs, view, MIN_BAR_PX).height > 0;
}

/** A new element over its time on the axis; null for a time that the axis does not show. */
export function spanBar(
  className: string,
  span: TimelineSpan,
  { day, view }: Axis,
  minHeightPx = MIN_BAR_PX,
): HTMLElement | null {
  const { top, height } = spanToBox(span, day.fromMs, view, minHeightPx);
  if (height === 0) return null;
  const bar = el('div', className);
  bar.style.top = px(top);
  bar.style.height = px(height);
  return bar;
}

/** Puts a bar into one of the sub-columns of its track. */
export function placeInColumn(bar: HTMLElement, index: number, gapPx = SESSION_BAR_GAP_PX): void {
  bar.style.left = px(index * FENSTER_COLUMN_PX + gapPx);
  bar.style.width = px(FENSTER_COLUMN_PX - 2 * gapPx);
}

/** Says which machines an element comes from, so that the highlight of one machine finds it. */
export function markSources(element: HTMLElement, sources: readonly string[]): void {
  element.dataset['sources'] = sourcesDataset(sources);
  element.classList.toggle(REMOTE_CLASS, hasRemoteSource(sources));
}

/**
 * Explains a bar, and lets a click on it select its time.
 *
 * @param isDetail the bar lies on top of the block that it selects
 */
export function wireBlock(
  view: DayViewHost,
  bar: HTMLElement,
  span: TimeRange,
  content: () => TooltipContent,
  { isDetail = false } = {},
): void {
  bar.tabIndex = 0;
  attachTooltip(bar, () => withSpanClickNote(content(), span));
  view.selectionPart.makeSelectable(bar, span.beginMs, span.endMs, !isDetail);
}
