import type { UiDay, UiNote } from '../../../shared/bridge/day.js';
import { compareUnits } from '../../../shared/day/compareText.js';
import { contextDisplayLabel } from '../../../shared/i18n/texts.js';
import { canEndNote } from '../../../shared/model/notes.js';
import type { LegendModel } from '../../shared/dayModel.js';
import { svgEl } from '../../shared/elements.js';
import { GIT_NEUTRAL_COLOUR } from './constants.js';
import { isLiveDay, rangeText, windowColour } from './helpers.js';

/** The work context of a note as the window shows it. */
export interface NoteContextView {
  /** Null for a note without one. */
  readonly key: string | null;
  readonly label: string;
  readonly colour: string;
}

/** By time, then by id. */
export function dayNotes({ notes = [] }: Pick<UiDay, 'notes'>): UiNote[] {
  return notes.toSorted((a, b) => a.time - b.time || compareUnits(a.id, b.id));
}

/** @param workspace the context key that the note was stored with */
export function noteContext(
  legend: Pick<LegendModel, 'resolver' | 'work' | 'contexts'> | null,
  workspace: string | null,
): NoteContextView {
  if (workspace === null || legend === null) {
    return { key: workspace, label: workspace ?? '', colour: GIT_NEUTRAL_COLOUR };
  }
  const { resolver, work, contexts } = legend;
  const key = resolver.forWindowContext(workspace) ?? workspace;
  const colour = work.colorIndexByKey.get(key) ?? contexts.colorIndexByKey.get(workspace);
  const label = resolver.labelOf(key) || contexts.entries.find((entry) => entry.key === workspace)?.label || key;
  return {
    key,
    label: contextDisplayLabel(key, label),
    colour: colour === undefined ? GIT_NEUTRAL_COLOUR : windowColour(colour),
  };
}

/** "08:05–09:20 · 1 h 15 min", or the begin alone for a note without an end. */
export function noteRangeText({ time, endMs }: Pick<UiNote, 'time' | 'endMs'>): string {
  return rangeText(time, endMs);
}

export function noteFirstLine({ text }: Pick<UiNote, 'text'>): string {
  return text.split('\n', 1)[0] ?? '';
}

/**
 * The note that the user is at, or null: the latest one of today that can still get an end.
 *
 * @param notes in the order of `dayNotes`, which decides between equal times
 */
export function runningNote(
  day: Pick<UiDay, 'fromMs' | 'toMs' | 'nowMs'>,
  notes: readonly UiNote[],
  nowMs: number,
): UiNote | null {
  if (!isLiveDay(day)) return null;
  return notes.findLast((note) => canEndNote(note) && note.time < nowMs) ?? null;
}

/** A sheet with a folded corner in the colour of the mark around it. */
export function noteGlyph(): SVGSVGElement {
  const glyph = svgEl('svg', { class: 'note-glyph', viewBox: '0 0 16 16', 'aria-hidden': 'true', focusable: 'false' });
  glyph.append(
    svgEl('path', { class: 'note-sheet', d: 'M3 1.75H9.6L13 5.15V14.25H3Z' }),
    svgEl('path', { class: 'note-fold', d: 'M9.6 1.75V5.15H13' }),
  );
  return glyph;
}
