import type { BrainProvider, BrainSettingsView } from '../../../../shared/bridge/assistant.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { setBrainBusy } from '../../../shared/brain/requestPieces.js';
import { append, el, field } from '../../../shared/elements.js';
import { keyed } from '../../../shared/focusKeys.js';
import { smallIcon } from '../../../shared/iconButtons.js';
import { type CardState, setHint } from './cardState.js';

const NO_ENCRYPTION: BilingualText = {
  de: 'Auf diesem Rechner ist keine Verschlüsselung verfügbar; ein Schlüssel kann nicht gespeichert werden.',
  en: 'No encryption is available on this machine; a key cannot be stored.',
};

const LOCKED: BilingualText = {
  de: 'Der Passwortspeicher deines Systems ist noch gesperrt. Sobald Novlet den Schlüssel braucht, wirst du nach dem Passwort gefragt.',
  en: 'The password store of your system is still locked. You are asked for its password as soon as Novlet needs the key.',
};

const UNREADABLE: BilingualText = {
  de: 'Der gespeicherte Schlüssel lässt sich nicht mehr entschlüsseln – etwa nach dem Wechsel auf die neue Mac-Version, wenn der Schlüsselbund ihn nicht freigegeben hat. Bitte gib ihn erneut ein.',
  en: 'The stored key can no longer be decrypted – for example after the switch to the new Mac version, when the keychain did not release it. Please enter it again.',
};

const HINTS: Readonly<Record<BrainProvider, BilingualText>> = {
  claude: {
    de: 'Aus console.anthropic.com, nach Verbrauch abgerechnet. Bleibt verschlüsselt auf diesem Rechner.',
    en: 'From console.anthropic.com, billed by usage. Stays encrypted on this computer.',
  },
  openai: {
    de: 'Bleibt verschlüsselt auf diesem Rechner. Für Ollama und LM Studio leer lassen.',
    en: 'Stays encrypted on this computer. Leave it empty for Ollama and LM Studio.',
  },
};

const PLACEHOLDERS = { claude: 'sk-ant-…', openai: 'sk-… (optional)' };

type KeyState = 'none' | 'unreadable' | 'readable';

interface KeyActions {
  connect(): void;
  remove(): void;
}

export interface KeyPlace {
  readonly provider: BrainProvider;
  /** The address names another server than the stored key was entered for. */
  readonly isOtherServer: boolean;
  readonly isConnected: boolean;
}

/** The API key of the shown provider: that one is stored, or the field for a new one. */
export class KeyField {
  readonly element: HTMLElement;
  readonly input = keyed(el('input'), 'key');
  /** The user asked to replace a stored key. */
  isReplacing = false;
  readonly #typed = { openai: '', claude: '' };
  #provider: BrainProvider = 'openai';
  readonly #stored = el('div', 'brain-stored');
  readonly #connected = el('span', 'brain-connected', t({ de: 'Verbunden', en: 'Connected' }));
  readonly #change: HTMLButtonElement;
  readonly #remove: HTMLButtonElement;

  constructor(
    private readonly state: CardState,
    actions: KeyActions,
  ) {
    const { input } = this;
    Object.assign(input, { type: 'password', autocomplete: 'off', spellcheck: false });
    input.addEventListener('input', () => {
      this.#typed[this.#provider] = input.value;
      state.draw();
    });
    input.addEventListener('keydown', (event) => {
      if (event.key === 'Enter' && !event.isComposing && !state.isBusy) actions.connect();
    });
    this.#change = state.button('btn btn-link', t({ de: 'Ändern', en: 'Change' }), 'change-key', () => {
      this.isReplacing = true;
      state.draw();
      input.focus();
    });
    this.#remove = state.button('btn', t({ de: 'Entfernen', en: 'Remove' }), 'remove-key', actions.remove);
    this.#connected.prepend(smallIcon('M3 8.5L6.2 11.5L13 4.5'));
    append(this.#stored, el('span', '', t({ de: 'Gespeichert', en: 'Stored' })), this.#connected, this.#change);
    const row = append(el('div', 'input-row'), this.#stored, input, this.#remove);
    this.element = field(t({ de: 'API-Schlüssel', en: 'API key' }), row, t(HINTS.openai));
  }

  /** What stands in the field, if it is shown. */
  get typed(): string {
    return this.input.hidden ? '' : this.input.value.trim();
  }

  /** The typed key of that provider was stored, or is not wanted any more. */
  forget(provider: BrainProvider): void {
    this.#typed[provider] = '';
    this.isReplacing = false;
  }

  draw({ provider, isOtherServer, isConnected }: KeyPlace): void {
    const { settings, isBusy } = this.state;
    const stored = isOtherServer ? 'none' : keyStateOf(settings, provider);
    const { input } = this;
    this.#provider = provider;
    input.hidden = stored === 'readable' && !this.isReplacing;
    if (input.value !== this.#typed[provider]) input.value = this.#typed[provider];
    input.placeholder = stored === 'readable' ? t({ de: 'neuer Schlüssel', en: 'new key' }) : PLACEHOLDERS[provider];
    this.#stored.hidden = !input.hidden;
    this.#connected.hidden = !isConnected;
    // For a provider that is not saved yet, the removal would save the switch as well.
    this.#remove.hidden = input.hidden || stored === 'none' || provider !== settings.provider;
    for (const button of [this.#change, this.#remove]) setBrainBusy(button, isBusy);
    setHint(this.element, t(this.#hint(stored)));
  }

  #hint(stored: KeyState): BilingualText {
    const { encryptionAvailable, vaultLocked } = this.state.settings;
    if (vaultLocked) return LOCKED;
    if (!encryptionAvailable) return NO_ENCRYPTION;
    return stored === 'unreadable' ? UNREADABLE : HINTS[this.#provider];
  }
}

function keyStateOf(settings: BrainSettingsView, provider: BrainProvider): KeyState {
  if (provider === 'claude' ? settings.hasClaudeKey : settings.hasKey) return 'readable';
  return (provider === 'claude' ? settings.claudeKeyUnreadable : settings.keyUnreadable) ? 'unreadable' : 'none';
}
