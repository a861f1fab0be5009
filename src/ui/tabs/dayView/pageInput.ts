import type { DayViewHost } from './contract.js';
import { sameFilter } from './viewState.js';

/** Listens on the whole document, so that Escape works wherever the focus is. */
export function listenToPage(view: DayViewHost): void {
  document.addEventListener('keydown', (event) => {
    if (view.visible) pressKey(view, event);
  });
  document.addEventListener('pointerdown', (event) => {
    if (event.target instanceof Element) closePopovers(view, event.target);
  });
}

function pressKey(view: DayViewHost, event: KeyboardEvent): void {
  if (event.key === 'Escape') {
    undoOne(view);
  } else if ((event.ctrlKey || event.metaKey) && !event.altKey && event.key.toLowerCase() === 'f') {
    if (view.rightPanelPart.focusSearch()) event.preventDefault();
  } else {
    view.zoomPart.handleZoomKey(event);
  }
}

/** One thing per press, from the most recent and local one to the one that is made again most cheaply. */
function undoOne(view: DayViewHost): void {
  const { stickyFilter, highlight, legendPart, selectionPart } = view;
  if (view.colourPicker) {
    legendPart.closeColourPicker(true);
  } else if (view.helpOpen) {
    legendPart.closeHelp(true);
  } else if (stickyFilter) {
    if (sameFilter(highlight?.filter, stickyFilter)) {
      // The band brought the filter, and takes it along.
      selectionPart.setHighlight(null);
    } else {
      view.stickyFilter = null;
      legendPart.applyFilter();
    }
  } else if (view.selection.length > 0) {
    selectionPart.setSelection([]);
  } else if (highlight) {
    selectionPart.setHighlight(null);
  }
}

/** The press still does whatever it was meant for. */
function closePopovers(view: DayViewHost, pressed: Element): void {
  const { colourPopover, helpPopover, helpButton } = view.drawn;
  if (view.colourPicker && !colourPopover?.contains(pressed) && !pressed.closest('.swatch-button')) {
    view.legendPart.closeColourPicker(false);
  }
  if (view.helpOpen && !helpPopover?.contains(pressed) && !helpButton?.contains(pressed)) {
    view.legendPart.closeHelp(false);
  }
}
