import { formatCount } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { setBrainBusy } from '../../../shared/brain/requestPieces.js';
import { append, el, field, select, textInput } from '../../../shared/elements.js';
import { keyed } from '../../../shared/focusKeys.js';
import type { CardState } from './cardState.js';

const LABEL = t({ de: 'Modell', en: 'Model' });

interface ModelActions {
  connect(): void;
  pick(model: string): void;
}

/** The model: by its name alone until the user asks the provider for its list, then to be picked. */
export class ModelField {
  readonly element = el('div');
  readonly #name = el('strong', 'is-selectable');
  readonly #other: HTMLButtonElement;
  readonly #named: HTMLElement;
  readonly #unset = el(
    'p',
    'hint',
    t({
      de: '„Verbinden“ lädt die Modelle, die dein Schlüssel nutzen darf; danach wählst du hier eines.',
      en: '“Connect” loads the models your key may use; then you pick one here.',
    }),
  );
  #picker: { readonly models: readonly string[]; readonly row: HTMLElement } | null = null;

  constructor(
    private readonly state: CardState,
    private readonly actions: ModelActions,
  ) {
    this.#other = state.button('btn btn-link', '', 'other-model', actions.connect);
    const hint = t({
      de: 'Die Liste kommt vom Anbieter, erst wenn du sie öffnest.',
      en: 'The list comes from the provider, only when you open it.',
    });
    this.#named = field(LABEL, append(el('div', 'brain-stored'), this.#name, this.#other), hint);
  }

  get control(): HTMLElement | null {
    return this.element.querySelector('[data-focus]');
  }

  /** @param models null unless the provider's list came back */
  draw(isSavedProvider: boolean, models: readonly string[] | null): void {
    const { settings, isBusy, isSaving, request } = this.state;
    this.#name.textContent = settings.model;
    this.#other.textContent =
      request === 'connect'
        ? t({ de: 'lädt die Liste…', en: 'loading the list…' })
        : t({ de: 'Anderes Modell wählen', en: 'Pick another model' });
    setBrainBusy(this.#other, isBusy);

    const unlisted = isSavedProvider && settings.model !== '' ? this.#named : this.#unset;
    const shown = models === null ? unlisted : this.#pickerOf(models);
    if (shown.parentNode !== this.element) this.element.replaceChildren(shown);
    // A choice that could not be saved falls back.
    if (this.control instanceof HTMLSelectElement && !isSaving) this.control.value = settings.model;
  }

  #pickerOf(models: readonly string[]): HTMLElement {
    if (this.#picker?.models === models) return this.#picker.row;
    const { model } = this.state.settings;
    const control = keyed(models.length === 0 ? textInput(model) : modelSelect(models, model), 'model');
    control.addEventListener('change', () => this.actions.pick(control.value.trim()));
    const count = formatCount(models.length);
    const hint =
      models.length === 0
        ? {
            de: 'Der Endpoint nennt keine Modelle. Name eintragen, er gilt nach dem Verlassen des Felds.',
            en: 'The endpoint names no models. Enter the name; it applies when you leave the field.',
          }
        : models.length === 1
          ? { de: '1 Modell, das dein Schlüssel nutzen darf.', en: '1 model your key may use.' }
          : { de: `${count} Modelle, die dein Schlüssel nutzen darf.`, en: `${count} models your key may use.` };
    this.#picker = { models, row: field(LABEL, append(el('div', 'input-row'), control), t(hint)) };
    return this.#picker.row;
  }
}

/** A stored model that the provider no longer lists comes first. */
function modelSelect(models: readonly string[], stored: string): HTMLSelectElement {
  const none = t({ de: 'Modell wählen…', en: 'Pick a model…' });
  const values = models.includes(stored) ? models : [stored, ...models];
  const control = select(
    values.map((value) => ({ value, label: value || none })),
    stored,
  );
  for (const option of control.options) option.disabled = option.value === '';
  return control;
}
