import { t } from '../../../../shared/i18n/texts.js';
import { card } from '../card.js';

/** Holds the place of the assistant's card, which keeps settings of its own. */
export class BrainCard {
  /** Hears that the card saved something. */
  onChange: (() => void) | null = null;

  /** Never rejects. */
  async load(): Promise<void> {}

  navSummary(): string {
    return t({ de: 'nicht eingerichtet', en: 'not set up' });
  }

  build(): HTMLElement {
    return card('brain', t({ de: 'Deine KI', en: 'Your AI' })).card;
  }
}
