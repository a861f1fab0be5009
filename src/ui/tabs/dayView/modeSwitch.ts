import { t } from '../../../shared/i18n/texts.js';
import { append, el } from '../../shared/elements.js';
import type { DayMode } from './viewState.js';

const MODES: readonly (readonly [DayMode, string])[] = [
  ['simple', t({ de: 'Überblick', en: 'Overview' })],
  ['details', 'Details'],
];

/** The two places of the day view, under its button in the rail. */
export class ModeSwitch {
  readonly element = el('div', 'day-mode');
  readonly #buttons: readonly HTMLButtonElement[];

  constructor(choose: (mode: DayMode) => void) {
    this.element.role = 'group';
    this.element.ariaLabel = t({ de: 'Ansicht der Tagesansicht', en: 'View of the day' });
    this.#buttons = MODES.map(([mode, label]) => {
      const button = el('button', 'day-mode-button', label);
      button.type = 'button';
      button.dataset['mode'] = mode;
      button.addEventListener('click', () => choose(mode));
      return button;
    });
    append(this.element, ...this.#buttons);
  }

  show(mode: DayMode): void {
    for (const button of this.#buttons) button.ariaPressed = String(button.dataset['mode'] === mode);
  }
}
