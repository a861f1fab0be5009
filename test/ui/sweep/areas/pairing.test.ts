import {
  probeCalendarHint,
  recordDayBefore,
  unpairCalendars,
} from '../../../../src/main/checks/sweep/areas/calendarHint.js';
import {
  probeAllowedQuestion,
  probeDeclinedQuestion,
  probePairingWays,
  probeRemovedAddress,
} from '../../../../src/main/checks/sweep/areas/oneClickPairing.js';
import { probePairingArea } from '../../../../src/main/checks/sweep/areas/pairingArea.js';
import type { Sweep } from '../../../../src/main/checks/sweep/sweep.js';
import { sabotages } from '../sabotage.js';

/** A question can be asked only once, and each builds on the one before. */
async function probeQuestions(sweep: Sweep): Promise<void> {
  for (const probe of [probePairingWays, probeDeclinedQuestion, probeAllowedQuestion, probeRemovedAddress]) {
    await probe(sweep);
  }
}

sabotages(
  probeQuestions,
  [
    {
      name: 'missing parts of the area, a prompt that takes a press at once and a question that outlives its address',
      prepare: ({ stage: { prompt } }) => {
        const answer = prompt.answer.bind(prompt);
        prompt.answer = (request, allow) => {
          // Between the two questions the prompt's time begins to race.
          const race = '{ let nowMs = performance.now(); performance.now = () => (nowMs += 1000); }';
          if (request.includes('Declined')) void prompt.window?.check.run(race);
          return answer(request, allow);
        };
        const list = prompt.list.bind(prompt);
        let kept: ReturnType<typeof list> = [];
        prompt.list = () => {
          if (list().some(({ origin }) => origin.includes('own-calendar'))) kept = list();
          return kept.length > 0 ? kept : list();
        };
      },
      afterEveryDraw: () => {
        for (const part of document.querySelectorAll('.waiting-pulse, .env-chip')) part.remove();
      },
      lines: [
        /^"Koppeln" without a calendar does not show the two ways: .*"pulse":false/,
        /^a question to pair is not shown on top of "Koppeln": .*"chip":""/,
        '"Erlauben" answers in the first second of a question: {"earlyClicked":true,"earlyGranted":true,"stillWaiting":false}',
        'a too early "Erlauben" does not say to wait a moment: {"line":"","live":""}',
        /^the prompt moves the focus on a joined question, or not on a focused reveal: /,
        /^"Erlauben" does not create one token and hand it over: \{"secondAsk":202,"allowed":false/,
        /^the calendar paired in one click is not listed as such: .*"chip":""/,
        /^removing an address leaves its question or a token behind: .*"waitingAfter":true/,
      ],
    },
  ],
  { after: [unpairCalendars], spoils: true },
);

sabotages(
  probeCalendarHint,
  [
    {
      name: 'a hint that sticks out of the rail and is not dismissed for good',
      css: '.rail-hint { translate: 40px 0 }',
      inPage: () => {
        Storage.prototype.setItem = () => {};
      },
      lines: [
        /^the hint on Orvane does not show in the rail: .*"insideRail":false/,
        /^"×" does not hide the hint on Orvane for good: .*"stored":"null"/,
      ],
    },
  ],
  { after: [recordDayBefore] },
);

sabotages(probePairingArea, [
  {
    name: 'a log that keeps its width, and controls that lose the focus',
    inPage: () => {
      Storage.prototype.setItem = () => {};
      HTMLInputElement.prototype.focus = () => {};
    },
    lines: [
      /^the access log of "Koppeln" did not widen with the arrow key: .*"stored":"null"/,
      /^the connection to the calendar does not switch in "Koppeln": /,
      /^a new token is not shown in the pairing: /,
    ],
  },
]);
