import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

export interface BandState {
  /** Of the band on the axis; empty without one. */
  readonly id: string;
  readonly boxes: number;
  /** The ids of the elements of the panel that show themselves as its source. */
  readonly marked: readonly string[];
  readonly markedWords: number;
  readonly fensterFiltering: boolean;
  readonly fensterUndimmed: readonly string[];
  /** The blocks of the session that begin outside the band; -2 when it has none, -1 when it was not asked. */
  readonly blocksOutside: number;
}

/** In the order in which they come about. */
type Moment =
  | 'appHovered'
  | 'sessionHovered'
  | 'wordHovered'
  | 'appOn'
  | 'appLeft'
  | 'appOff'
  | 'appEscaped'
  | 'sessionOn'
  | 'sessionEscaped'
  | 'wordOn'
  | 'rowAfterWord'
  | 'wordAfterRow';

/** The process and the session whose rows were used, and what they and a word drew. */
export type PanelBandCheck = Readonly<Record<'app' | 'session', string> & Record<Moment, BandState>>;

export const PANEL_BANDS_SCRIPTS = scriptGroup<{
  /** Leaves no band, no highlight and no selection. */
  drawBands(): PageAnswer<PanelBandCheck>;
}>('panelBands');
