import type { PairingAnswer, UiPairingRequest } from './pairing.js';
import type { UiLocale } from './status.js';

/** What the pairing prompt reads when it starts. */
export interface PairingPromptInit {
  readonly locale: UiLocale;
  readonly platform: string;
  readonly requests: readonly UiPairingRequest[];
}

/** `novletPairing`, the bridge object of the pairing prompt. */
export interface PairingApi {
  getInit(): Promise<PairingPromptInit>;
  answer(request: string, allow: boolean): Promise<PairingAnswer>;
  close(): Promise<void>;
  /** Fits the window to the height of the page, which has drawn these questions. */
  resize(height: number, requests: readonly string[]): Promise<void>;
  /** Hears every change of the waiting questions; the last list at once. */
  onRequests(listener: ((requests: readonly UiPairingRequest[]) => void) | null): void;
  /** The prompt came to the front; `focused` when it took the keyboard with it. Told once for all earlier times. */
  onRevealed(listener: ((focused: boolean) => void) | null): void;
}
