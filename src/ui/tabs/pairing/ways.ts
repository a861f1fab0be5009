import { PRODUCTION_ORIGINS, WEBSITE_HOST } from '../../../shared/config/origins.js';
import { t, tf } from '../../../shared/i18n/texts.js';
import { pairButtonName, quoted, shortOrigin, waitingPulse } from '../../pairing/questionCard.js';
import { externalLinkIcon, openOrvaneWebsite } from '../../shared/calendarPairing.js';
import { append, el } from '../../shared/elements.js';
import { errorText } from '../../shared/errorText.js';
import { keyedButton } from '../../shared/focusKeys.js';
import type { PairingFrame } from './frame.js';

/** The two next steps while no calendar is paired: for somebody who has the calendar, and for a newcomer. */
export function buildWays(frame: PairingFrame): HTMLElement {
  const ways = el('section', 'pair-ways');
  ways.ariaLabel = t({ de: 'Wie geht es weiter?', en: 'What next?' });
  return append(ways, buildCalendarWay(frame), buildNewcomerWay(frame));
}

function buildCalendarWay(frame: PairingFrame): HTMLElement {
  const [releaseOrigin = ''] = PRODUCTION_ORIGINS;
  return append(
    el('div', 'card pair-way is-primary'),
    el('h2', '', t({ de: 'Ich nutze Orvane', en: 'I use Orvane' })),
    el(
      'p',
      'hint',
      t({
        de: 'Öffne den Kalender: Er fragt dann von selbst an, und du bestätigst hier mit einem Klick. Nichts zu kopieren.',
        en: 'Open the calendar: it then asks by itself, and you confirm here with one click. Nothing to copy.',
      }),
    ),
    buildOpener(frame, 'btn btn-primary', t({ de: 'Orvane öffnen', en: 'Open Orvane' }), 'ways-open', openCalendar),
    append(
      el('p', 'pair-way-note'),
      tf(
        {
          de: (host) =>
            `Öffnet ${host}. Nutzt du Preview oder eine Sandbox, öffne deine Adresse wie gewohnt und klicke im Kalender auf `,
          en: (host) => `Opens ${host}. If you use Preview or a sandbox, open your address as usual and click `,
        },
        shortOrigin(releaseOrigin),
      ),
      quoted(pairButtonName()),
      t({ de: '.', en: ' in the calendar.' }),
    ),
    append(
      el('p', 'pairing-waiting'),
      waitingPulse(),
      el(
        'span',
        '',
        t({
          de: 'Novlet wartet auf eine Anfrage aus dem Kalender.',
          en: 'Novlet is waiting for a question from the calendar.',
        }),
      ),
    ),
  );
}

function buildNewcomerWay(frame: PairingFrame): HTMLElement {
  return append(
    el('div', 'card pair-way'),
    el('h2', '', t({ de: 'Ich nutze Orvane noch nicht', en: 'I don’t use Orvane yet' })),
    el(
      'p',
      'hint',
      t({
        de: 'Orvane ist die Zeiterfassung, für die Novlet gebaut ist. Der Kalender legt deine Signale neben die Buchungen, statt dass du den Tag aus dem Gedächtnis nachbaust.',
        en: 'Orvane is the time tracking Novlet is built for. Its calendar puts your signals next to your bookings, so you don’t rebuild the day from memory.',
      }),
    ),
    buildOpener(
      frame,
      'btn',
      t({ de: 'Orvane kennenlernen', en: 'Discover Orvane' }),
      'ways-website',
      openOrvaneWebsite,
    ),
    el(
      'p',
      'pair-way-note',
      t({
        de: `Öffnet ${WEBSITE_HOST} im Browser. Novlet schickt dabei keine deiner Daten mit.`,
        en: `Opens ${WEBSITE_HOST} in your browser. Novlet sends none of your data along.`,
      }),
    ),
  );
}

/** `open` answers an empty text, or why the browser did not open. */
function buildOpener(
  frame: PairingFrame,
  className: string,
  text: string,
  focusKey: string,
  open: () => Promise<string>,
): HTMLElement {
  const button = keyedButton(className, text, focusKey, async () => {
    const problem = await open();
    if (problem === '') return;
    frame.message = { kind: 'error', text: problem };
    frame.focusNext = focusKey;
    frame.render();
  });
  button.append(externalLinkIcon('icon pair-way-icon'));
  return append(el('div', 'pair-way-actions'), button);
}

async function openCalendar(): Promise<string> {
  try {
    return await tracker.openCalendarToPair();
  } catch (error) {
    return errorText(error);
  }
}
