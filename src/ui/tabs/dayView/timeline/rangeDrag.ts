import { MINUTE_MS } from '../../../../shared/base/time.js';
import type { UiDay } from '../../../../shared/bridge/day.js';
import { msAtOffset, SNAP_MINUTES, snapDragRange, type TimeRange } from '../../../../shared/day/rangeSelection.js';
import { buildSnapEdges, snapThresholdMs } from '../../../../shared/day/snapEdges.js';
import { pixelsToMs, type TimelineSpan, type TimelineView } from '../../../../shared/day/timeline.js';
import { hideTooltip } from '../../../shared/tooltip.js';
import { DRAG_START_PX } from '../constants.js';

const SHORTEST_RANGE_MS = SNAP_MINUTES * MINUTE_MS;

/** The draw in which a press began. */
export interface DragScene {
  readonly handle: HTMLElement;
  readonly body: HTMLElement;
  readonly day: Pick<UiDay, 'fromMs' | 'toMs'>;
  readonly axis: TimelineView;
  readonly snapSpans: readonly TimelineSpan[];
}

/** A press that was neither a drag nor a click was given up. */
export type DragOutcome = TimeRange | 'click' | 'given-up';

export interface DragListener {
  /** @param edgeMs the edge that the range snapped to, if any */
  moved(range: TimeRange, edgeMs: number | null): void;
  /** Called exactly once. */
  ended(outcome: DragOutcome): void;
}

/**
 * Follows a press on a handle to its end. It listens on the document: a draw may take the handle away under the pointer,
 * and the new one never hears of the release.
 */
export function followRangeDrag(press: PointerEvent, scene: DragScene, listener: DragListener): void {
  const { handle, body, day, axis } = scene;
  const instantOf = ({ clientY }: PointerEvent) =>
    msAtOffset(clientY - body.getBoundingClientRect().top, day.fromMs, axis);
  const anchorMs = instantOf(press);
  const listening = new AbortController();
  let edges: readonly number[] | null = null;
  let range: TimeRange | null = null;

  const end = (outcome: DragOutcome) => {
    listening.abort();
    if (handle.hasPointerCapture(press.pointerId)) handle.releasePointerCapture(press.pointerId);
    document.body.classList.remove('is-range-dragging');
    listener.ended(outcome);
  };
  const move = (event: PointerEvent) => {
    const pointerMs = instantOf(event);
    if (edges === null) {
      if (Math.abs(pointerMs - anchorMs) < pixelsToMs(DRAG_START_PX, axis)) return;
      edges = buildSnapEdges(day.fromMs, day.toMs, scene.snapSpans);
      document.body.classList.add('is-range-dragging');
      hideTooltip();
    }
    event.preventDefault();
    const thresholdMs = event.shiftKey ? 0 : snapThresholdMs(axis.pixelsPerHour);
    const {
      beginEdge,
      endEdge,
      range: snapped,
    } = snapDragRange(anchorMs, pointerMs, day.fromMs, { edges, thresholdMs });
    range = cutToDay(snapped, day);
    listener.moved(range, pointerMs < anchorMs ? (beginEdge ?? endEdge) : (endEdge ?? beginEdge));
  };
  const listen = (type: `pointer${'move' | 'up' | 'cancel'}` | 'lostpointercapture', answer?: typeof move) => {
    const hear = (event: PointerEvent) => {
      if (event.pointerId !== press.pointerId) return;
      if (handle.isConnected) answer?.(event);
      else end('given-up');
    };
    document.addEventListener(type, hear, { capture: true, signal: listening.signal });
  };

  listen('pointermove', move);
  listen('pointerup', () => end(range ?? 'click'));
  listen('pointercancel', () => end(range ?? 'given-up'));
  listen('lostpointercapture');
  try {
    handle.setPointerCapture(press.pointerId);
  } catch {
    // A pointer that is gone already cannot be captured; the document still hears what is left of it.
  }
}

/** A short range is widened, and that may have pushed it over midnight. */
function cutToDay({ beginMs, endMs }: TimeRange, { fromMs, toMs }: DragScene['day']): TimeRange {
  if (beginMs >= toMs) return { beginMs: toMs - SHORTEST_RANGE_MS, endMs: toMs };
  if (endMs <= fromMs) return { beginMs: fromMs, endMs: fromMs + SHORTEST_RANGE_MS };
  return { beginMs: Math.max(beginMs, fromMs), endMs: Math.min(endMs, toMs) };
}
