import { t } from '../../../../shared/i18n/texts.js';
import { externalLinkIcon } from '../../../shared/calendarPairing.js';
import { append, el } from '../../../shared/elements.js';
import { keyedButton } from '../../../shared/focusKeys.js';
import type { DayViewHost } from '../contract.js';

export function bookRow(view: DayViewHost): HTMLElement {
  const note = el(
    'p',
    'hint',
    t({
      de: 'Gebucht wird im Orvane Kalender: dort stehen diese Signale neben deinen Buchungen. Der Novlet bucht nichts selbst.',
      en: 'Booking happens in the Orvane calendar, where these signals stand next to your bookings. Novlet books nothing itself.',
    }),
  );
  note.ariaLive = 'polite';
  const button = bookButton('btn btn-primary', 'book', view.dayKey, (problem) => {
    if (problem === '') return;
    const pair = t({ de: 'Koppeln öffnen', en: 'Open Pairing' });
    note.classList.add('is-problem');
    note.replaceChildren(
      `${problem} `,
      keyedButton('btn-link', pair, 'book-pair', () => view.onOpenTab?.('koppeln')),
    );
  });
  return append(el('div', 'simple-book'), button, note);
}

/** Opens the paired calendar on a day. `tell` hears an empty text, or why it did not open. */
export function bookButton(
  className: string,
  focusKey: string,
  dayKey: string,
  tell: (problem: string) => void,
): HTMLButtonElement {
  const button = keyedButton(className, t({ de: 'Im Kalender buchen', en: 'Book in the calendar' }), focusKey, () => {
    // Only a program that quits refuses.
    tracker.openCalendar(dayKey).then(tell, () => {});
  });
  return append(button, externalLinkIcon('icon'));
}
