import { scriptGroup } from '../scriptGroup.js';

export interface OpenedForm {
  /** Without "Keiner". */
  readonly pills: number;
  readonly selectedPill: string;
  /** The text of the running note; null while none is shown. */
  readonly running: string | null;
  readonly button: string;
  readonly chips: readonly string[];
  readonly at: string;
}

export interface TickedNoEnd {
  readonly beginHidden: boolean;
  /** The line on the outcome before the tick, and after it. */
  readonly runs: string;
  readonly point: string;
}

/** For the note window. Those that save press Enter, and answer false without the control that they need. */
export const NOTE_WINDOW_SCRIPTS = scriptGroup<{
  form(): OpenedForm;
  type(text: string): void;
  /** Ends no running note. */
  saveWithChip(text: string, chip: string): boolean;
  /** Only where the form offers, ticked, to end the running note. */
  saveClosing(text: string): boolean;
  enterWithoutText(): void;
  saveWithoutDuration(text: string): TickedNoEnd | null;
  noEndHint(): Promise<string>;
  comeToFront(): void;
}>('noteWindow');
