import type { FolderBlock } from '../../../shared/day/folderBlocks.js';
import type { TimeRange } from '../../../shared/day/rangeSelection.js';
import type { TimelineSpan, TimelineView } from '../../../shared/day/timeline.js';
import type { DayModel } from '../../shared/dayModel.js';
import type { FilterLane } from './trackTable.js';

/** The overview, or the tracks with the right panel. */
export type DayMode = 'simple' | 'details';

/** Fits the working day, fits the whole day, or a chosen height of an hour in px. */
export type ZoomMode = 'auto' | 'day' | number;

/** One highlighted legend entry: its lane and the key that the lane's bars carry. */
export interface LegendFilter {
  readonly lane: FilterLane;
  readonly key: string;
}

/** False when either is missing. */
export function sameFilter(left: LegendFilter | null | undefined, right: LegendFilter | null | undefined): boolean {
  return !!left && !!right && left.lane === right.lane && left.key === right.key;
}

/** The band ids of the words of the tag cloud. */
export const KEYWORD_HIGHLIGHT_PREFIX = 'kw:';

/** What a word or a row of the right panel marks on the axis. */
export interface HighlightSource {
  readonly ranges: readonly TimeRange[];
  /** The legend entry that is highlighted together with the band. */
  readonly filter?: LegendFilter;
}

/** The one band on the axis. */
export interface PanelHighlight extends HighlightSource {
  /** Names the element that drew the band. */
  readonly id: string;
  /** The selection for which the ranges were taken. */
  readonly selection: string;
}

/** A work context whose colour is being chosen. */
export interface ColourContext {
  readonly contextKey: string;
  /** As it is stored with the pin, untranslated. */
  readonly label: string;
}

/** Where the axis stands after the next draw. In minutes, because after a zoom the same pixel is another time. */
export interface ScrollAnchor {
  readonly minute: number;
  /** How far below the upper edge of the axis that minute stands. */
  readonly offsetPx: number;
}

/** A part of the day, in minutes after its midnight. */
export interface MinuteRange {
  readonly startMinutes: number;
  readonly endMinutes: number;
}

/** Whole numbers by name that every draw reports: each track counts its marks under its id. */
export type RenderCounters = Record<string, number>;

/** What belongs to one draw alone. Every draw starts with a new one, and its parts fill it. */
export class DrawState {
  model: DayModel | null = null;
  /** The axis; null while no timeline is drawn. */
  view: TimelineView | null = null;
  /** The working day that the automatic zoom fitted. */
  fitSpan: MinuteRange | null = null;
  /** The height that the axis was fitted to, in px. */
  availablePx = 0;

  /** The hovered or focused highlight, which wins over the clicked one. */
  hoverFilter: LegendFilter | null = null;
  /** The elements in which a lane's highlight dims the other bars. */
  readonly filterTargets = new Map<FilterLane, Set<Element>>();
  /** Columns whose marks follow the highlight of a lane by one of their data attributes. */
  readonly filterFollowers: {
    readonly lane: FilterLane;
    readonly element: Element;
    readonly attribute: string;
  }[] = [];
  readonly legendEntries: (LegendFilter & { readonly element: HTMLElement })[] = [];
  /** The columns in which the highlight of one machine dims the others'. */
  sourceTargets: readonly HTMLElement[] = [];

  /** Everything that a track drew with a time, for the edges to which a dragged range snaps. */
  readonly snapSpans: TimelineSpan[] = [];
  readonly fileBars: { readonly element: HTMLElement; readonly block: FolderBlock }[] = [];

  scroll: HTMLElement | null = null;
  /** The row of track names, which stays at the top of the scroll container. */
  head: HTMLElement | null = null;
  selectionLayer: HTMLElement | null = null;
  keywordLayer: HTMLElement | null = null;
  snapGuide: HTMLElement | null = null;
  rightPanel: HTMLElement | null = null;
  panelSplitter: HTMLElement | null = null;

  /** The "?" of the key to symbols, and what is open beside it. */
  helpButton: HTMLElement | null = null;
  helpPopover: HTMLElement | null = null;
  helpIntro: HTMLElement | null = null;
  colourPopover: HTMLElement | null = null;

  /** The height that the axis has now; 0 while it cannot be measured. */
  axisHeight(): number {
    if (!this.scroll || this.scroll.clientHeight <= 0) return 0;
    return Math.max(0, this.scroll.clientHeight - (this.head?.offsetHeight ?? 0));
  }
}
