import type { UiDay } from '../../../../shared/bridge/day.js';
import { minutesOfDay, type TimelineView, timeToY } from '../../../../shared/day/timeline.js';
import { formatClock } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { el, px } from '../../../shared/elements.js';
import { attachHint } from '../../../shared/tooltip.js';
import { isLiveDay } from '../helpers.js';

// Now is the moment at which the day was read: the line moves with the refresh, not by itself.

/** The label of an hour that is nearer would show half behind that of now. */
const LABEL_DISTANCE_PX = 13;

/** Answers whether the day has a now inside the axis. */
export function drawNowLine(body: HTMLElement, gutter: HTMLElement, day: UiDay, view: TimelineView): boolean {
  if (!hasNow(day, view)) return false;
  const label = el('div', 'tl-now-label');
  attachHint(label, t({ de: 'Jetzt (Stand der letzten Aktualisierung)', en: 'Now (as of the last refresh)' }));
  const line = el('div', 'tl-now');
  gutter.append(label);
  body.append(line);
  place(line, label, day, view);
  return true;
}

/** Moves the drawn line. False when it would have to appear or go, which takes a draw. */
export function moveNowLine(panel: HTMLElement, day: UiDay, view: TimelineView | null): boolean {
  const line = panel.querySelector<HTMLElement>('.tl-now');
  const label = panel.querySelector<HTMLElement>('.tl-now-label');
  if (!view || !hasNow(day, view)) return !line && !label;
  if (!line || !label) return false;
  place(line, label, day, view);
  return true;
}

function hasNow(day: UiDay, { startMinutes, endMinutes }: TimelineView): boolean {
  const minute = minutesOfDay(day.nowMs, day.fromMs, endMinutes);
  return isLiveDay(day) && minute > startMinutes && minute < endMinutes;
}

function place(line: HTMLElement, label: HTMLElement, { nowMs, fromMs }: UiDay, view: TimelineView): void {
  const y = timeToY(nowMs, fromMs, view);
  const top = px(y);
  line.style.top = top;
  label.style.top = top;
  const time = formatClock(nowMs);
  label.textContent = time;
  label.classList.toggle('is-long', time.length > '00:00'.length);
  for (const hour of label.parentElement?.querySelectorAll<HTMLElement>('.tl-hour') ?? []) {
    hour.hidden = Math.abs(Number.parseFloat(hour.style.top) - y) < LABEL_DISTANCE_PX;
  }
}
