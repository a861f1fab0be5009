import { brainDestination, NOT_SET_UP } from '../../../shared/brain/destination.js';
import { type BilingualText, t } from '../../../shared/i18n/texts.js';
import { append, el } from '../elements.js';
import { keyedButton } from '../focusKeys.js';
import { AskForm, type AskFormTexts } from './askForm.js';
import { type AskPeriod, AskSession, periodKeyOf } from './askSession.js';
import { OPEN_AI_SETTINGS } from './requestPieces.js';

export interface AskBoxTexts extends AskFormTexts {
  /** Shown while no model is set up: what the box is for, and what it would send. */
  readonly setupIntro: string;
  readonly setupSent: string;
  /** Hears the short destination when a box has read the settings. */
  readonly onDestination?: (destination: string) => void;
  /** Makes the foot of the box, which only a box with a model has. */
  readonly extra?: () => HTMLElement;
}

interface Box {
  /** Null when the box is to be built anew. */
  periodKey: string | null;
  readonly element: HTMLElement;
  form: AskForm | null;
}

const SETUP_STEPS: readonly BilingualText[] = [
  OPEN_AI_SETTINGS,
  { de: 'Anbieter wählen, API-Key eintragen, „Verbinden“', en: 'Pick the provider, enter the API key, "Connect"' },
  { de: 'Modell aus der Liste wählen', en: 'Pick a model from the list' },
];

/**
 * "Frag deine KI" of one area. The box of a period is the same element in every drawing of the area; its controls
 * carry focus keys.
 */
export class BrainAsk {
  readonly #openSettings: () => void;
  readonly #session = new AskSession(() => this.#box?.form?.draw());
  #box: Box | null = null;
  #destination = '';
  #onDestination: AskBoxTexts['onDestination'];

  constructor(openSettings: () => void) {
    this.#openSettings = openSettings;
  }

  /** Where questions go, for the band; empty until the settings were read. */
  get destination(): string {
    return this.#destination;
  }

  card(period: AskPeriod, texts: AskBoxTexts): HTMLElement {
    this.#onDestination = texts.onDestination;
    const periodKey = periodKeyOf(period);
    if (this.#box?.periodKey === periodKey) return this.#box.element;
    this.#box?.form?.stop();
    const body = el('div', 'simple-ask-body');
    this.#box = { periodKey, element: append(el('div', 'simple-ask'), body), form: null };
    void this.#fill(this.#box, body, period, texts);
    return this.#box.element;
  }

  /** The next box reads the settings again, which may have changed while the area was away. */
  invalidate(): void {
    if (this.#box) this.#box.periodKey = null;
  }

  /** Answers quote what was recorded. */
  forgetAnswers(): void {
    this.#session.forget();
  }

  async #fill(box: Box, body: HTMLElement, period: AskPeriod, texts: AskBoxTexts): Promise<void> {
    // Settings that cannot be read say so in their own card, to which the setup view leads.
    const settings = await tracker.getBrainSettings().catch(() => null);
    if (box !== this.#box) return;
    if (settings) {
      this.#destination = settings.model === '' ? t(NOT_SET_UP) : brainDestination(settings).short;
      this.#onDestination?.(this.#destination);
    }
    if (!settings?.model) {
      body.append(this.#setupView(texts));
      return;
    }
    box.form = new AskForm({ session: this.#session, period, settings, texts, openSettings: this.#openSettings });
    append(body, ...box.form.elements, texts.extra?.());
  }

  #setupView({ setupIntro, setupSent }: AskBoxTexts): HTMLElement {
    return append(
      el('div', 'simple-ask-setup'),
      el('p', '', setupIntro),
      append(el('ol'), ...SETUP_STEPS.map((step) => el('li', '', t(step)))),
      el('p', 'hint', setupSent),
      keyedButton('btn btn-primary', t({ de: 'KI einrichten', en: 'Set up your AI' }), 'ask-setup', this.#openSettings),
    );
  }
}
