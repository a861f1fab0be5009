import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

export interface DayTracks {
  /** Of the window. */
  readonly width: number;
  /** The key of the day that the week strip shows as chosen. */
  readonly title: string;
  readonly codexHeads: number;
  readonly codexColumns: number;
  readonly codexLegend: number;
  readonly codexChips: number;
  /** Both -1 without the column. */
  readonly claudeMinPx: number;
  readonly claudeWidth: number;
  readonly misaligned: readonly string[];
  readonly headOrder: readonly string[];
  readonly columnOrder: readonly string[];
}

export const NO_CODEX_DAY_SCRIPTS = scriptGroup<{ tracks(): PageAnswer<DayTracks> }>('noCodexDay');
