import { abridge, MAX_TITLE_LENGTH } from '../base/text.js';
import type { SignalData } from '../model/signals.js';

/** One recorded signal as the attribution reads it. Stored rows and the window's copies of them satisfy it. */
export interface AttrSignal {
  readonly type: string;
  /** Begin, or the instant of a point. */
  readonly beginMs: number;
  /** Null for a point and for an interval that is still open. */
  readonly endMs: number | null;
  readonly data: SignalData;
}

/** One session of a coding agent as the attribution reads it. */
export interface AttrSession {
  readonly id: string;
  readonly agent: string;
  /** Working folder as recorded; may be empty. */
  readonly project: string;
  readonly title: string;
  /** The spans in which the agent was busy. */
  readonly blocks: readonly { readonly beginMs: number; readonly endMs: number; readonly promptCount: number }[];
  /** The instants at which the user sent a prompt. */
  readonly prompts: readonly number[];
  /** The n-th end belongs to the turn that the n-th prompt started. */
  readonly turnEnds: readonly number[];
}

/** Rows may come over a channel with holes in their lists; those are passed over. */
export type Absent = null | undefined;

/** Earlier versions recorded these at any length, and a single one of megabytes made its day unreadable. */
const TITLE_FIELDS: ReadonlySet<string> = new Set(['WindowTitle', 'ChangeSetComment']);

/** A text field of a signal's data, trimmed; whatever is no text reads as empty. */
export function textField(signal: AttrSignal, name: string): string {
  const value = dataOf(signal)?.[name];
  if (typeof value !== 'string') return '';
  return (TITLE_FIELDS.has(name) ? abridge(value, MAX_TITLE_LENGTH) : value).trim();
}

/** Whether an exclusion rule blanked the row. Nothing derived from such a row's texts may come out of it. */
export function isRedacted(signal: AttrSignal): boolean {
  return dataOf(signal)?.['redacted'] === true;
}

/** A row that lost its data counts as neither redacted nor named. */
function dataOf(signal: AttrSignal): SignalData | Absent {
  return signal.data;
}
