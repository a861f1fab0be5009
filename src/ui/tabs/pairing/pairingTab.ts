import type { UiPairing } from '../../../shared/bridge/pairing.js';
import { isShuttingDownError } from '../../../shared/model/shuttingDown.js';
import type { PairingArea } from '../../areaContract.js';
import { countTokens } from '../../shared/calendarPairing.js';
import { append, clear, el } from '../../shared/elements.js';
import { errorText } from '../../shared/errorText.js';
import { focusByKey, focusedKey } from '../../shared/focusKeys.js';
import { buildLoadFailure, buildLoading, type Message } from '../../shared/message.js';
import { AccessLog } from './accessLog.js';
import { CalendarsCard } from './calendarsCard.js';
import { Connection } from './connection.js';
import type { PairingFrame } from './frame.js';
import { LogWidth } from './logWidth.js';
import { QuestionCards } from './questionCards.js';
import { buildStatus, describeStatus, type StatusLine } from './statusLine.js';
import { buildWays } from './ways.js';

const REFRESH_MS = 5000;
/** A screen reader notices a text that comes after an empty moment, also when it is the same as before. */
const ANNOUNCE_DELAY_MS = 50;

/**
 * The area in which calendars are paired. Most of it is built anew as a whole; what changes by itself is brought up to
 * date alone, so that nobody loses the text they are typing.
 */
export class PairingTab implements PairingArea, PairingFrame {
  onRendered: PairingArea['onRendered'] = null;
  onPairing: PairingArea['onPairing'] = null;
  pairing: UiPairing | null = null;
  message: Message | null = null;
  focusNext: string | null = null;
  readonly #live = el('div', 'sr-only');
  readonly #questions = new QuestionCards(this);
  readonly #log = new AccessLog();
  readonly #logWidth = new LogWidth();
  readonly #connection = new Connection(this);
  readonly #calendars = new CalendarsCard(this, this.#connection);
  readonly #status = el('div');
  /** What the status says, but for its time. */
  #statusNews = '';
  #announced: Message | null = null;
  #timer: ReturnType<typeof setInterval> | undefined;
  #isSelected = false;
  #isWindowHidden = false;

  constructor(private readonly panel: HTMLElement) {
    this.#live.ariaLive = 'polite';
    panel.after(this.#live);
    tracker.onPairingRequests((requests) => {
      this.#questions.takeNews(requests);
      // An answer may have paired a calendar, which the rest of the window shows as well.
      void (this.#isSelected ? this.load() : this.#tellOthers());
    });
  }

  async activate(): Promise<void> {
    this.#isSelected = true;
    this.#followVisibility();
    if (!this.panel.hasChildNodes()) this.panel.append(buildLoading());
    await this.load();
  }

  deactivate(): void {
    this.#isSelected = false;
    this.#followVisibility();
    this.#connection.leave();
    this.#calendars.leave();
  }

  setWindowHidden(hidden: boolean): void {
    if (hidden === this.#isWindowHidden) return;
    this.#isWindowHidden = hidden;
    this.#followVisibility();
    if (!hidden && this.#isSelected) void this.#refresh();
  }

  async load(): Promise<void> {
    try {
      const pairing = await tracker.getPairing();
      this.pairing = pairing;
      this.#questions.take(pairing.requests);
      this.#calendars.settle(pairing);
    } catch (error) {
      this.refused(error);
    }
    this.render();
  }

  refused(error: unknown, sentence = (reason: string) => reason): void {
    if (isShuttingDownError(error)) {
      clearInterval(this.#timer);
      this.message = { kind: 'warn', text: errorText(error) };
    } else {
      this.message = { kind: 'error', text: sentence(errorText(error)) };
    }
  }

  render(): void {
    const { panel, pairing } = this;
    const isTokenNew = this.focusNext === 'value:token';
    const focusKey = this.#questions.followFocus(this.focusNext ?? focusedKey(panel));
    this.focusNext = null;
    const scrollTop = panel.querySelector('.pairing-main')?.scrollTop ?? 0;
    clear(panel);
    if (pairing === null) {
      panel.append(this.#buildFailure() ?? buildLoading());
      focusByKey(panel, focusKey);
      this.onRendered?.({ counts: {}, problems: [] });
      return;
    }
    this.onPairing?.(pairing);

    const main = this.#buildMain(pairing);
    this.#log.show(pairing.accessLog);
    const layout = el('div', 'pairing-layout');
    append(layout, main, this.#logWidth.buildSplitter(layout), this.#log.element);
    panel.append(layout);
    this.#logWidth.applyTo(layout);
    main.scrollTop = scrollTop;
    if (isTokenNew) main.querySelector('.paste-values.is-fresh')?.scrollIntoView({ block: 'nearest' });
    focusByKey(panel, focusKey);
    if (this.message !== null && this.message !== this.#announced) this.announce(this.message.text);
    this.#announced = this.message;
    this.onRendered?.({ counts: this.#count(pairing), problems: [] });
  }

  announce(text: string): void {
    this.#live.textContent = '';
    setTimeout(() => {
      this.#live.textContent = text;
    }, ANNOUNCE_DELAY_MS);
  }

  #followVisibility(): void {
    const isSeen = this.#isSelected && !this.#isWindowHidden;
    this.#questions.setSeen(isSeen);
    clearInterval(this.#timer);
    if (isSeen) this.#timer = setInterval(() => this.#refresh(), REFRESH_MS);
  }

  async #tellOthers(): Promise<void> {
    try {
      this.onPairing?.(await tracker.getPairing());
    } catch {
      // They ask for themselves when they are shown again.
    }
  }

  async #refresh(): Promise<void> {
    if (this.pairing === null) return;
    let pairing: UiPairing;
    try {
      pairing = await tracker.getPairing();
    } catch (error) {
      // Whatever else went wrong, the next look is a moment away.
      if (!isShuttingDownError(error)) return;
      this.refused(error);
      this.render();
      return;
    }
    this.pairing = pairing;
    this.onPairing?.(pairing);
    this.#log.show(pairing.accessLog);
    this.#calendars.drawUse(pairing);
    const formerNews = this.#statusNews;
    const { title } = this.#drawStatus(pairing);
    if (this.#statusNews !== formerNews) this.announce(title);
  }

  #buildMain(pairing: UiPairing): HTMLElement {
    const { message } = this;
    this.#drawStatus(pairing);
    return append(
      el('div', 'pairing-main'),
      ...this.#questions.build(),
      message && el('p', `banner is-${message.kind}`, message.text),
      !pairing.apiEnabled && this.#connection.buildWarning(),
      this.#status,
      this.#showsWays(pairing) && buildWays(this),
      this.#calendars.build(pairing),
    );
  }

  #drawStatus(pairing: UiPairing): StatusLine {
    const status = describeStatus(pairing, this.#questions.count > 0, Date.now());
    this.#status.replaceChildren(buildStatus(status));
    this.#statusNews = status.timeless ?? status.title;
    return status;
  }

  /** A waiting question is the next step already. */
  #showsWays(pairing: UiPairing): boolean {
    return pairing.apiEnabled && countTokens(pairing) === 0 && this.#questions.count === 0;
  }

  #count(pairing: UiPairing): Record<string, number> {
    return {
      requests: this.#questions.count,
      ...(this.#showsWays(pairing) && { ways: 1 }),
      origins: pairing.origins.length,
      tokens: countTokens(pairing),
      log: this.#log.count,
    };
  }

  #buildFailure(): HTMLElement | null {
    const { message } = this;
    if (message === null || message.kind === 'ok') return null;
    return buildLoadFailure(message, () => {
      this.message = null;
      this.focusNext = 'origin';
      void this.load();
    });
  }
}
