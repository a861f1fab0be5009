import { DEFAULT_BASE_URL, isSameServer } from '../../../../shared/brain/destination.js';
import type { BrainProvider, BrainSettingsView } from '../../../../shared/bridge/assistant.js';
import { formatCount } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { setBrainBusy } from '../../../shared/brain/requestPieces.js';
import { append, el, field, textInput } from '../../../shared/elements.js';
import { keyed, keyedButton } from '../../../shared/focusKeys.js';
import type { Message } from '../../../shared/message.js';
import { type CardState, handFocusTo, MessageSlot, setHint } from './cardState.js';
import { KeyField } from './keyField.js';
import { ModelField } from './modelField.js';

const PROVIDERS = {
  claude: {
    name: { de: 'Claude', en: 'Claude' },
    hint: { de: 'Fragen und Vorschläge gehen an Anthropic.', en: 'Questions and proposals go to Anthropic.' },
  },
  openai: {
    name: { de: 'OpenAI-kompatibel', en: 'OpenAI-compatible' },
    hint: {
      de: 'Fragen und Vorschläge gehen an den Endpoint unten: OpenAI oder Azure OpenAI – oder Ollama und LM Studio, dann bleiben sie auf diesem Rechner.',
      en: 'Questions and proposals go to the endpoint below: OpenAI or Azure OpenAI – or Ollama and LM Studio, then they stay on this computer.',
    },
  },
};

const LOCAL_ENDPOINTS = 'Ollama: http://127.0.0.1:11434/v1, LM Studio: http://127.0.0.1:1234/v1';

export function isSetUp({ provider, model, hasClaudeKey }: BrainSettingsView): boolean {
  return model !== '' && (provider !== 'claude' || hasClaudeKey);
}

/** Provider, address, key and model, in the order in which a person sets them up. Only "Verbinden" saves the first three. */
export class BrainSetup {
  readonly element = el('div', 'brain-block');
  #provider: BrainProvider;
  /** The list that came back in this window. */
  #connected: { readonly provider: BrainProvider; readonly models: readonly string[] } | null = null;
  readonly #message = new MessageSlot();
  readonly #providerButtons = (['claude', 'openai'] as const).map((provider) => ({
    provider,
    button: keyedButton('seg', t(PROVIDERS[provider].name), `provider-${provider}`, () => this.#switchTo(provider)),
  }));
  readonly #providerRow: HTMLElement;
  readonly #endpoint: HTMLInputElement;
  readonly #endpointRow: HTMLElement;
  readonly #key: KeyField;
  readonly #connectButton: HTMLButtonElement;
  readonly #model: ModelField;

  constructor(private readonly state: CardState) {
    const connect = () => void this.#connect();
    this.#provider = state.settings.provider;
    const group = append(el('div', 'segs'), ...this.#providerButtons.map(({ button }) => button));
    group.role = 'group';
    group.ariaLabel = t({ de: 'Anbieter', en: 'Provider' });
    this.#providerRow = field(group.ariaLabel, group, t(PROVIDERS[this.#provider].hint));

    this.#endpoint = keyed(textInput(state.settings.baseUrl, DEFAULT_BASE_URL), 'endpoint');
    this.#endpoint.spellcheck = false;
    this.#endpoint.addEventListener('input', () => state.draw());
    this.#endpointRow = field(
      t({ de: 'Adresse (Endpoint)', en: 'Address (endpoint)' }),
      append(el('div', 'input-row'), this.#endpoint),
      `${t({ de: 'Bis einschließlich /v1.', en: 'Up to and including /v1.' })} ${LOCAL_ENDPOINTS}`,
    );

    this.#key = new KeyField(state, { connect, remove: () => void this.#removeKey() });
    this.#connectButton = state.button('btn btn-primary', '', 'connect', connect);
    this.#model = new ModelField(state, { connect, pick: (model) => void this.#pickModel(model) });
    this.element.append(
      this.#message.element,
      this.#providerRow,
      this.#endpointRow,
      this.#key.element,
      this.#connectButton,
      this.#model.element,
      el('p', 'hint', t({ de: 'Gilt sofort, ohne Speichern.', en: 'Takes effect at once, without saving.' })),
    );
  }

  draw(): void {
    const { settings, isBusy, request } = this.state;
    const provider = this.#provider;
    const isSaved = provider === settings.provider;
    const models = isSaved && this.#connected?.provider === provider ? this.#connected.models : null;
    const baseUrl = this.#baseUrl(settings);
    const isOtherServer = provider === 'openai' && !isSameServer(baseUrl, settings.baseUrl);

    for (const each of this.#providerButtons) each.button.ariaPressed = String(each.provider === provider);
    setHint(this.#providerRow, t(PROVIDERS[provider].hint));
    this.#endpointRow.hidden = provider === 'claude';
    this.#key.draw({ provider, isOtherServer, isConnected: models !== null });
    this.#model.draw(isSaved, models);

    const isEdited = this.#key.isReplacing || this.#key.typed !== '' || baseUrl !== settings.baseUrl;
    this.#connectButton.hidden = (models !== null || (isSaved && isSetUp(settings))) && !isEdited;
    this.#connectButton.textContent =
      request === 'connect' ? t({ de: 'verbindet…', en: 'connecting…' }) : t({ de: 'Verbinden', en: 'Connect' });
    setBrainBusy(this.#connectButton, isBusy);
  }

  /** Claude has no use for the address, so a half-typed one does not stand in its way. */
  #baseUrl(stored: BrainSettingsView): string {
    return this.#provider === 'claude' ? stored.baseUrl : this.#endpoint.value.trim();
  }

  #switchTo(provider: BrainProvider): void {
    if (provider === this.#provider || this.state.isBusy) return;
    this.#provider = provider;
    this.#key.isReplacing = false;
    this.#show(null);
  }

  async #connect(): Promise<void> {
    this.#connected = null;
    this.#message.show(null);
    this.#show(await this.state.run('connect', t({ de: 'Verbindet…', en: 'Connecting…' }), () => this.#saveAndList()));
    // Enter in the empty key field connects as well, and leaves nothing to go on typing.
    if (this.#connected !== null && this.#key.typed === '') this.#key.input.blur();
    const next = this.#connected === null && !this.#connectButton.hidden ? this.#connectButton : this.#model.control;
    if (next) handFocusTo(next);
  }

  async #saveAndList(): Promise<Message | null> {
    const { state } = this;
    const provider = this.#provider;
    const apiKey = this.#key.typed;
    const baseUrl = this.#baseUrl(state.settings);
    const refusal = await state.save((stored) => ({
      provider,
      baseUrl,
      // A model of the other provider would only fail.
      model: provider === stored.provider ? stored.model : '',
      ...(apiKey !== '' && { apiKey }),
    }));
    if (refusal) return refusal;
    this.#key.forget(provider);
    const listed = await tracker.listBrainModels();
    if (!listed.ok) return { kind: 'error', text: listed.message };
    this.#connected = { provider, models: listed.value };
    const count = formatCount(listed.value.length);
    state.announce(
      listed.value.length === 1
        ? t({ de: 'Verbunden. 1 Modell zur Auswahl.', en: 'Connected. 1 model to pick from.' })
        : t({ de: `Verbunden. ${count} Modelle zur Auswahl.`, en: `Connected. ${count} models to pick from.` }),
    );
    return null;
  }

  async #removeKey(): Promise<void> {
    this.#connected = null;
    this.#key.forget(this.#provider);
    this.#show(await this.state.save(() => ({ apiKey: null }), t({ de: 'Schlüssel entfernt.', en: 'Key removed.' })));
    handFocusTo(this.#key.input);
  }

  async #pickModel(model: string): Promise<void> {
    this.#show(await this.state.save(() => ({ model }), t({ de: 'Modell gespeichert.', en: 'Model saved.' })));
  }

  #show(message: Message | null): void {
    this.#message.show(message);
    this.state.draw();
  }
}
