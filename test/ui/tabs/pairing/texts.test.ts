import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { UiPairing } from '../../../../src/shared/bridge/pairing.js';
import { ago } from '../../../../src/ui/tabs/pairing/ago.js';
import { describeStatus } from '../../../../src/ui/tabs/pairing/statusLine.js';
import { PREVIEW, pairedToken, pairingOrigin, pairingView, RELEASE } from '../../pairingPage.js';

const NOW = new Date(2026, 8, 16, 14, 30).getTime();
const SECOND = 1000;
const MINUTE = 60 * SECOND;

test('what is just past is counted, what is older has its time', () => {
  const cases: [msAgo: number, text: string][] = [
    [-5 * SECOND, 'vor 0 s'],
    [59 * SECOND, 'vor 59 s'],
    [60 * SECOND, 'vor 1 min'],
    [90 * SECOND, 'vor 2 min'],
    [60 * MINUTE - SECOND, 'vor 60 min'],
    [60 * MINUTE, 'um 13:30'],
    [24 * 60 * MINUTE, '15.09.2026 14:30'],
  ];
  for (const [msAgo, text] of cases) assert.equal(ago(NOW - msAgo, NOW), text);
});

test('the status line tells whether a calendar reads', () => {
  const paired = (...lastUsedMsAgo: (number | null)[]) => ({
    origins: lastUsedMsAgo.map((msAgo, index) =>
      pairingOrigin(index === 0 ? RELEASE : PREVIEW, [
        pairedToken(`${index}`, '', msAgo === null ? null : NOW - msAgo),
      ]),
    ),
  });
  const cases: [Partial<UiPairing>, isQuestionWaiting: boolean, tone: string, title: string, detail: RegExp][] = [
    [{ apiEnabled: false }, true, 'warn', 'Kein Kalender kann lesen', /ausgeschaltet · 0 Kalender gekoppelt$/],
    [{}, true, 'quiet', 'Noch kein Kalender gekoppelt', /wartet oben/],
    [{}, false, 'quiet', 'Noch kein Kalender gekoppelt', /Tagesansicht/],
    [paired(null), false, 'warn', 'Gekoppelt, aber noch nicht gelesen', /· 1 Kalender gekoppelt$/],
    [paired(null, 5 * SECOND), false, 'ok', 'calendar-preview.orvane.example liest', /^zuletzt vor 5 s · 2 K/],
    [paired(SECOND, SECOND), false, 'ok', 'calendar.orvane.example liest', /^zuletzt vor 1 s/],
    [paired(10 * MINUTE - SECOND), false, 'ok', 'calendar.orvane.example liest', /vor 10 min/],
    [paired(10 * MINUTE), false, 'quiet', 'calendar.orvane.example hat zuletzt vor 10 min gelesen', /^1 Kalender/],
  ];
  for (const [different, isQuestionWaiting, tone, title, detail] of cases) {
    const status = describeStatus(pairingView(different), isQuestionWaiting, NOW);
    assert.deepEqual([status.tone, status.title], [tone, title]);
    assert.match(status.detail, detail);
  }
});
