import type { UiUpdateStatus } from '../../bridge/data.js';
import { scriptGroup } from '../scriptGroup.js';

export interface CalendarHintReading {
  readonly shown: boolean;
  readonly title: string;
  readonly buttons: readonly string[];
  readonly logoDrawn: boolean;
  readonly aboveRecording: boolean;
  readonly insideRail: boolean;
  /** The link and its icon share one line inside the hint. */
  readonly linkFits: boolean;
}

export interface DismissedHint {
  readonly shownBefore: boolean;
  readonly hidden: boolean;
  readonly stored: string;
  /** The id of what has the focus. */
  readonly focused: string;
}

export interface RailFoot {
  readonly line: string;
  readonly warn: boolean;
  readonly bar: boolean;
  readonly card: {
    readonly shown: boolean;
    readonly title: string;
    readonly button: string;
    readonly betweenRecordingAndLine: boolean;
    readonly insideRail: boolean;
  };
  readonly menu: {
    readonly opened: boolean;
    /** Null, like `previewDisabled`, where the menu does not offer it. */
    readonly action: string | null;
    readonly actionDisabled: boolean;
    readonly previewDisabled: boolean | null;
    readonly info: string;
    /** It stands above the line and reaches out of the rail. */
    readonly overPage: boolean;
  };
}

/** The hint on the calendar and the update at the foot of the rail. */
export const RAIL_SCRIPTS = scriptGroup<{
  calendarHint(): Promise<CalendarHintReading | null>;
  pairFromHint(): Promise<{ readonly koppeln: boolean; readonly hintHidden: boolean }>;
  hintHides(): Promise<boolean>;
  dismissHint(): Promise<DismissedHint>;

  realUpdate(): Promise<UiUpdateStatus>;
  openUpdateMenu(): Promise<RailFoot | null>;
  closeUpdateMenu(): Promise<{ readonly closes: boolean; readonly focusBack: boolean }>;
}>('rail');
