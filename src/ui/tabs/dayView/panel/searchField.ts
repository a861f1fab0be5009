import { parseQuery } from '../../../../shared/day/panelSearch.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { keyed, keyedButton } from '../../../shared/focusKeys.js';
import { attachHint, hideTooltip } from '../../../shared/tooltip.js';
import { PANEL_SEARCH_DELAY_MS } from '../constants.js';

export interface SearchListener {
  /** The field asks for other terms than before. */
  termsChanged(terms: readonly string[]): void;
  draw(): void;
}

/** The search field. The same element stands in every panel, so that its text and its caret outlive each draw. */
export class SearchField {
  readonly element = el('div', 'draft-search');
  readonly #input = keyed(el('input', 'draft-search-input'), 'search');
  readonly #clear = keyedButton('draft-search-clear', '×', 'search-clear', () => {
    this.#empty();
    this.#input.focus();
  });
  #applied = '';
  #isComposing = false;
  #waiting: ReturnType<typeof setTimeout> | null = null;

  constructor(private readonly listener: SearchListener) {
    const input = this.#input;
    input.type = 'search';
    input.placeholder = t({ de: 'In Signaldetails suchen', en: 'Search signal details' });
    input.ariaLabel = t({ de: 'In den Signaldetails suchen', en: 'Search the signal details' });
    input.spellcheck = false;
    input.autocomplete = 'off';
    const hint = t({
      de: 'Zeigt in allen Abschnitten nur, was passt: Notizen, KI, Dateipfade, Fenstertitel, Anwendungen, Schlagwörter und WLANs. Strg+F springt hierher, Esc leert das Feld.',
      en: 'Shows only what matches in every section: notes, AI, file paths, window titles, applications, keywords and Wi-Fi networks. Ctrl+F jumps here, Esc clears the field.',
    });
    // It would lie over what was found.
    attachHint(input, () => (input.value === '' ? hint : ''));
    input.addEventListener('input', () => this.#typed());
    input.addEventListener('keydown', (event) => this.#pressKey(event));
    // A field that is taken out of the page may not hear of the end, but it gets the focus anew.
    for (const type of ['compositionstart', 'compositionend', 'focus']) {
      input.addEventListener(type, () => {
        this.#isComposing = type === 'compositionstart';
      });
    }

    this.#clear.hidden = true;
    this.#clear.ariaLabel = t({ de: 'Suche leeren', en: 'Clear the search' });
    attachHint(this.#clear, this.#clear.ariaLabel);
    append(this.element, input, this.#clear);
  }

  get isComposing(): boolean {
    return this.#isComposing && document.activeElement === this.#input;
  }

  /** False when the field is not on the page. */
  focus(): boolean {
    if (!this.#input.isConnected) return false;
    this.#input.focus();
    this.#input.select();
    return true;
  }

  /** Takes what still waits for the typing pause, without drawing. */
  settle(): void {
    if (this.#waiting !== null) this.#take();
  }

  #typed(): void {
    hideTooltip();
    this.#stopWaiting();
    this.#waiting = setTimeout(() => this.#apply(), PANEL_SEARCH_DELAY_MS);
  }

  #pressKey(event: KeyboardEvent): void {
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    // The day view's own Escape would take the selection away.
    event.stopPropagation();
    if (event.isComposing) return;
    event.preventDefault();
    if (event.key === 'Enter') this.#apply();
    else if (this.#input.value !== '') this.#empty();
    else this.#input.blur();
  }

  #empty(): void {
    this.#input.value = '';
    this.#apply();
  }

  #apply(): void {
    if (this.#take()) this.listener.draw();
  }

  /** Whether the terms changed. */
  #take(): boolean {
    this.#stopWaiting();
    const terms = parseQuery(this.#input.value);
    if (terms.join(' ') === this.#applied) return false;
    this.#applied = terms.join(' ');
    this.listener.termsChanged(terms);
    return true;
  }

  #stopWaiting(): void {
    if (this.#waiting !== null) clearTimeout(this.#waiting);
    this.#waiting = null;
    this.#clear.hidden = this.#input.value === '';
  }
}
