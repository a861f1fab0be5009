import { t } from '../../../../shared/i18n/texts.js';
import { externalLinkIcon } from '../../../shared/calendarPairing.js';
import { append, el } from '../../../shared/elements.js';
import { keyedButton } from '../../../shared/focusKeys.js';
import { attachHint } from '../../../shared/tooltip.js';
import type { DayViewHost } from '../contract.js';

/** Opens the shown day in the paired calendar. */
export function buildCalendarLink(view: DayViewHost): HTMLButtonElement {
  const text = t({ de: 'In Orvane buchen', en: 'Book in Orvane' });
  const button = keyedButton('day-calendar', text, 'calendar-link', () => void openCalendar(view));
  button.append(externalLinkIcon('day-calendar-icon'));
  attachHint(
    button,
    t({
      de: 'Öffnet den Orvane Kalender dieses Tages im Browser: dort stehen die Signale neben deinen Buchungen.',
      en: 'Opens the Orvane calendar of this day in the browser, where the signals stand next to your bookings.',
    }),
  );
  return button;
}

async function openCalendar(view: DayViewHost): Promise<void> {
  try {
    view.calendarProblem = await tracker.openCalendar(view.dayKey);
  } catch {
    // Only a program that quits refuses.
    return;
  }
  // The day may have been drawn again since the click.
  const head = view.panel.querySelector('.day-head');
  if (head) showCalendarProblem(view, head);
}

/** Says in the head of the day why the calendar did not open, and where to pair one. */
export function showCalendarProblem(view: DayViewHost, head: Element): void {
  head.querySelector('.day-calendar-problem')?.remove();
  if (view.calendarProblem === '') return;
  const pair = el('button', 'btn btn-link', t({ de: 'Koppeln öffnen', en: 'Open Pairing' }));
  pair.type = 'button';
  pair.addEventListener('click', () => view.onOpenTab?.('koppeln'));
  head.append(append(el('span', 'banner is-warn day-calendar-problem'), `${view.calendarProblem} `, pair));
}
