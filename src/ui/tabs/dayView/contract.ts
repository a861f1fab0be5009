import type { UiDay } from '../../../shared/bridge/day.js';
import type { UiTab } from '../../../shared/bridge/status.js';
import type { EmptyHint, HintSource } from '../../../shared/day/emptyHint.js';
import type { TimeRange } from '../../../shared/day/rangeSelection.js';
import type { LegendPart, RightPanelPart, SelectionPart, TimelineKeysPart, ZoomPart } from './parts.js';
import type {
  ColourContext,
  DayMode,
  DrawState,
  HighlightSource,
  LegendFilter,
  PanelHighlight,
  ScrollAnchor,
  ZoomMode,
} from './viewState.js';

/**
 * What the day view offers its parts: the state they share, a draw, a change of the day, and each other by their
 * contracts. Every draw builds everything anew, so whatever outlives a draw stands here; a part keeps to itself only what
 * no other part reads.
 */
export interface DayViewHost {
  /** The element of the whole area. */
  readonly panel: HTMLElement;
  /** The day shown or being loaded. */
  readonly dayKey: string;
  readonly day: UiDay | null;
  /** The area is the one on screen. */
  readonly visible: boolean;
  readonly mode: DayMode;
  /** What the current draw made. */
  readonly drawn: DrawState;

  /** The selected time, merged and sorted; empty for the whole day. */
  selection: readonly TimeRange[];
  /** The clicked legend entry. */
  stickyFilter: LegendFilter | null;
  highlight: PanelHighlight | null;
  /** By the id of its band, what every element of the right panel would mark. */
  readonly highlightSources: Map<string, HighlightSource>;

  /** What the right panel is searched for. */
  searchTerms: readonly string[];
  /** The section of the agents waits for the usage of the selection. */
  aiPending: boolean;
  /** Whether the user opened or folded the box of the networks; null while it follows the selection. */
  wifiBoxOverride: boolean | null;
  /** What the user dragged the right panel to; null for the automatic width. */
  panelWidth: number | null;

  zoomMode: ZoomMode;
  /** Whether the automatic zoom puts the working day at the upper edge on every draw. */
  autoFollow: boolean;
  scrollAnchor: ScrollAnchor | null;

  /** The key to symbols is open. */
  helpOpen: boolean;
  /** The context whose colour is being chosen. */
  colourPicker: ColourContext | null;
  /** Why the calendar did not open; empty for no problem. */
  calendarProblem: string;

  readonly legendPart: LegendPart;
  readonly zoomPart: ZoomPart;
  readonly keysPart: TimelineKeysPart;
  readonly selectionPart: SelectionPart;
  readonly rightPanelPart: RightPanelPart;

  readonly onOpenTab: ((tab: UiTab) => void) | null;
  /** Opens a section of the settings. Without it, hints still explain but offer no way there. */
  readonly onOpenSettings: ((section: string) => void) | null;

  /** Draws everything again from the loaded day. */
  render(): void;
  /** Waits until a draw that nobody asked for takes nothing out of the user's hands. */
  quiet(): Promise<void>;
  /** Reads a day and draws it. */
  load(dayKey: string): Promise<void>;
  /** Takes over colours or notes that were saved here, and drops what followed from the old ones. The caller draws. */
  changeDay(change: Partial<Pick<UiDay, 'colours' | 'notes'>>): void;
  /** Opens the Details with these ranges selected. */
  showDetails(ranges: readonly TimeRange[]): void;

  /** Now on the main process's clock. */
  nowMs(): number;
  /** How long ago the shown day was read. */
  ageText(): string;
  /** What an empty track or section of the shown day says about itself. */
  emptyHint(source: HintSource): EmptyHint;
  /** The word of the tag cloud whose band is on. */
  highlightedKeyword(): string | null;
}
