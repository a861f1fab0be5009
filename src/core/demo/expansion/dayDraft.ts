import type { Span } from '../../../shared/attribution/spans.js';
import type { Language } from '../../../shared/i18n/texts.js';
import type { Note } from '../../../shared/model/notes.js';
import type { SignalData, SignalType, StoredSignal, WindowActiveData } from '../../../shared/model/signals.js';
import { openIntervalId } from '../../model/signalIds.js';
import { scopedSignalId } from '../../remote/scopedStore.js';
import type { DemoScenario, DemoWorld } from '../data/format.js';
import type { DemoSession } from './agentSessions.js';

export interface WindowSegment {
  readonly beginMs: number;
  endMs: number;
  readonly data: WindowActiveData;
}

export interface FileSave {
  readonly path: string;
  readonly atMs: number;
  readonly host: string | null;
}

export interface Break extends Span {
  readonly locked: boolean;
  readonly suspend: boolean;
}

/** A day while its blocks are gone through: what it is made from, and what the blocks have left so far. */
export interface DayDraft {
  readonly world: DemoWorld;
  readonly scenario: DemoScenario;
  readonly date: string;
  readonly nowMs: number;
  readonly language: Language;

  /** The rows that are complete as a block writes them. */
  readonly rows: StoredSignal[];
  readonly windows: WindowSegment[];
  readonly saves: FileSave[];
  readonly sessions: DemoSession[];
  readonly notes: Note[];
  /** By the path of a work tree that has left its default branch. */
  readonly branches: Map<string, string>;
  readonly blockSpans: Span[];
  readonly foregroundSpans: Span[];
  readonly breaks: Break[];
}

/** What the draws of a block start from: a change to one block leaves those of all others as they were. */
export function blockSeed({ id, seed }: DemoScenario, blockIndex: number): string {
  return `${id}/${seed}/${blockIndex}`;
}

/** A row whose id is its type and its begin. */
export function intervalRow(type: SignalType, { beginMs, endMs }: Span, data: SignalData): StoredSignal {
  return { id: openIntervalId(type, beginMs), type, beginMs, endMs, data };
}

/** The row as the store of that host would have written it; null is this machine. */
export function onHost(host: string | null, row: StoredSignal): StoredSignal {
  return host === null ? row : { ...row, id: scopedSignalId(host, row.id), source: host };
}
