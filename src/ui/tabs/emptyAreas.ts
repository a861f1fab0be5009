import { type BilingualText, t } from '../../shared/i18n/texts.js';
import type { Area, InsightsArea } from '../areaContract.js';
import { append, el } from '../shared/elements.js';

/** Holds the place of an area that is still to come. There is nothing in it that could be steered or asked. */
export class EmptyArea implements Area {
  onRendered: Area['onRendered'] = null;
  readonly #sentence: BilingualText = {
    de: 'Hier gibt es noch nichts zu sehen.',
    en: 'There is nothing to see here yet.',
  };

  constructor(private readonly panel: HTMLElement) {}

  async activate(): Promise<void> {
    const icon = document.querySelector(`#${this.panel.getAttribute('aria-labelledby')} .icon`)?.cloneNode(true);
    this.panel.replaceChildren(append(el('div', 'empty'), icon, el('p', '', t(this.#sentence))));
    this.onRendered?.({ counts: {}, problems: [] });
  }

  deactivate(): void {}
}

export class EmptyInsights extends EmptyArea implements InsightsArea {
  onOpenSettings: InsightsArea['onOpenSettings'] = null;
  setEnvironment(): void {}
}
