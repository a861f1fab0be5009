import type { UiNote } from '../../../../shared/bridge/day.js';
import { assignLanes, pixelsToMs, timeToY } from '../../../../shared/day/timeline.js';
import { formatCompactCount, formatCount, formatCounted } from '../../../../shared/i18n/formatters.js';
import { t, tf } from '../../../../shared/i18n/texts.js';
import { append, el, px } from '../../../shared/elements.js';
import { attachTooltip } from '../../../shared/tooltip.js';
import type { TooltipContent } from '../../../shared/tooltipContent.js';
import { MIN_BAR_PX, NOTE_SPAN_PITCH_PX } from '../constants.js';
import type { DayViewHost } from '../contract.js';
import { dayNotes, type NoteContextView, noteContext, noteFirstLine, noteGlyph, noteRangeText } from '../notes.js';
import { spanBar } from './bars.js';
import { drawSum } from './subHead.js';
import type { Track, TrackDraw } from './track.js';

/** Rounded at both ends, a bar needs a little more than the others to be seen. */
const MIN_SPAN_PX = MIN_BAR_PX + 1;
const MAX_TEXT_LENGTH = 600;
const EDIT_NOTE = {
  de: 'Bearbeiten und löschen im Abschnitt „Notizen“ rechts.',
  en: 'Edit and delete in the section “Notes” on the right.',
};

/** What the user wrote down: a glyph at the begin of each note, and a thin bar down to its end. */
export function notesTrack(view: DayViewHost): Track {
  return {
    drawHead(head, { day }) {
      const notes = dayNotes(day);
      const ended = notes.filter(({ endMs }) => endMs !== null).length;
      const hint = t({
        de: `${formatCounted(notes.length, 'Notiz', 'Notizen')} an diesem Tag, ${formatCount(ended)} davon mit Ende`,
        en: `${formatCounted(notes.length, 'note', 'notes')} on this day, ${formatCount(ended)} of them with an end`,
      });
      drawSum(head, formatCompactCount(notes.length), hint);
    },

    draw(column, draw) {
      const notes = dayNotes(draw.day);
      const spans = spanBars(notes, draw);
      // The glyphs come last: each stands above its own bar and those of its neighbours.
      append(column, ...spans, ...notes.map((note) => noteMark(note, draw)));
      view.drawn.snapSpans.push(...notes.map(({ time, endMs }) => ({ beginMs: time, endMs })));
      draw.counters['notizen'] = notes.length;
      draw.counters['notizenSpans'] = spans.length;
    },

    expected: ({ day }) => dayNotes(day).length,
  };
}

/** The bars of the notes with an end, side by side around the middle of the track where they overlap. */
function spanBars(notes: readonly UiNote[], draw: TrackDraw): HTMLElement[] {
  const ended = notes
    .filter(({ endMs }) => endMs !== null)
    .map(({ time, endMs, workspace }) => ({ beginMs: time, endMs, workspace }));
  return assignLanes(ended, pixelsToMs(MIN_SPAN_PX, draw.view)).flatMap((span) => {
    const bar = spanBar('bar note-span', span, draw, MIN_SPAN_PX);
    if (!bar) return [];
    const offsetPx = (span.lane - (span.laneCount - 1) / 2) * NOTE_SPAN_PITCH_PX;
    bar.style.left = `calc(50% + ${px(offsetPx)})`;
    bar.ariaHidden = 'true';
    paintContext(bar, noteContext(draw.model.legend, span.workspace));
    return [bar];
  });
}

function noteMark(note: UiNote, { day, view, model }: TrackDraw): HTMLElement {
  const context = noteContext(model.legend, note.workspace);
  const mark = append(el('div', 'mark note'), noteGlyph());
  mark.style.top = px(timeToY(note.time, day.fromMs, view));
  mark.dataset['noteId'] = note.id;
  paintContext(mark, context);
  mark.tabIndex = 0;
  const named = { de: (line: string) => `Notiz: ${line}`, en: (line: string) => `Note: ${line}` };
  mark.ariaLabel = tf(named, noteFirstLine(note));
  attachTooltip(mark, () => noteTooltip(note, context));
  return mark;
}

function paintContext(element: HTMLElement, { key, colour }: NoteContextView): void {
  element.style.setProperty('--c', colour);
  if (key !== null) element.dataset['legendKey'] = key;
}

function noteTooltip(note: UiNote, { key, label }: NoteContextView): TooltipContent {
  const firstLine = noteFirstLine(note);
  const more = note.text.slice(firstLine.length).trim().slice(0, MAX_TEXT_LENGTH);
  return {
    title: firstLine,
    range: noteRangeText(note),
    ...(key !== null && { note: label }),
    fields: more === '' ? [] : [[t({ de: 'Weiter', en: 'More' }), more]],
    footnotes: [t(EDIT_NOTE)],
  };
}
