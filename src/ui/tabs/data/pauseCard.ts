import type { UiStatus } from '../../../shared/bridge/status.js';
import { formatDateTime } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import { append, el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import { setText } from '../../shared/update.js';

const WHAT_GOES_ON = {
  de: '„Rechner an“ und „Gesperrt“ laufen auch während einer Pause weiter: dass der Rechner lief, ist nicht privat, und nur so wird die Pause als Loch in der Aktivität sichtbar statt als Loch im Tag.',
  en: '“Computer on” and “Locked” keep running during a pause: that the computer was on is not private, and only this way the pause shows as a gap in the activity instead of a gap in the day.',
};

/** Tells whether the tracker records, and pauses it. */
export class PauseCard {
  readonly element = el('section', 'card');
  readonly #state = el('span', 'recording-state state-muted', '–');
  readonly #resume: HTMLButtonElement;

  constructor(answered: (status: UiStatus) => void) {
    const button = (className: string, text: string, key: string, ask: () => Promise<UiStatus>) =>
      keyedButton(className, text, key, () =>
        ask().then(answered, () => {
          // The state beside the title goes on saying what holds.
        }),
      );
    const untilResumed = t({ de: 'bis Fortsetzen', en: 'until resumed' });
    this.#resume = button('btn btn-primary', t({ de: 'Fortsetzen', en: 'Resume' }), 'resume', () => tracker.resume());
    this.#resume.disabled = true;
    append(
      this.element,
      append(el('div', 'card-head'), el('h2', '', t({ de: 'Aufzeichnung', en: 'Recording' })), this.#state),
      el('p', 'hint', t(WHAT_GOES_ON)),
      append(
        el('div', 'actions'),
        el('span', 'hint', t({ de: 'Pausieren', en: 'Pause' })),
        button('btn', '15 min', 'pause-15', () => tracker.pause(15)),
        button('btn', '1 h', 'pause-60', () => tracker.pause(60)),
        button('btn', untilResumed, 'pause-open', () => tracker.pause(null)),
        this.#resume,
      ),
    );
  }

  show(status: UiStatus): void {
    const [tone, text] = describe(status);
    this.#state.className = `recording-state state-${tone}`;
    setText(this.#state, text);
    this.#resume.disabled = !status.paused;
  }
}

function describe({ paused, pausedUntilMs, recording }: UiStatus): readonly [tone: string, text: string] {
  if (paused) {
    const end = pausedUntilMs === null ? t({ de: 'Fortsetzen', en: 'resumed' }) : formatDateTime(pausedUntilMs);
    return ['warn', t({ de: `pausiert bis ${end}`, en: `paused until ${end}` })];
  }
  return recording
    ? ['ok', t({ de: 'zeichnet auf', en: 'recording' })]
    : ['muted', t({ de: 'gestoppt', en: 'stopped' })];
}
