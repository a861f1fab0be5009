import { scriptGroup } from '../scriptGroup.js';

/**
 * Prepares the day for a picture. Tooltips open by the focus, which no pointer of the machine disturbs; each opener
 * answers whether its tooltip is open then.
 */
export const PICTURE_SCRIPTS = scriptGroup<{
  /** That of the first head of the Claude track. */
  openCostTooltip(): boolean;
  /** By its place among the folder blocks, collective ones included. */
  openFileTooltip(index: number): boolean;
  /** Counts only if it tells of an agent's session. */
  openSessionTooltip(selector: string): boolean;
  closeTooltips(): void;
  /** The last tracks lie beyond the edge of a window of the usual size. */
  scrollAcross(to: 'first' | 'last'): void;
  /** Scrolls a section of the right panel into sight. */
  reveal(selector: string): void;
}>('pictures');
