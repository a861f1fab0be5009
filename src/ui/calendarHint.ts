import { startOfLocalDay } from '../shared/attribution/localDays.js';
import type { UiPairing } from '../shared/bridge/pairing.js';
import type { UiTab } from '../shared/bridge/status.js';
import { WEBSITE_HOST } from '../shared/config/origins.js';
import { t } from '../shared/i18n/texts.js';
import { countTokens, externalLinkIcon, openOrvaneWebsite } from './shared/calendarPairing.js';
import { append, el, svgEl } from './shared/elements.js';
import { readStored, writeStored } from './shared/storage.js';
import { attachHint } from './shared/tooltip.js';

const DISMISSED_STORAGE_KEY = 'ov.calendarHint.dismissed.v1';

export interface CalendarHintState {
  /** Null until the pairing was read. */
  readonly tokenCount: number | null;
  readonly apiEnabled: boolean;
  /** Begin of the oldest recorded row. */
  readonly oldestMs: number | null;
  readonly isDismissed: boolean;
  readonly tab: UiTab | null;
  readonly nowMs: number;
}

/**
 * The first day belongs to the user's own data, a switched-off API is a decision against the calendar, and the pairing
 * area says all of it at length.
 */
export function calendarHintVisible(state: CalendarHintState): boolean {
  return (
    !state.isDismissed &&
    state.tab !== 'koppeln' &&
    state.apiEnabled &&
    state.tokenCount === 0 &&
    state.oldestMs !== null &&
    state.oldestMs < startOfLocalDay(state.nowMs)
  );
}

/** The card in the rail that offers the calendar for as long as none is paired. */
export class CalendarHint {
  readonly element = el('section', 'rail-hint');
  readonly #error = el('p', 'rail-hint-error');
  #tokenCount: number | null = null;
  #apiEnabled = false;
  #oldestMs: number | null = null;
  /** The day on which the age of the data was asked for. */
  #oldestReadOn: number | null = null;
  /** Counts what was heard of the pairing, so that a slow answer does not undo newer news. */
  #pairingVersion = 0;
  #isDismissed = readStored(DISMISSED_STORAGE_KEY) === '1';
  #tab: UiTab | null = null;

  constructor(private readonly actions: { pair(): void }) {
    this.#build();
    this.#update();
  }

  setTab(tab: UiTab): void {
    this.#tab = tab;
    this.#update();
  }

  /** Somebody read the pairing. */
  setPairing(pairing: Pick<UiPairing, 'origins' | 'apiEnabled'>): void {
    this.#pairingVersion += 1;
    this.#tokenCount = countTokens(pairing);
    this.#apiEnabled = pairing.apiEnabled;
    this.#update();
  }

  setApiEnabled(enabled: boolean): void {
    if (enabled === this.#apiEnabled) return;
    this.#pairingVersion += 1;
    this.#apiEnabled = enabled;
    this.#update();
  }

  async refresh(): Promise<void> {
    if (this.#isDismissed) return;
    try {
      await this.#read();
    } catch {
      // A missing answer changes nothing; the next change of area asks again.
    }
    this.#update();
  }

  async #read(): Promise<void> {
    const version = this.#pairingVersion;
    const pairing = await tracker.getPairing();
    if (version === this.#pairingVersion) this.setPairing(pairing);

    // Asking for the age of the data is expensive, and its answer only matters until it reaches back before today.
    const today = startOfLocalDay(Date.now());
    const isOldEnough = this.#oldestMs !== null && this.#oldestMs < today;
    if (this.#tokenCount !== 0 || isOldEnough || this.#oldestReadOn === today) return;
    this.#oldestMs = (await tracker.getDataInfo()).oldestMs;
    this.#oldestReadOn = today;
  }

  #update(): void {
    this.element.hidden = !calendarHintVisible({
      tokenCount: this.#tokenCount,
      apiEnabled: this.#apiEnabled,
      oldestMs: this.#oldestMs,
      isDismissed: this.#isDismissed,
      tab: this.#tab,
      nowMs: Date.now(),
    });
  }

  #dismiss(): void {
    this.#isDismissed = true;
    writeStored(DISMISSED_STORAGE_KEY, '1');
    this.#update();
    // The button that had the focus is gone.
    document.querySelector<HTMLElement>('.rail .tab.is-active')?.focus();
  }

  #build(): void {
    const close = el('button', 'rail-hint-close');
    close.type = 'button';
    close.ariaLabel = t({ de: 'Hinweis ausblenden', en: 'Hide this hint' });
    const cross = svgEl('svg', { viewBox: '0 0 24 24', 'aria-hidden': 'true', class: 'rail-hint-icon' });
    close.append(append(cross, svgEl('path', { d: 'M6 6l12 12M18 6L6 18' })));
    attachHint(
      close,
      t({
        de: 'Nicht mehr anzeigen – „Koppeln“ erklärt es weiterhin.',
        en: 'Do not show again – “Pairing” still explains it.',
      }),
    );
    close.addEventListener('click', () => this.#dismiss());

    const logo = el('img', 'rail-hint-logo');
    logo.src = 'logo.svg';
    logo.width = 104;
    logo.height = 17;
    logo.alt = 'Orvane';

    const title = el(
      'h2',
      'rail-hint-title',
      t({ de: 'Aus diesem Tag Zeiten buchen', en: 'Turn this day into timesheets' }),
    );
    title.id = 'rail-hint-title';
    this.element.setAttribute('aria-labelledby', title.id);

    const pair = el('button', 'btn is-wide', t({ de: 'Kalender koppeln', en: 'Pair a calendar' }));
    pair.type = 'button';
    pair.addEventListener('click', () => this.actions.pair());

    const website = el('button', 'btn-link rail-hint-link', t({ de: 'Orvane kennenlernen', en: 'Discover Orvane' }));
    website.type = 'button';
    website.append(externalLinkIcon('rail-hint-icon'));
    attachHint(
      website,
      t({
        de: `Öffnet ${WEBSITE_HOST} im Browser. Novlet schickt dabei keine deiner Daten mit.`,
        en: `Opens ${WEBSITE_HOST} in your browser. Novlet sends none of your data along.`,
      }),
    );
    website.addEventListener('click', async () => this.#showError(await openOrvaneWebsite()));

    this.#error.role = 'alert';
    this.#showError('');
    append(
      this.element,
      close,
      logo,
      title,
      el(
        'p',
        'rail-hint-text',
        t({
          de: 'Der Orvane Kalender zeigt deine Signale neben deinen Buchungen.',
          en: 'The Orvane calendar shows your signals next to your bookings.',
        }),
      ),
      pair,
      website,
      this.#error,
    );
  }

  #showError(message: string): void {
    this.#error.textContent = message;
    this.#error.hidden = message === '';
  }
}
