import type { UiPairing } from '../../../shared/bridge/pairing.js';
import { t, tf } from '../../../shared/i18n/texts.js';
import { shortOrigin } from '../../pairing/questionCard.js';
import { append, el, select, textInput } from '../../shared/elements.js';
import { keyed, keyedButton } from '../../shared/focusKeys.js';
import type { PairingFrame } from './frame.js';

/** Stands in the list of addresses for one that is still to be added. */
const NEW_ORIGIN = '__new';

/** The addresses at which a calendar may run: one is chosen for a new token, others are added and forgotten. */
export class CalendarAddresses {
  #selected = '';
  #typed = '';
  /** The allowed addresses before one was added; the next state shows which. */
  #before: readonly string[] | null = null;
  /** An address whose last calendar was revoked here. */
  #unused: string | null = null;

  constructor(private readonly frame: PairingFrame) {}

  /** The allowed address that is chosen; null while a new one is being added. */
  get selected(): string | null {
    return this.#selected === NEW_ORIGIN || this.#selected === '' ? null : this.#selected;
  }

  get isAdding(): boolean {
    return this.#selected === NEW_ORIGIN;
  }

  /** Keeps the choice among what is allowed now. */
  settle({ origins }: UiPairing): void {
    const allowed = origins.map(({ origin }) => origin);
    const before = this.#before;
    this.#before = null;
    const added = before && allowed.find((origin) => !before.includes(origin));
    if (added) this.#selected = added;
    else if (!this.isAdding && !allowed.includes(this.#selected)) this.#selected = allowed[0] ?? NEW_ORIGIN;
  }

  /** Offers to forget the address, if that can be done. Answers whether it is offered. */
  offerToForget(origin: string): boolean {
    this.#unused = origin;
    return this.#offered() !== null;
  }

  /** Answers whether there was an offer. */
  dropOffer(): boolean {
    const wasOffered = this.#offered() !== null;
    this.#unused = null;
    return wasOffered;
  }

  buildOffer(): HTMLElement | null {
    const origin = this.#offered();
    if (origin === null) return null;
    return append(
      el('div', 'forget-offer'),
      el('p', '', tf(WITHOUT_CALENDAR, shortOrigin(origin))),
      keyedButton('btn', t({ de: 'Adresse vergessen', en: 'Forget the address' }), 'forget-origin', () =>
        this.#forget(origin),
      ),
    );
  }

  /** The choice for a new token. */
  build({ origins }: UiPairing): HTMLElement {
    const options = origins.map(({ origin }) => ({ value: origin, label: origin }));
    const another = { value: NEW_ORIGIN, label: t({ de: 'Andere Adresse hinzufügen…', en: 'Add another address…' }) };
    const list = keyed(select([...options, another], this.#selected), 'origin');
    list.id = 'pair-origin';
    list.className = 'origin-select';
    if (options.length > 0) {
      const line = el('option', '', '─'.repeat(10));
      line.disabled = true;
      list.lastElementChild?.before(line);
    }
    list.addEventListener('change', () => {
      this.#selected = list.value;
      this.#redraw(this.isAdding ? 'new-origin' : 'origin');
    });

    const chosen = origins.find(({ origin }) => origin === this.#selected);
    const canRemove = chosen?.removable === true && chosen.tokens.length === 0;
    return append(
      el('div', 'pair-origin'),
      append(
        el('div', 'pair-origin-row'),
        list,
        canRemove &&
          keyedButton('btn btn-link', t({ de: 'Adresse entfernen', en: 'Remove address' }), 'remove-origin', () =>
            this.#forget(chosen.origin),
          ),
      ),
      this.isAdding && this.#buildNewAddress(),
    );
  }

  #buildNewAddress(): HTMLElement {
    const placeholder = { de: 'https://… oder http://localhost:Port', en: 'https://… or http://localhost:port' };
    const input = keyed(textInput(this.#typed, t(placeholder)), 'new-origin');
    input.ariaLabel = t({ de: 'Neue Adresse von Orvane', en: 'New address of Orvane' });
    input.addEventListener('input', () => {
      this.#typed = input.value;
    });
    input.addEventListener('keydown', (event) => {
      if (event.key === 'Enter') void this.#add(input.value);
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      this.#selected = this.frame.pairing?.origins[0]?.origin ?? NEW_ORIGIN;
      this.#redraw('origin');
    });
    return append(
      el('div', 'new-origin'),
      append(
        el('div', 'new-origin-row'),
        input,
        keyedButton('btn', t({ de: 'Hinzufügen', en: 'Add' }), 'add-origin', () => this.#add(input.value)),
      ),
      el(
        'p',
        'hint',
        t({
          de: 'Die Adresse, unter der du Orvane im Browser öffnest – einfach aus der Adressleiste einfügen, der Pfad fällt weg. Erlaubt sind https://… sowie http://localhost:Port und http://127.0.0.1:Port.',
          en: 'The address you open Orvane at in the browser – paste it from the address bar, the path is dropped. Allowed are https://… as well as http://localhost:port and http://127.0.0.1:port.',
        }),
      ),
    );
  }

  async #add(typed: string): Promise<void> {
    const { frame } = this;
    frame.message = null;
    const before = frame.pairing?.origins.map(({ origin }) => origin) ?? [];
    try {
      const answer = await tracker.addOrigin(typed);
      if (answer.ok) {
        const added = answer.value.origins.find(({ origin }) => !before.includes(origin));
        this.#typed = '';
        this.#before = before;
        frame.message = { kind: 'ok', text: tf(ADDED, added?.origin ?? typed.trim()) };
        frame.focusNext = 'token-label';
      } else {
        frame.message = { kind: 'error', text: answer.message };
      }
    } catch (error) {
      frame.refused(error);
    }
    await frame.load();
  }

  async #forget(origin: string): Promise<void> {
    const { frame } = this;
    frame.message = null;
    this.#unused = null;
    try {
      const answer = await tracker.removeOrigin(origin);
      if (answer.ok) {
        const { warning } = answer.value;
        const text = tf(FORGOTTEN, shortOrigin(origin));
        frame.message = warning ? { kind: 'warn', text: `${text} ${warning}` } : { kind: 'ok', text };
      } else {
        frame.message = { kind: 'error', text: answer.message };
      }
    } catch (error) {
      frame.refused(error);
    }
    frame.focusNext = 'manual-pairing';
    await frame.load();
  }

  /** The offer holds only while the address is allowed, may go and has no calendar. */
  #offered(): string | null {
    const entry = this.frame.pairing?.origins.find(({ origin }) => origin === this.#unused);
    return entry?.removable && entry.tokens.length === 0 ? entry.origin : null;
  }

  #redraw(focusKey: string): void {
    this.frame.focusNext = focusKey;
    this.frame.render();
  }
}

const WITHOUT_CALENDAR = {
  de: (address: string) => `${address} hat jetzt keinen Kalender mehr.`,
  en: (address: string) => `${address} has no calendar any more.`,
};
const ADDED = {
  de: (origin: string) => `${origin} ist jetzt erlaubt. Erstelle dafür ein Token.`,
  en: (origin: string) => `${origin} is now allowed. Create a token for it.`,
};
const FORGOTTEN = {
  de: (address: string) => `${address} vergessen.`,
  en: (address: string) => `${address} forgotten.`,
};
