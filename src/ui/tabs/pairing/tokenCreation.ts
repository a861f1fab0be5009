import type { TokenCreated, UiPairing } from '../../../shared/bridge/pairing.js';
import { formatClock, formatDateDigits } from '../../../shared/i18n/formatters.js';
import { t, tf } from '../../../shared/i18n/texts.js';
import { append, el, textInput } from '../../shared/elements.js';
import { keyed, keyedButton } from '../../shared/focusKeys.js';
import { attachHint } from '../../shared/tooltip.js';
import type { PairingFrame } from './frame.js';

/** The longest time a new token stays on the screen. */
const SHOWN_MS = 10 * 60_000;
const COPIED_MS = 1500;
const MAX_LABEL_LENGTH = 200;

/** Creates a token for a calendar that cannot ask by itself. Its text exists only here, and only for a while. */
export class TokenCreation {
  #label = '';
  #isCreating = false;
  #created: TokenCreated | null = null;
  #shownUntilMs = 0;
  #expiry: ReturnType<typeof setTimeout> | undefined;

  /** `onHide` hears that the user has taken the token over. */
  constructor(
    private readonly frame: PairingFrame,
    private readonly onHide: () => void,
  ) {}

  get isTokenShown(): boolean {
    return this.#created !== null;
  }

  /** The label and the button for a token of that address; null while none is chosen. */
  buildForm({ apiEnabled }: UiPairing, origin: string | null): HTMLElement {
    const date = formatDateDigits(Date.now());
    const input = keyed(textInput(this.#label, tf(UNLABELLED, date)), 'token-label');
    input.id = 'pair-name';
    input.className = 'token-label';
    input.maxLength = MAX_LABEL_LENGTH;
    input.addEventListener('input', () => {
      this.#label = input.value;
    });

    const create = () => {
      if (!button.disabled && origin !== null) void this.#create(origin, input.value);
    };
    const className = this.isTokenShown ? 'btn' : 'btn btn-primary';
    const button = keyedButton(className, this.#buttonText(), 'create-token', create);
    button.disabled = !apiEnabled || this.#isCreating || origin === null;
    if (!apiEnabled) {
      attachHint(
        button,
        t({
          de: 'Erst die Verbindung zum Kalender einschalten.',
          en: 'Switch on the connection to the calendar first.',
        }),
      );
    }
    input.addEventListener('keydown', ({ key }) => {
      if (key === 'Enter') create();
    });
    return append(
      el('div', 'pair-create'),
      append(el('div', 'pair-create-row'), input, button),
      el(
        'p',
        'hint',
        t({
          de: 'Ein Token gilt nur für diese Adresse und wird nur einmal angezeigt, höchstens zehn Minuten lang.',
          en: 'A token is valid only for this address and is shown only once, for ten minutes at most.',
        }),
      ),
    );
  }

  /** What has to be entered in the calendar. */
  buildValues(pairing: UiPairing): HTMLElement {
    const values = append(
      el('div', this.isTokenShown ? 'paste-values is-fresh' : 'paste-values'),
      this.#buildRow('novlet-address', t(ADDRESS), pairing.apiAddress, pairing.apiEnabled ? t(NO_PORT) : t(OFF)),
    );
    const created = this.#created;
    if (created === null) return values;
    return append(
      values,
      this.#buildRow('token', 'Token', created.token),
      append(
        el('div', 'token-once'),
        el('p', 'hint', tf(SHOWN_ONCE, created.origin, formatClock(this.#shownUntilMs))),
        keyedButton('btn', t({ de: 'Ausblenden', en: 'Hide' }), 'hide-token', () => {
          this.#forget();
          this.onHide();
          this.frame.focusNext = 'manual-pairing';
          this.frame.render();
        }),
      ),
    );
  }

  #buttonText(): string {
    if (this.#isCreating) return t({ de: 'Wird erstellt…', en: 'Creating…' });
    return this.isTokenShown
      ? t({ de: 'Weiteres Token erstellen', en: 'Create another token' })
      : t({ de: 'Token erstellen', en: 'Create token' });
  }

  async #create(origin: string, label: string): Promise<void> {
    const { frame } = this;
    if (this.#isCreating) return;
    this.#isCreating = true;
    frame.message = null;
    frame.render();
    try {
      const answer = await tracker.createToken(origin, label);
      if (answer.ok) this.#show(answer.value);
      else frame.message = { kind: 'error', text: answer.message };
    } catch (error) {
      frame.refused(error);
    }
    this.#isCreating = false;
    await frame.load();
  }

  #show(created: TokenCreated): void {
    const { frame } = this;
    this.#forget();
    this.#created = created;
    this.#label = '';
    this.#shownUntilMs = Date.now() + SHOWN_MS;
    // Drawn whether or not anybody looks: the text must not outlast its time in the page either.
    this.#expiry = setTimeout(() => {
      this.#forget();
      frame.render();
    }, SHOWN_MS);
    frame.message = { kind: 'ok', text: t(CREATED) };
    frame.focusNext = 'value:token';
  }

  #forget(): void {
    clearTimeout(this.#expiry);
    this.#created = null;
    // It points at the token. Another message may have taken its place.
    if (this.frame.message?.text === t(CREATED)) this.frame.message = null;
  }

  /** `missing` stands in the place of a value that there is not. */
  #buildRow(key: string, caption: string, value: string | null, missing = ''): HTMLElement {
    const row = append(el('div', 'copy-row'), el('span', 'copy-label', caption));
    if (value === null) return append(row, el('p', 'hint', missing));

    const input = keyed(textInput(value), `value:${key}`);
    input.className = 'copy-value';
    input.readOnly = true;
    input.spellcheck = false;
    input.ariaLabel = caption;
    // A click would put the caret somewhere into the text.
    for (const event of ['focus', 'click']) input.addEventListener(event, () => input.select());

    const copy = t({ de: 'Kopieren', en: 'Copy' });
    const button = keyedButton('btn', copy, `copy:${key}`, async () => {
      try {
        await tracker.copyToClipboard(value);
        button.textContent = t({ de: 'Kopiert', en: 'Copied' });
        setTimeout(() => {
          button.textContent = copy;
        }, COPIED_MS);
        this.frame.announce(tf(COPIED, caption));
      } catch {
        input.focus();
        this.frame.announce(t(NOT_COPIED));
      }
    });
    button.ariaLabel = tf(COPY, caption);
    return append(row, input, button);
  }
}

const ADDRESS = { de: 'Adresse von Novlet', en: 'Address of Novlet' };
const NO_PORT = {
  de: 'Novlet hat gerade keinen Port für den Kalender bekommen – den Grund zeigt „Daten“.',
  en: 'Novlet has no port for the calendar right now – “Data” shows why.',
};
const OFF = {
  de: 'Die Verbindung zum Kalender ist ausgeschaltet – Novlet hat gerade keine Adresse.',
  en: 'The connection to the calendar is switched off – Novlet has no address right now.',
};
/** The main process names a token so, in both languages. */
const UNLABELLED = {
  de: (date: string) => `leer: Kalender (${date})`,
  en: (date: string) => `empty: Kalender (${date})`,
};
const CREATED = {
  de: 'Token erstellt. Adresse und Token stehen unten zum Kopieren bereit.',
  en: 'Token created. Address and token are ready to copy below.',
};
const SHOWN_ONCE = {
  de: (origin: string, until: string) =>
    `Token für ${origin}. Es bleibt sichtbar, bis du es ausblendest – auch wenn du den Reiter wechselst, längstens bis ${until}. Danach hilft nur ein neues.`,
  en: (origin: string, until: string) =>
    `Token for ${origin}. It stays visible until you hide it – also when you switch tabs, until ${until} at the latest. After that, only a new one helps.`,
};
const COPY = {
  de: (caption: string) => `${caption} kopieren`,
  en: (caption: string) => `Copy ${caption.toLowerCase()}`,
};
const COPIED = { de: (caption: string) => `${caption} kopiert`, en: (caption: string) => `${caption} copied` };
const NOT_COPIED = {
  de: 'Kopieren hat nicht geklappt – das Feld ist markiert, Strg+C kopiert es.',
  en: 'Copying failed – the field is selected, Ctrl+C copies it.',
};
