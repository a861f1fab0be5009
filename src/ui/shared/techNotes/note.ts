import { type BilingualText, t } from '../../../shared/i18n/texts.js';
import { append, el } from '../elements.js';

/**
 * Reference text of one card: what exactly a source or a connection does. Every fact in it is a fact of the code, and
 * changes with it in both languages.
 */
export type Note = readonly NoteSection[];

export interface NoteSection {
  readonly label: BilingualText;
  /** Between two backticks stands code, the same in both languages but for its placeholders. Nothing else has a meaning. */
  readonly items: readonly BilingualText[];
}

export const COLLECT: BilingualText = { de: 'Erfassung', en: 'Collection' };
export const STORE: BilingualText = { de: 'Speicherung', en: 'Storage' };

/** A label and a list in turn. */
export function buildNote(note: Note): HTMLElement[] {
  return note.flatMap(({ label, items }) => [
    el('p', 'tech-notes-label', t(label)),
    append(el('ul'), ...items.map((item) => richText(t(item)))),
  ]);
}

function richText(text: string): HTMLLIElement {
  const item = el('li');
  text.split('`').forEach((piece, index) => {
    if (piece !== '') item.append(index % 2 === 1 ? el('code', '', piece) : piece);
  });
  return item;
}
