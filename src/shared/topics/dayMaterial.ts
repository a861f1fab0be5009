import { type Absent, type AttrSignal, isRedacted, textField } from '../attribution/attrSignal.js';
import { isGitRow } from '../attribution/repositories.js';
import { addTo, type Tally } from './tally.js';
import { cleanWindowTitle } from './topicWords.js';

/** What one local day contributes to the word statistics. Plain data that a caller can keep for a finished day. */
export interface DayMaterial {
  /** The local midnight that begins the day. */
  readonly dayStartMs: number;
  /** The distinct cleaned window titles. */
  readonly windowTexts: readonly string[];
  /** Every changed file with the number of its rows. */
  readonly files: readonly (readonly [path: string, rows: number])[];
  readonly git: readonly MaterialGitRow[];
}

export interface MaterialGitRow {
  readonly type: string;
  readonly beginMs: number;
  /** The work tree. */
  readonly artifactUri: string;
  /** The subject of a commit; empty for every other row. */
  readonly comment: string;
}

/** A row counts for the day it began in. */
export function collectDayMaterial(
  signals: readonly (AttrSignal | Absent)[],
  dayStartMs: number,
  nextDayMs: number,
): DayMaterial {
  const windowTexts = new Set<string>();
  const rowsByFile: Tally = new Map();
  const git: MaterialGitRow[] = [];
  for (const signal of signals) {
    if (!signal || !(signal.beginMs >= dayStartMs && signal.beginMs < nextDayMs) || isRedacted(signal)) continue;
    if (signal.type === 'window.active') {
      windowTexts.add(cleanWindowTitle(textField(signal, 'WindowTitle'), textField(signal, 'ProcessName')));
    } else if (signal.type === 'file.changed') {
      const path = textField(signal, 'FilePath');
      if (path !== '') addTo(rowsByFile, path);
    } else if (isGitRow(signal)) {
      const { type, beginMs } = signal;
      const artifactUri = textField(signal, 'ArtifactUri');
      const comment = type === 'git.commit' ? textField(signal, 'ChangeSetComment') : '';
      if (artifactUri !== '') git.push({ type, beginMs, artifactUri, comment });
    }
  }
  return { dayStartMs, windowTexts: [...windowTexts], files: [...rowsByFile], git };
}

/** The git rows of the material as signals: a repository touched during the three weeks is a context of the day. */
export function materialGitSignals(materials: readonly DayMaterial[]): AttrSignal[] {
  return materials.flatMap(({ git }) =>
    git.map(({ type, beginMs, artifactUri }) => ({ type, beginMs, endMs: null, data: { ArtifactUri: artifactUri } })),
  );
}
