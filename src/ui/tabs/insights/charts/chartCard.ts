import { append, el } from '../../../shared/elements.js';

/** What may be left out, so that a caller can write `condition && element`. */
export type Optional<Value> = Value | false | null | undefined;

export function chartCard(title: string, subtitle: string, ...content: readonly Optional<Element>[]): HTMLElement {
  return append(
    el('section', 'card ins-card'),
    el('h3', 'ins-card-title', title),
    subtitle !== '' && el('p', 'ins-card-sub', subtitle),
    ...content,
  );
}
