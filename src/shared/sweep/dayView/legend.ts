import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

/** The Fenster track while its first head has the focus. */
export interface FensterLegend {
  readonly windowHeads: number;
  readonly distinctWindowColors: number;
  readonly subHeaders: number;
  /** The applications whose bars were matched to a sub-column, and those of them that stand in several. */
  readonly laneKeysChecked: number;
  readonly scatteredKeys: readonly string[];
  readonly focusedKey: string;
  readonly barsWithFocusedKey: number;
  readonly barColorsMatchSwatch: boolean;
  readonly focused: boolean;
  readonly filtering: boolean;
  readonly highlightedBars: number;
  readonly totalBars: number;
}

/** The heads of the applications, and the switch of "andere". */
export interface FensterHeads {
  readonly keys: number;
  readonly colours: number;
  readonly more: string;
  readonly expanded: string;
  readonly moreFocused: boolean;
  readonly otherButton: boolean;
}

export const LEGEND_SCRIPTS = scriptGroup<{
  /** Leaves the focus there. */
  focusFirstHead(): PageAnswer<FensterLegend>;
  heads(): FensterHeads;
  /** Opens or closes "andere" by the switch in the head or by its band; false without that. */
  toggleOthers(by: 'button' | 'band'): boolean;
}>('legend');
