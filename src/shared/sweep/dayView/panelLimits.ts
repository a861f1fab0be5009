import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

export const PANEL_LISTS = ['Fenstertitel', 'Anwendungen', 'WLANs'] as const;

export type PanelList = (typeof PANEL_LISTS)[number];

/** One notch of the wheel: whether the section took it, and the rows that it shows afterwards. */
export interface Turn {
  readonly taken: boolean;
  readonly rows: number;
}

export interface ListTurns {
  readonly total: number;
  readonly shown: number;
  readonly hasLine: boolean;
  /** Null for a section that was open. */
  readonly whileFolded: Turn | null;
  /** Up where it has rows in reserve. Then the same without Ctrl, and with Ctrl the other way. */
  readonly direction: 'up' | 'down';
  readonly withCtrl: Turn;
  readonly plain: Turn;
  readonly back: Turn;
}

export interface TreeTurns {
  readonly shown: number;
  readonly up: Turn;
  readonly down: Turn;
}

/** Whether the details of the KI section are on. */
export type DetailTurns = Readonly<Record<'before' | 'turned' | 'back', boolean>>;

/** Null stands for a section that is missing, or a tree that has no level to open. */
export interface PanelTurns {
  readonly lists: Readonly<Record<PanelList, ListTurns | null>>;
  readonly tree: TreeTurns | null;
  readonly details: DetailTurns | null;
}

export const PANEL_LIMITS_SCRIPTS = scriptGroup<{
  /** Every turn is followed by one the other way. */
  turnWheels(): PageAnswer<PanelTurns>;
}>('panelLimits');
