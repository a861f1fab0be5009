import { HOUR_MS } from '../../../../shared/base/time.js';
import type { UiDay } from '../../../../shared/bridge/day.js';
import { hourMarks, type TimelineView } from '../../../../shared/day/timeline.js';
import { formatCount } from '../../../../shared/i18n/formatters.js';
import { t, tf } from '../../../../shared/i18n/texts.js';
import { toTimeInputValue } from '../../../../shared/notes/noteTimes.js';
import { append, el, px } from '../../../shared/elements.js';
import { attachHint } from '../../../shared/tooltip.js';
import type { ZoomMode } from '../viewState.js';

const ZOOM_NAMES = {
  auto: { de: 'Auto', en: 'auto' },
  day: { de: 'ganzer Tag', en: 'whole day' },
  fixed: { de: 'fest', en: 'fixed' },
} as const;

/** The column of hour labels. Those on the edges of the axis would be cut in half. */
export function timeGutter(day: UiDay, view: TimelineView): HTMLElement {
  const gutter = el('div', 'tl-gutter');
  attachHint(
    gutter,
    t({
      de: 'Ziehen wählt einen Zeitbereich, an Kanten in der Nähe eingerastet (Strg+Ziehen fügt hinzu, Umschalt rastet nicht ein); ein Klick hebt Auswahl und Schlagwort-Markierung auf',
      en: 'Dragging selects a time range, snapped to nearby edges (Ctrl+drag adds to it, Shift does not snap); a click clears the selection and the keyword highlight',
    }),
  );
  for (const hour of hourMarks(view).slice(1, -1)) {
    // A scale: the same in every regional format.
    const label = el('div', 'tl-hour', toTimeInputValue(clockAt(hour, day).getTime()));
    label.style.top = px(hourTop(hour, view));
    gutter.append(label);
  }
  return gutter;
}

/** The hour grid of one column. */
export function hourLines(day: UiDay, view: TimelineView): HTMLElement[] {
  return hourMarks(view).map((hour) => {
    const line = el('div', clockAt(hour, day).getHours() % 3 === 0 ? 'hline major' : 'hline');
    line.style.top = px(hourTop(hour, view));
    return line;
  });
}

/** One line under the axis. It is written before the axis is measured and may not grow afterwards. */
export function axisNote(day: UiDay): string {
  const isOne = day.signals.length === 1;
  return tf(
    {
      de: (count: string) =>
        `${count} ${isOne ? 'Signal' : 'Signale'} · Achse 00:00–24:00 · Zeiten in der lokalen Zeitzone`,
      en: (count: string) =>
        `${count} ${isOne ? 'signal' : 'signals'} · axis 00:00–24:00 · times in the local time zone`,
    },
    formatCount(day.signals.length),
  );
}

export function zoomNote({ pixelsPerHour }: TimelineView, mode: ZoomMode): string {
  const zoom = `${pixelsPerHour} px/h (${t(ZOOM_NAMES[typeof mode === 'number' ? 'fixed' : mode])})`;
  const drag = t({
    de: 'Ziehen in der Zeitspalte wählt einen Bereich, Strg+Rad zoomt',
    en: 'Dragging in the time column selects a range, Ctrl+wheel zooms',
  });
  return `${zoom} · ${drag}`;
}

/** How old the picture of the running day is. */
export function liveMark(ageText: string): HTMLElement {
  const mark = append(el('span', 'tl-live'), el('span', 'tl-live-dot'), el('span', 'tl-live-age', ageText));
  attachHint(
    mark,
    t({
      de: 'Solange heute gezeigt wird, lädt die Ansicht alle 30 s neu',
      en: 'While today is shown, the view reloads every 30 s',
    }),
  );
  return mark;
}

/** The axis counts elapsed hours: after a change of the clocks they are not what the clock reads. */
function clockAt(hour: number, { fromMs }: UiDay): Date {
  return new Date(fromMs + hour * HOUR_MS);
}

function hourTop(hour: number, { startMinutes, pixelsPerHour }: TimelineView): number {
  return (hour - startMinutes / 60) * pixelsPerHour;
}
