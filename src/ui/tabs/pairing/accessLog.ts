import type { UiAccess } from '../../../shared/bridge/pairing.js';
import { formatClockSeconds, formatCount } from '../../../shared/i18n/formatters.js';
import { t, tf } from '../../../shared/i18n/texts.js';
import { shortOrigin } from '../../pairing/questionCard.js';
import { append, el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import { attachHint } from '../../shared/tooltip.js';
import { outcomeText } from './outcomeTexts.js';

const SHOWN_ENTRIES = 200;

/** The right column of the area: the last requests to the API in words. */
export class AccessLog {
  readonly element = el('aside', 'pairing-log');
  readonly #feed = el('div', 'pairing-feed');
  readonly #all = this.#buildFilter('filter-all', false);
  readonly #rejected = this.#buildFilter('filter-rejected', true);
  #entries: readonly UiAccess[] = [];
  #onlyRejected = false;

  constructor() {
    this.element.ariaLabel = t({ de: 'Zugriffsprotokoll', en: 'Access log' });
    const filters = el('div', 'segs');
    filters.role = 'group';
    filters.ariaLabel = t({ de: 'Anfragen filtern', en: 'Filter requests' });
    append(
      this.element,
      append(
        el('div', 'pairing-log-head'),
        el('h2', '', t({ de: 'Zugriffsprotokoll', en: 'Access log' })),
        el('span', 'hint', t({ de: 'live · alle 5 s', en: 'live · every 5 s' })),
      ),
      append(filters, this.#all, this.#rejected),
      this.#feed,
    );
    this.#all.textContent = t({ de: 'Alle', en: 'All' });
    this.#draw();
  }

  /** How many requests are known. */
  get count(): number {
    return this.#entries.length;
  }

  /** Brings the list up to date; it stays where the user has scrolled to. */
  show(entries: readonly UiAccess[]): void {
    const latest = entries.slice(0, SHOWN_ENTRIES);
    // A tooltip that is being read would close with its line.
    if (JSON.stringify(latest) === JSON.stringify(this.#entries)) return;
    this.#entries = latest;
    this.#draw();
  }

  #draw(): void {
    const rejected = this.#entries.filter(({ status }) => status >= 400);
    const shown = this.#onlyRejected ? rejected : this.#entries;
    this.#rejected.textContent = tf(ONLY_REJECTED, formatCount(rejected.length));
    this.#all.ariaPressed = String(!this.#onlyRejected);
    this.#rejected.ariaPressed = String(this.#onlyRejected);
    this.#feed.replaceChildren(
      shown.length === 0
        ? el('p', 'hint', t(this.#onlyRejected ? NOTHING_REJECTED : NOTHING_YET))
        : append(el('ul'), ...shown.map(buildLine)),
    );
  }

  #buildFilter(key: string, onlyRejected: boolean): HTMLButtonElement {
    return keyedButton('seg', '', key, () => {
      this.#onlyRejected = onlyRejected;
      this.#draw();
    });
  }
}

function buildLine({ atMs, origin, path, status, outcome, detail }: UiAccess): HTMLElement {
  const sender = origin === null ? t({ de: 'ohne Absender', en: 'no sender' }) : shortOrigin(origin);
  const line = append(
    el('li', 'feed-item'),
    el('span', 'feed-time', formatClockSeconds(atMs)),
    el('span', `dot ${dotOf(status)}`),
    el('span', 'feed-what', outcomeText(outcome)),
    append(el('span', 'feed-who', `${sender} · `), el('span', 'feed-path', detail ?? path.replace(/^\/api\/v1/, ''))),
  );
  attachHint(line, `${status} ${outcome}`);
  return line;
}

function dotOf(status: number): string {
  if (status < 300) return 'is-recording';
  return status < 500 ? 'is-paused' : 'is-error';
}

const ONLY_REJECTED = {
  de: (count: string) => `Nur Abweisungen (${count})`,
  en: (count: string) => `Rejected only (${count})`,
};
const NOTHING_REJECTED = { de: 'Keine abgewiesene Anfrage.', en: 'No rejected request.' };
const NOTHING_YET = {
  de: 'Noch keine Anfrage. Sobald der Kalender liest, steht es hier.',
  en: 'No request yet. As soon as the calendar reads, it shows up here.',
};
