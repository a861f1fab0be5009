import { t } from '../../../shared/i18n/texts.js';
import { append, el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import { setHidden, setText } from '../../shared/update.js';
import { type BarState, describeBar, SAVING } from './barStatus.js';

export const SAVE_KEY = 'save';

const DOTS = { quiet: 'is-absent', ok: 'is-recording', warn: 'is-paused', error: 'is-error' };

export interface BarActions {
  save(): void;
  discard(): void;
  goToIssue(): void;
}

/** The bar under the settings. It stays on the page, so that a screen reader hears its status change. */
export class SaveBar {
  readonly element = el('section', 'settings-bar');
  readonly #status = el('div');
  readonly #dot = el('span');
  readonly #text = el('span', 'settings-bar-text');
  readonly #link: HTMLButtonElement;
  readonly #buttons = el('div', 'settings-bar-actions');
  #discard: HTMLButtonElement | null = null;

  constructor(private readonly actions: BarActions) {
    this.#link = keyedButton('btn-link', '', 'go-to-issue', actions.goToIssue);
    this.element.ariaLabel = t({ de: 'Speichern', en: 'Save' });
    this.#status.role = 'status';
    append(this.element, append(this.#status, this.#dot, append(el('p'), this.#text, this.#link)), this.#buttons);
  }

  /** New buttons each time: that is how the sweep through the window sees that a save has ended. */
  drawButtons(isSaving: boolean): void {
    const { discard, save } = this.actions;
    const saveText = t(isSaving ? SAVING : { de: 'Speichern und übernehmen', en: 'Save and apply' });
    const saveButton = keyedButton('btn btn-primary', saveText, SAVE_KEY, save);
    saveButton.disabled = isSaving;
    this.#discard = keyedButton('btn', t({ de: 'Änderungen verwerfen', en: 'Discard changes' }), 'discard', discard);
    this.#buttons.replaceChildren(this.#discard, saveButton);
  }

  update(state: BarState): void {
    const { kind, text } = describeBar(state);
    this.#status.className = `settings-bar-status is-${kind}`;
    this.#dot.className = `dot ${DOTS[kind]}`;
    setText(this.#text, text);
    const link = linkText(state);
    setText(this.#link, link);
    setHidden(this.#link, link === '');
    if (this.#discard) this.#discard.disabled = !state.isDirty || state.isSaving;
  }
}

function linkText({ copy, isSaving, shownIssue }: BarState): string {
  if (isSaving || copy.issues.length === 0) return '';
  // A refusal of the form as a whole has no place that could be shown.
  if (!shownIssue?.control) return copy.firstIssuePlace ? t({ de: 'Anzeigen', en: 'Show' }) : '';
  return t(
    copy.issues.length === 1
      ? { de: 'Zum Feld', en: 'Go to field' }
      : { de: 'Zum ersten Feld', en: 'Go to first field' },
  );
}
