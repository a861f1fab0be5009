import type { Note } from '../../src/shared/model/notes.js';
import type { StoredSignal } from '../../src/shared/model/signals.js';

/** A valid row; a test names only the fields it is about. */
export function signal(fields: Partial<StoredSignal> = {}): StoredSignal {
  const { beginMs = 0, endMs = null } = fields;
  return { id: `row-${beginMs}-${endMs}`, type: 'window.active', beginMs, endMs, data: {}, ...fields };
}

/** A valid note; a test names only the fields it is about. */
export function note(fields: Partial<Note> = {}): Note {
  const { time = 1000 } = fields;
  return {
    id: `note-${time}`,
    time,
    endMs: null,
    noEnd: false,
    text: 'text',
    workspace: null,
    createdMs: time,
    updatedMs: time,
    ...fields,
  };
}
