import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

export interface WifiBar {
  readonly key: string;
  readonly colour: string;
  readonly label: string;
  readonly height: number;
  /** The colour of its label. */
  readonly ink: string;
}

export interface WifiTrack {
  readonly headLabel: string;
  readonly columnWidth: number;
  readonly bands: readonly string[];
  readonly bars: readonly WifiBar[];
  /** The track says that it has nothing. */
  readonly empty: boolean;
  readonly legendRows: readonly string[];
}

export interface WifiBox {
  /** The selection as the panel names it. */
  readonly scope: string;
  readonly head: string;
  /** Also those beyond the row limit. */
  readonly rows: readonly { readonly name: string; readonly connected: boolean; readonly detail: string }[];
}

/** The box without a selection, with one, and after it. */
export type WifiBoxes = Readonly<Record<'whole' | 'selected' | 'cleared', WifiBox>>;

export interface WifiBand {
  readonly id: string;
  readonly boxes: number;
  /** The row shows that the band is its own. */
  readonly marked: boolean;
}

/** Two clicks on the row of one network. */
export interface WifiRowClicks {
  readonly filtering: boolean;
  readonly undimmed: readonly string[];
  readonly band: WifiBand;
  readonly filterOff: boolean;
  readonly bandOff: WifiBand;
}

export type WifiFolds = Readonly<Record<'closedWithout' | 'foldOpens' | 'foldCloses' | 'openWithSelection', boolean>>;

export const WIFI_SCRIPTS = scriptGroup<{
  /** Leaves no selection and no band. */
  operate(
    network: string,
    fromMinutes: number,
    toMinutes: number,
  ): PageAnswer<WifiTrack & WifiBoxes & WifiRowClicks & WifiFolds>;
}>('wifi');
