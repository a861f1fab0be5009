import type { DayViewArea } from './areaContract.js';
import { tooltipTextOf } from './shared/tooltip.js';

export type TestHook = ReturnType<typeof createTestHook>;

/** Lets the sweep through the window steer and read the day view. It exists in no other run. */
export function installTestHook(dayView: DayViewArea): void {
  Object.assign(globalThis, { trackerTest: createTestHook(dayView) });
}

function createTestHook(dayView: DayViewArea) {
  return {
    selectMinutes: (start: number, end: number) => dayView.selectMinutesForTest(start, end),
    clearSelection: () => dayView.clearSelectionForTest(),
    selectionMinutes: () => dayView.selectionMinutesForTest(),
    snapEdges: () => dayView.snapEdgesForTest(),
    getZoom: () => dayView.zoomForTest(),
    setZoom: (mode: string | number) => dayView.setZoomForTest(mode),
    keywordHighlight: () => dayView.keywordHighlightForTest(),
    highlight: () => dayView.highlightIdForTest(),
    cloudWords: () => dayView.cloudWordsForTest(),
    redraw: () => dayView.render(),
    tooltipText: (element: Element) => tooltipTextOf(element),
  };
}
