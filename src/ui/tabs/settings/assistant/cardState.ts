import { createSerialQueue } from '../../../../shared/base/serialQueue.js';
import type { BrainSettingsChange, BrainSettingsView } from '../../../../shared/bridge/assistant.js';
import { setBrainBusy } from '../../../shared/brain/requestPieces.js';
import { el } from '../../../shared/elements.js';
import { keyedButton } from '../../../shared/focusKeys.js';
import { failureMessage, type Message } from '../../../shared/message.js';

export type CardRequest = 'connect' | 'ask' | 'propose';

interface CardListeners {
  draw(): void;
  saved(): void;
}

/** What the setup and the test bench share: the stored settings, the one request that is out, and the saves. */
export class CardState {
  readonly live = el('p', 'sr-only');
  #request: CardRequest | null = null;
  #savesOut = 0;
  readonly #inTurn = createSerialQueue();

  constructor(
    public settings: BrainSettingsView,
    private readonly listeners: CardListeners,
  ) {
    this.live.role = 'status';
  }

  get request(): CardRequest | null {
    return this.#request;
  }

  get isSaving(): boolean {
    return this.#savesOut > 0;
  }

  get isBusy(): boolean {
    return this.#request !== null || this.isSaving;
  }

  announce(text: string): void {
    this.live.textContent = text;
  }

  draw(): void {
    this.listeners.draw();
  }

  /** A button that acts only while it is not marked as busy. */
  button(className: string, text: string, focusKey: string, press: () => void): HTMLButtonElement {
    const button = keyedButton(className, text, focusKey, () => {
      if (button.ariaDisabled !== 'true') press();
    });
    setBrainBusy(button, this.isBusy);
    return button;
  }

  /** Holds the busy slot meanwhile. Answers what the work had to say, or its failure; the caller draws. */
  async run(request: CardRequest, announcement: string, work: () => Promise<Message | null>): Promise<Message | null> {
    this.#request = request;
    this.announce(announcement);
    this.draw();
    const message = await work().catch(failureMessage);
    this.#request = null;
    if (this.settings.vaultLocked) void this.#readAgain();
    return message;
  }

  /**
   * Lays a change over the settings that are stored when its turn comes. A field may save while a request is out.
   * Answers why it failed; the caller draws.
   */
  async save(change: (stored: BrainSettingsView) => Partial<BrainSettingsChange>, done = ''): Promise<Message | null> {
    this.#savesOut += 1;
    this.draw();
    const message = await this.#inTurn(async (): Promise<Message | null> => {
      const { provider, baseUrl, model, jsonMode, exportFile } = this.settings;
      const stored = { provider, baseUrl, model, jsonMode, exportFile };
      const answer = await tracker.saveBrainSettings({ ...stored, ...change(this.settings) });
      if (!answer.ok) return { kind: 'error', text: answer.message };
      this.settings = answer.value;
      if (done !== '') this.announce(done);
      this.listeners.saved();
      return null;
    }).catch(failureMessage);
    this.#savesOut -= 1;
    return message;
  }

  /** For the key that it needed, the request may have had the vault opened. */
  async #readAgain(): Promise<void> {
    await this.#inTurn(async () => {
      this.settings = await tracker.getBrainSettings();
    }).catch(() => {});
    this.draw();
  }
}

/** The place of a message. An error interrupts a screen reader, a warning waits its turn. */
export class MessageSlot {
  readonly element = el('div', 'brain-message');

  show(message: Message | null): void {
    this.element.replaceChildren(...(message ? [messageBanner(message)] : []));
  }
}

export function messageBanner({ kind, text }: Message): HTMLElement {
  const banner = el('p', `banner is-${kind} is-selectable`, text);
  banner.role = kind === 'error' ? 'alert' : 'status';
  return banner;
}

/** Moves the focus when a request ends, but not out of a field that is being typed in, nor out of another place. */
export function handFocusTo(control: HTMLElement): void {
  const focused = document.activeElement;
  const isLost = focused === null || focused === document.body || focused.closest('[hidden]') !== null;
  if (isLost || focused.matches('.brain-card button')) control.focus({ preventScroll: true });
}

/** Changes the hint of a form row. */
export function setHint(row: HTMLElement, hint: string): void {
  row.querySelector(':scope > .hint')?.replaceChildren(hint);
}
