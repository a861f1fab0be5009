import { t } from '../../../shared/i18n/texts.js';
import { append, el } from '../elements.js';
import { API_NOTE } from './apiNote.js';
import { buildNote, type Note } from './note.js';

/** By the key of their card. */
export const NOTES: ReadonlyMap<string, Note> = new Map([['api', API_NOTE]]);

/** Who opened the details of one card reads those of the next, and of the same card drawn anew. */
let notesOpen = false;

/** The folded end of a card; null for a card without notes. */
export function techNotes(cardKey: string): HTMLDetailsElement | null {
  const sections = techNoteSections(cardKey);
  if (sections === null) return null;
  const block = el('details', 'settings-sub tech-notes');
  block.open = notesOpen;
  block.addEventListener('toggle', () => {
    notesOpen = block.open;
  });
  return append(block, el('summary', '', t({ de: 'Technische Details', en: 'Technical details' })), ...sections);
}

export function techNoteSections(cardKey: string): HTMLElement[] | null {
  const note = NOTES.get(cardKey);
  return note === undefined ? null : buildNote(note);
}
