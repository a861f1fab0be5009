import { closestConflict } from '../../../../shared/colours/contextColours.js';
import { choiceHex, colourToken, fullHex, PALETTE_NAMES, slotOf } from '../../../../shared/colours/palette.js';
import { t, tf } from '../../../../shared/i18n/texts.js';
import { append, el, textInput } from '../../../shared/elements.js';
import { keyed, keyedButton } from '../../../shared/focusKeys.js';
import { attachHint } from '../../../shared/tooltip.js';
import type { ColourInUse } from './coloursInUse.js';
import { popoverDialog } from './popover.js';

const EXAMPLE_COLOUR = '#c8102e';

export interface ColourQuestion {
  /** Of the context, as it is shown. */
  readonly name: string;
  /** A slot of the palette or `#rrggbb`; null without a pin. */
  readonly pinned: string | null;
  readonly inUse: readonly ColourInUse[];
  /** Null removes the pin. */
  choose(choice: string | null): void;
}

/** Asks for the colour of a context. It warns of a colour in use and never refuses one. */
export class ColourPopover {
  readonly element: HTMLElement;
  readonly #hint = el('p', 'colour-hint');
  readonly #choices: readonly HTMLButtonElement[];

  constructor(private readonly question: ColourQuestion) {
    const title = tf({ de: (name) => `Farbe für ${name}`, en: (name) => `Colour for ${name}` }, question.name);
    this.#choices = PALETTE_NAMES.map((name, slot) => this.#buildChoice(name, slot));
    const palette = append(el('div', 'colour-choices'), ...this.#choices);
    palette.role = 'group';
    palette.ariaLabel = t({ de: 'Palettenfarben', en: 'Palette colours' });
    this.#hint.ariaLive = 'polite';
    this.element = append(
      popoverDialog('colour-popover', title),
      el('div', 'colour-popover-title', title),
      palette,
      this.#buildOwnColour(),
      this.#hint,
      this.#buildActions(),
    );
    this.#warnOf(fullHex(question.pinned));
  }

  focus(): void {
    this.#choices[slotOf(this.question.pinned) ?? 0]?.focus();
  }

  say(text: string): void {
    if (this.#hint.textContent !== text) this.#hint.textContent = text;
    this.#hint.classList.toggle('is-shown', text !== '');
  }

  #buildChoice(name: string, slot: number): HTMLButtonElement {
    const choice = `w${slot}`;
    const button = keyedButton('colour-choice', '', `colour-${choice}`, () => this.question.choose(choice));
    button.dataset['choice'] = choice;
    button.style.setProperty('--c', colourToken(slot));
    button.ariaLabel = name;
    button.ariaPressed = String(slotOf(this.question.pinned) === slot);
    for (const type of ['mouseenter', 'focus']) button.addEventListener(type, () => this.#warnOf(choiceHex(choice)));
    return button;
  }

  #buildOwnColour(): HTMLElement {
    const pinned = fullHex(this.question.pinned);
    const picker = keyed(el('input', 'colour-picker'), 'colour-picker');
    picker.type = 'color';
    picker.value = pinned ?? EXAMPLE_COLOUR;
    picker.ariaLabel = t({ de: 'Eigene Farbe wählen', en: 'Choose your own colour' });
    const field = keyed(textInput(pinned ?? '', '#rrggbb'), 'colour-hex');
    field.classList.add('colour-hex');
    field.maxLength = EXAMPLE_COLOUR.length;
    field.spellcheck = false;
    field.ariaLabel = t({ de: 'Eigene Farbe als #rrggbb', en: 'Your own colour as #rrggbb' });

    picker.addEventListener('input', () => {
      field.value = picker.value.toLowerCase();
      this.#warnOf(field.value);
    });
    field.addEventListener('input', () => {
      const hex = choiceHex(field.value);
      if (hex !== null) picker.value = hex;
      this.#warnOf(hex);
    });
    field.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      this.#apply(field);
    });
    return append(
      el('div', 'colour-free'),
      el('span', 'colour-free-label', t({ de: 'Eigene Farbe', en: 'Your own colour' })),
      picker,
      field,
      keyedButton('btn colour-apply', t({ de: 'Übernehmen', en: 'Apply' }), 'colour-apply', () => this.#apply(field)),
    );
  }

  #buildActions(): HTMLElement {
    const { pinned, choose } = this.question;
    const text = t({ de: 'Automatisch', en: 'Automatic' });
    const automatic = keyedButton('btn colour-auto', text, 'colour-auto', () => choose(null));
    automatic.disabled = pinned === null;
    attachHint(
      automatic,
      t({
        de: 'Die Festlegung entfernen: die Farbe kommt wieder aus der Verteilung des Tages.',
        en: 'Remove the pin: the colour comes from the distribution of the day again.',
      }),
    );
    const note = t({
      de: 'Gilt für Kontext, Claude, Codex, Git und Dateien.',
      en: 'Applies to the context, Claude, Codex, Git and files.',
    });
    return append(el('div', 'colour-actions'), automatic, el('span', 'colour-note', note));
  }

  #apply(field: HTMLInputElement): void {
    const hex = fullHex(field.value);
    if (hex !== null) {
      this.question.choose(hex);
      return;
    }
    this.say(
      t({
        de: `Bitte eine Farbe als #rrggbb angeben, zum Beispiel ${EXAMPLE_COLOUR}.`,
        en: `Please enter a colour as #rrggbb, for example ${EXAMPLE_COLOUR}.`,
      }),
    );
    field.focus();
  }

  #warnOf(hex: string | null): void {
    const conflict = hex === null ? null : closestConflict(hex, this.question.inUse);
    const similar = {
      de: (name: string) => `Sehr ähnlich wie ${name}`,
      en: (name: string) => `Very similar to ${name}`,
    };
    this.say(conflict ? tf(similar, conflict.name) : '');
  }
}
