import { scriptGroup } from '../scriptGroup.js';

/**
 * Opens tooltips for their pictures: by the focus, which no pointer of the machine disturbs. Each answers whether the
 * tooltip is open then.
 */
export const PICTURE_SCRIPTS = scriptGroup<{
  /** That of the first head of the Claude track. */
  openCostTooltip(): boolean;
  /** By its place among the folder blocks, collective ones included. */
  openFileTooltip(index: number): boolean;
  /** Counts only if it tells of an agent's session. */
  openSessionTooltip(selector: string): boolean;
  closeTooltips(): void;
}>('pictures');
