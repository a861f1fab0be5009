import { t } from '../../shared/i18n/texts.js';
import { PAIRING_ACTIVATION_DELAY_MS } from './activationGuard.js';

/** Tells which question shows the hint that its buttons were pressed too early. */
export class PairingWaitHint {
  #request: string | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly onChange: () => void,
    private readonly durationMs = PAIRING_ACTIVATION_DELAY_MS,
  ) {}

  get request(): string | null {
    return this.#request;
  }

  /** Shows the hint at that question, from now on for its whole time. */
  show(request: string): void {
    this.clear();
    this.#request = request;
    this.#timer = setTimeout(() => {
      this.#request = null;
      this.onChange();
    }, this.durationMs);
    this.onChange();
  }

  /** Takes the hint away without a word: what follows draws anyway. */
  clear(): void {
    clearTimeout(this.#timer);
    this.#request = null;
  }
}

export function pairingWaitHint(): string {
  return t({
    de: 'Einen Moment: Lesen Sie die Anfrage, gleich können Sie antworten.',
    en: 'One moment: read the question, you can answer in a second.',
  });
}
