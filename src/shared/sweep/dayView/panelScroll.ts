import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

export interface PanelScroll {
  readonly railGone: boolean;
  readonly overflows: boolean;
  /** The computed styles: a scrollbar that lies over the content has no width to measure. */
  readonly overflowY: string;
  readonly scrollbarWidth: string;
  readonly scrolled: boolean;
  readonly atRightEdge: boolean;
}

export const PANEL_SCROLL_SCRIPTS = scriptGroup<{
  /** Leaves the panel at its top. */
  scroll(): Promise<PageAnswer<PanelScroll>>;
}>('panelScroll');
