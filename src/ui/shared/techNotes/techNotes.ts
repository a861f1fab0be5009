import { t } from '../../../shared/i18n/texts.js';
import { append, el } from '../elements.js';
import { API_NOTE } from './apiNote.js';
import { CLAUDE_NOTE, CODEX_NOTE, COPILOT_NOTE, GIT_NOTE } from './codingNotes.js';
import { FILES_NOTE, MICROPHONE_NOTE, PRESENCE_NOTE, WIFI_NOTE, WINDOWS_NOTE } from './deviceNotes.js';
import { COLOURS_NOTE, GENERAL_NOTE } from './generalNotes.js';
import { buildNote, type Note } from './note.js';
import { PRIVACY_NOTE_TEXTS } from './privacyNote.js';
import {
  REMOTE_CLAUDE_NOTE,
  REMOTE_CODEX_NOTE,
  REMOTE_CONNECTION_NOTE,
  REMOTE_COPILOT_NOTE,
  REMOTE_FILES_NOTE,
  REMOTE_GIT_NOTE,
  REMOTE_SESSIONS_NOTE,
} from './remoteNotes.js';

/** By the key of their card. */
export const NOTES: ReadonlyMap<string, Note> = new Map([
  ['presence', PRESENCE_NOTE],
  ['windows', WINDOWS_NOTE],
  ['files', FILES_NOTE],
  ['microphone', MICROPHONE_NOTE],
  ['wifi', WIFI_NOTE],
  ['claude', CLAUDE_NOTE],
  ['codex', CODEX_NOTE],
  ['copilot', COPILOT_NOTE],
  ['git', GIT_NOTE],
  ['general', GENERAL_NOTE],
  ['colours', COLOURS_NOTE],
  ['privacy', PRIVACY_NOTE_TEXTS],
  ['api', API_NOTE],
  ['remote-add', REMOTE_CONNECTION_NOTE],
  ['remote-connection', REMOTE_CONNECTION_NOTE],
  ['remote-git', REMOTE_GIT_NOTE],
  ['remote-claude', REMOTE_CLAUDE_NOTE],
  ['remote-codex', REMOTE_CODEX_NOTE],
  ['remote-copilot', REMOTE_COPILOT_NOTE],
  ['remote-sessions', REMOTE_SESSIONS_NOTE],
  ['remote-files', REMOTE_FILES_NOTE],
]);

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
