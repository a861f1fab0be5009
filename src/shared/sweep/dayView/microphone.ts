import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

export interface MicrophoneStrip {
  /** Whole minutes after midnight. */
  readonly from: number;
  readonly to: number;
  /** The head and the note of its tooltip. */
  readonly label: string;
  readonly note: string;
}

export const MICROPHONE_SCRIPTS = scriptGroup<{
  /** `mentions` counts the entries of the legend that say the text. */
  readStrips(text: string): PageAnswer<{ readonly strips: readonly MicrophoneStrip[]; readonly mentions: number }>;
}>('microphone');
