import type { UiStatus } from '../shared/bridge/status.js';
import { collectorLabel, formatDateTime } from '../shared/i18n/formatters.js';
import { t } from '../shared/i18n/texts.js';
import { isFailure } from '../shared/model/trackerErrors.js';
import { byId } from './shared/byId.js';
import { attachHint } from './shared/tooltip.js';
import { setHidden, setText } from './shared/update.js';

interface Line {
  readonly dot: 'is-error' | 'is-paused' | 'is-recording' | null;
  readonly text: string;
  readonly detail: string;
  /** Says more about the detail. */
  readonly hint: string;
}

const DOTS = ['is-error', 'is-paused', 'is-recording'] as const;

/** The card in the rail that tells whether the tracker records, and pauses it. */
export class RecordingCard {
  readonly #dot = byId('status-dot');
  readonly #text = byId('status-text');
  readonly #detail = byId('status-detail');
  readonly #pauseBar = byId('pausebar');
  readonly #resume = byId('pause-resume');
  #hint = '';

  /** `onStatus` hears the state that a pressed button led to. */
  constructor(private readonly onStatus: (status: UiStatus) => void) {
    attachHint(this.#detail, () => this.#hint);
    this.#wire(byId('pause-15'), () => tracker.pause(15));
    this.#wire(byId('pause-60'), () => tracker.pause(60));
    this.#wire(byId('pause-open'), () => tracker.pause(null));
    this.#wire(this.#resume, () => tracker.resume());
  }

  /** The demo looks like a recording tracker, although it records nothing. */
  draw(status: UiStatus, isDemo: boolean): void {
    const { dot, text, detail, hint } = describe(status, isDemo);
    for (const name of DOTS) this.#dot.classList.toggle(name, name === dot);
    document.body.classList.toggle('is-recording', dot === 'is-recording');
    setText(this.#text, text);
    setText(this.#detail, detail);
    this.#hint = hint;
    setHidden(this.#detail, detail === '');
    setHidden(this.#pauseBar, status.paused);
    setHidden(this.#resume, !status.paused);
  }

  #wire(button: HTMLElement, act: () => Promise<UiStatus>): void {
    button.addEventListener('click', async () => {
      try {
        this.onStatus(await act());
      } catch {
        // The card shows what is: the next pushed status draws it.
      }
    });
  }
}

function describe(status: UiStatus, isDemo: boolean): Line {
  const [error, ...others] = status.errors.filter(isFailure);
  if (error) {
    const more = others.length;
    return {
      dot: 'is-error',
      text: t({ de: 'Fehler', en: 'Error' }),
      detail: collectorLabel(error.collector) + (more > 0 ? ` (+${more})` : ''),
      hint: `${error.collector} (${error.code})`,
    };
  }
  if (status.paused) {
    const until = status.pausedUntilMs;
    return {
      dot: 'is-paused',
      text: t({ de: 'Pausiert', en: 'Paused' }),
      detail:
        until === null
          ? t({ de: 'bis Fortsetzen', en: 'until resumed' })
          : t({ de: 'bis ', en: 'until ' }) + formatDateTime(until),
      hint: '',
    };
  }
  if (status.recording || isDemo) {
    return { dot: 'is-recording', text: t({ de: 'Zeichnet auf', en: 'Recording' }), detail: '', hint: '' };
  }
  return { dot: null, text: t({ de: 'Gestoppt', en: 'Stopped' }), detail: '', hint: '' };
}
