import { t } from '../../../shared/i18n/texts.js';
import { el } from '../../shared/elements.js';
import { attachHint } from '../../shared/tooltip.js';
import { type Section, sectionsOf } from './sections.js';
import type { WorkingCopy } from './workingCopy.js';

const REFUSED = { de: 'Wert passt nicht', en: 'Value does not fit' };
const UNSAVED = { de: 'nicht gespeicherte Änderungen', en: 'unsaved changes' };

interface Mark {
  readonly element: HTMLElement;
  readonly machine: string;
  readonly section: Section | undefined;
}

/** The marks of one drawing that tell where edits are unsaved or were refused. */
export class Marks {
  readonly #marks: Mark[] = [];

  /** Without an area the mark stands for the machine as a whole. */
  add(machine: string, section?: Section): HTMLElement {
    const element = el('span', 'nav-mark');
    element.role = 'img';
    attachHint(element, () => element.ariaLabel ?? '');
    this.#marks.push({ element, machine, section });
    return element;
  }

  update(copy: WorkingCopy): void {
    for (const { element, machine, section } of this.#marks) {
      const sections: readonly Section[] = section ? [section] : sectionsOf(machine);
      const isRefused = section !== undefined && copy.hasIssue({ machine, section });
      const isChanged = !isRefused && sections.some((each) => copy.isChanged({ machine, section: each }));
      element.classList.toggle('is-issue', isRefused);
      element.classList.toggle('is-changed', isChanged);
      element.ariaLabel = isRefused || isChanged ? t(isRefused ? REFUSED : UNSAVED) : null;
    }
  }
}
