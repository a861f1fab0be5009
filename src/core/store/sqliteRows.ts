import { errorText } from '../../shared/base/text.js';
import type { Note } from '../../shared/model/notes.js';
import type { SignalType, StoredSignal } from '../../shared/model/signals.js';
import { parseSignalData, sourceFromColumn } from './contract.js';

export const SIGNAL_COLUMNS = 'id, type, begin_ms, end_ms, data, source';
export const NOTE_COLUMNS = 'id, time_ms, end_ms, no_end, text, workspace, created_ms, updated_ms';

/** The columns as a list: a day has thousands of rows, and reading them by name takes half as long again. */
export type SignalRow = readonly [
  id: string,
  type: SignalType,
  beginMs: number,
  endMs: number | null,
  data: string,
  source: string | null,
];

export interface NoteRow {
  readonly id: string;
  readonly time_ms: number;
  readonly end_ms: number | null;
  readonly no_end: number;
  readonly text: string;
  readonly workspace: string | null;
  readonly created_ms: number;
  readonly updated_ms: number;
}

export function toSignal([id, type, beginMs, endMs, dataText, column]: SignalRow): StoredSignal {
  const source = sourceFromColumn(column);
  const data = readData(id, dataText);
  return source === undefined ? { id, type, beginMs, endMs, data } : { id, type, beginMs, endMs, data, source };
}

function readData(id: string, text: string): StoredSignal['data'] {
  try {
    return parseSignalData(text);
  } catch (error) {
    const reason = errorText(error);
    throw new Error(`stored signal ${id} has unreadable data JSON: ${reason}`);
  }
}

/** Every column but the id, in the order of `NOTE_COLUMNS`. */
export function noteValues(note: Note): readonly unknown[] {
  const { time, endMs, noEnd, text, workspace, createdMs, updatedMs } = note;
  return [time, endMs, noEnd ? 1 : 0, text, workspace, createdMs, updatedMs];
}

export function toNote(row: NoteRow): Note {
  return {
    id: row.id,
    time: row.time_ms,
    endMs: row.end_ms,
    noEnd: row.no_end !== 0,
    text: row.text,
    workspace: row.workspace,
    createdMs: row.created_ms,
    updatedMs: row.updated_ms,
  };
}
