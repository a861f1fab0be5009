import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

export interface ShownSelection {
  readonly chips: number;
  /** The tinted boxes on the axis, and the dimmed ones around them. */
  readonly ranges: number;
  readonly dimmed: number;
  readonly header: string;
}

export const SELECTION_SCRIPTS = scriptGroup<{
  hasHook(): boolean;
  select(fromMinutes: number, toMinutes: number): PageAnswer<ShownSelection>;
}>('selection');
