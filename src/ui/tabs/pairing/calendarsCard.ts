import type { UiPairing } from '../../../shared/bridge/pairing.js';
import { formatDateTime } from '../../../shared/i18n/formatters.js';
import { t, tf } from '../../../shared/i18n/texts.js';
import { environmentChip, pairButtonName, quoted, shortOrigin } from '../../pairing/questionCard.js';
import { askToConfirm } from '../../shared/confirmDialog.js';
import { dottedLine } from '../../shared/dottedLine.js';
import { append, el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import { ago } from './ago.js';
import { CalendarAddresses } from './calendarAddresses.js';
import type { Connection } from './connection.js';
import type { PairingFrame } from './frame.js';
import { ManualPairing } from './manualPairing.js';
import { calendarsByUse, isReading, type PairedCalendar } from './pairedCalendars.js';
import { LAST_READ } from './statusLine.js';

/** The paired calendars, whether they may read, and the way to pair another one by hand. */
export class CalendarsCard {
  readonly #addresses: CalendarAddresses;
  readonly #manual: ManualPairing;
  /** What tells of the last reading, by token. */
  readonly #uses = new Map<string, { readonly dot: HTMLElement; readonly text: HTMLElement }>();

  constructor(
    private readonly frame: PairingFrame,
    private readonly connection: Connection,
  ) {
    this.#addresses = new CalendarAddresses(frame);
    this.#manual = new ManualPairing(frame, this.#addresses);
  }

  /** Takes a state that was read. */
  settle(pairing: UiPairing): void {
    this.#addresses.settle(pairing);
  }

  /** The user went elsewhere. */
  leave(): void {
    this.#addresses.dropOffer();
  }

  build(pairing: UiPairing): HTMLElement {
    const title = el('h2', '', t({ de: 'Gekoppelte Kalender', en: 'Paired calendars' }));
    title.id = 'pairing-calendars-title';
    const card = el('section', 'card calendars');
    card.setAttribute('aria-labelledby', title.id);
    const calendars = calendarsByUse(pairing);
    this.#uses.clear();
    const rows = calendars.map((calendar) => this.#buildRow(calendar));
    this.drawUse(pairing);
    return append(
      card,
      title,
      this.connection.buildSwitch(pairing),
      calendars.length === 0
        ? el('p', 'empty', t({ de: 'Noch kein Kalender gekoppelt.', en: 'No calendar paired yet.' }))
        : append(el('ul', 'calendar-list'), ...rows),
      this.#addresses.buildOffer(),
      calendars.length > 0 && buildMore(),
      this.#manual.build(pairing),
      this.connection.buildDetails(pairing),
    );
  }

  /** Tells when each calendar read last: that grows old while nothing else changes. */
  drawUse({ origins }: UiPairing): void {
    const nowMs = Date.now();
    for (const token of origins.flatMap(({ tokens }) => tokens)) {
      const use = this.#uses.get(token.id);
      if (!use) continue;
      const { lastUsedMs } = token;
      use.dot.className = isReading(token, nowMs) ? 'dot is-recording' : lastUsedMs === null ? 'dot is-paused' : 'dot';
      use.text.textContent = lastUsedMs === null ? t(NEVER_READ) : tf(LAST_READ, ago(lastUsedMs, nowMs));
    }
  }

  #buildRow({ token, origin: { origin, environment, testEnvironment } }: PairedCalendar): HTMLElement {
    const address = shortOrigin(origin);
    const { id, label, createdAtMs } = token;
    const use = { dot: el('span'), text: el('span') };
    this.#uses.set(id, use);
    const revoke = keyedButton('btn', t({ de: 'Widerrufen', en: 'Revoke' }), `revoke:${id}`, () =>
      this.#revoke(id, origin),
    );
    revoke.ariaLabel = tf(REVOKE, `${label || 'Orvane'} (${address})`);
    return append(
      el('li', 'calendar-row'),
      use.dot,
      append(
        el('div', 'calendar-main'),
        append(
          el('div', 'calendar-name'),
          el('b', '', 'Orvane'),
          environment !== null && environmentChip(environment, testEnvironment),
          el('span', 'origin-chip', address),
        ),
        append(dottedLine(el('p', 'hint'), label || address, tf(PAIRED, formatDateTime(createdAtMs)), ''), use.text),
      ),
      revoke,
    );
  }

  async #revoke(id: string, origin: string): Promise<void> {
    const { frame } = this;
    const question = t({
      de: 'Token widerrufen? Der gekoppelte Kalender kann danach nichts mehr lesen.',
      en: 'Revoke the token? The paired calendar can no longer read anything afterwards.',
    });
    if (!(await askToConfirm(question, t({ de: 'Widerrufen', en: 'Revoke' })))) return;
    frame.message = null;
    let isRevoked = false;
    try {
      const answer = await tracker.revokeToken(id);
      isRevoked = answer.ok;
      if (!answer.ok) frame.message = { kind: 'error', text: answer.message };
    } catch (error) {
      frame.refused(error);
    }
    await frame.load();
    if (!isRevoked || !this.#addresses.offerToForget(origin)) return;
    frame.focusNext = 'forget-origin';
    frame.render();
  }
}

function buildMore(): HTMLElement {
  return append(
    el('p', 'pairing-more'),
    t({
      de: 'Weiteren Browser koppeln: dort im Kalender unter Einstellungen auf ',
      en: 'Pair another browser: in its calendar, under Settings, click ',
    }),
    quoted(pairButtonName()),
    t({ de: ' klicken.', en: '.' }),
  );
}

const NEVER_READ = {
  de: 'noch nie gelesen – im Kalender eingetragen?',
  en: 'never read – entered in the calendar?',
};
const REVOKE = { de: (name: string) => `${name} widerrufen`, en: (name: string) => `Revoke ${name}` };
const PAIRED = { de: (created: string) => `gekoppelt ${created}`, en: (created: string) => `paired ${created}` };
