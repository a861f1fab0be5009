import { t } from '../../../shared/i18n/texts.js';
import { append, el } from '../../shared/elements.js';

/** Whether a source records; null for an area that is no source. */
export type SourceState = boolean | 'always' | null;

export interface CardFrame {
  readonly card: HTMLElement;
  /** Lets the state beside the title follow the card's switch. */
  setOn(on: boolean): void;
}

/** An empty card. Its key selects the technical notes at its end. */
export function card(key: string, title: string, on: SourceState = null): CardFrame {
  const heading = el('h2', '', title);
  heading.id = `settings-${key}`;
  const state = el('span', 'source-state');
  const setOn = (value: SourceState) => {
    state.classList.toggle('is-off', !value);
    state.replaceChildren(stateDot(value), value === 'always' ? alwaysOn() : switchWord(value === true));
  };
  setOn(on);
  const element = append(el('section', 'card'), append(el('div', 'card-head'), heading, on !== null && state));
  element.dataset['settings'] = key;
  element.setAttribute('aria-labelledby', heading.id);
  return { card: element, setOn };
}

/** A part of a card under a title of its own. It is never folded: a refused value in it has to be seen. */
export function subSection(title: string, ...content: readonly (HTMLElement | false)[]): HTMLElement {
  return append(el('section', 'settings-sub'), el('h3', '', title), ...content);
}

export function advanced(...fields: readonly HTMLElement[]): HTMLElement {
  return subSection(t({ de: 'Feineinstellungen', en: 'Fine-tuning' }), ...fields);
}

export function stateDot(on: SourceState): HTMLElement {
  return el('span', on === null ? 'dot is-absent' : on ? 'dot is-recording' : 'dot');
}

export function switchWord(on: boolean): string {
  return t(on ? { de: 'an', en: 'on' } : { de: 'aus', en: 'off' });
}

export function alwaysOn(): string {
  return t({ de: 'immer an', en: 'always on' });
}
