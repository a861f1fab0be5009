import type { UiDay } from '../../../shared/bridge/day.js';
import type { TimeRange } from '../../../shared/day/rangeSelection.js';
import type { TimelineView } from '../../../shared/day/timeline.js';
import type { LegendModel } from '../../shared/dayModel.js';
import type { FilterLane, TimelineTrack } from './trackTable.js';
import type { LegendFilter, RenderCounters, ScrollAnchor, ZoomMode } from './viewState.js';

// The parts of the day view around its timeline. Each is made once with the view and reaches everything else through it.

/** The heads of the columns as a legend, its highlight, the key to symbols and the colours that the user pins. */
export interface LegendPart {
  /** Builds the entries of a draw, before any track draws. */
  prepare(day: UiDay, legend: LegendModel, counters: RenderCounters): void;
  /** The machines of the day; null on a day of one machine. */
  buildSourceChips(): HTMLElement | null;
  buildHelpButton(): HTMLElement;
  /** Registers a column whose bars a highlight of the lane dims by their `data-legend-key`. */
  addFilterTarget(lane: FilterLane, element: HTMLElement): void;
  /**
   * Makes the name of a band the legend entry of the key, when there is one; else the caller keeps its own hint.
   *
   * @param notes the last lines of the entry's tooltip, read each time it opens
   */
  wireHeadEntry(
    lane: FilterLane,
    key: string,
    name: HTMLElement,
    band: HTMLElement,
    notes: () => readonly string[],
  ): boolean;
  /** One roving tab stop over all names with the role of a button. */
  wireHeadKeys(): void;
  /** Dims what does not belong to the hovered or else the clicked entry. */
  applyFilter(): void;
  /** A click on an entry: highlights it, or lifts the highlight that it has. */
  toggleFilter(lane: FilterLane, key: string): void;

  /** Lays over a finished draw what was open over the last one, or the card that offers the key to symbols. */
  placePopovers(counters: RenderCounters): void;
  closeHelp(refocus: boolean): void;
  closeColourPicker(refocus: boolean): void;
}

export interface ZoomPart {
  buildZoomControls(helpButton: HTMLElement): HTMLElement;
  updateZoomButtons(view: TimelineView): void;
  /** The minute at the upper edge now. */
  currentAnchor(): ScrollAnchor | null;
  /** Puts the axis where it belongs after a draw. */
  applyScroll(day: UiDay, view: TimelineView): void;
  wireScrollZoom(scroll: HTMLElement): void;
  watchResize(row: HTMLElement): void;
  stopResizeWatch(): void;
  handleZoomKey(event: KeyboardEvent): void;
  setZoom(mode: ZoomMode): void;
}

export interface SelectionPart {
  /**
   * Lets a bar select its span: a click, Enter or Space selects it alone, Ctrl or Cmd adds it or takes it out. A span
   * without length selects nothing.
   *
   * @param ring false for a detail on top of its block: it selects the same span but never wears the ring
   */
  makeSelectable(element: HTMLElement, beginMs: number, endMs: number, ring?: boolean): void;
  setSelection(ranges: readonly TimeRange[]): void;
  /** Switches the band of that id on, or off when it is on or the id is null. */
  setHighlight(id: string | null, ranges?: readonly TimeRange[], filter?: LegendFilter): void;
  /** After a rebuild of the right panel the band takes its ranges from the new rows, or goes. The caller draws it. */
  refreshHighlight(): void;
  /** Drops a band whose legend highlight is no longer the clicked one. */
  followFilter(): void;
  renderSelectionOverlay(): void;
  renderHighlightOverlay(): void;
  /** Makes the element a place where a range is dragged. */
  wireRangeDrag(handle: HTMLElement, body: HTMLElement, day: UiDay, view: TimelineView): void;
  wireEmptyClick(body: HTMLElement, handles: readonly HTMLElement[]): void;
}

export interface KeyedTrack extends Pick<TimelineTrack, 'id' | 'label'> {
  readonly column: HTMLElement;
}

export interface TimelineKeysPart {
  /** Remembers the track that had the focus, which it gets back from `attach`. */
  beforeRedraw(): void;
  /** Takes over the entries of a draw whose axis stands where it belongs. */
  attach(body: HTMLElement, tracks: readonly KeyedTrack[]): void;
}

export interface RightPanelPart {
  readonly notesBox: NotesBoxPart;
  /** An input method is composing in the search field: a full draw moves the field, which would end that. */
  readonly isComposing: boolean;
  /** Builds all sections anew, and draws the band on the axis as their rows now have it. */
  renderRightPanel(counters: RenderCounters): void;
  /** Takes a search that still waits for its typing pause, without drawing. */
  settleSearch(): void;
  /** False when no search field is drawn. */
  focusSearch(): boolean;
}

export interface NotesBoxPart {
  /** The form of a note is on the screen: a draw would disturb the typing. */
  readonly isEditing: boolean;
  /** Sets the times of the running note anew. */
  refreshClock(): void;
}
