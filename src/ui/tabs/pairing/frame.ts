import type { UiPairing } from '../../../shared/bridge/pairing.js';
import type { Message } from '../../shared/message.js';

/** What the sections of the pairing area share. */
export interface PairingFrame {
  /** The last state that was read; null before the first. */
  pairing: UiPairing | null;
  /** Stands until the next action that has an outcome. */
  message: Message | null;
  /** Focus key of the control that the next drawing focuses; null keeps the focus where it is. */
  focusNext: string | null;
  /** Draws the whole area from what is known. */
  render(): void;
  /** Reads the state afresh and draws. Never rejects. */
  load(): Promise<void>;
  /** Makes the reason of a rejected request the message, in that sentence. A program that quits is not asked again. */
  refused(error: unknown, sentence?: (reason: string) => string): void;
  /** Says a text to a screen reader, also when it is the same as before. */
  announce(text: string): void;
}
