import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  briefMeetingCaptures,
  type MeetingInput,
  meetingSpansForDay,
  micSpans,
} from '../../../src/shared/attribution/meetings.js';
import type { StoredSignal } from '../../../src/shared/model/signals.js';
import { assertLinear } from '../../support/assertLinear.js';
import { at, span } from '../../support/at.js';
import { captureRow, windowRow } from '../../support/dayRows.js';

const DAY = { fromMs: 0, toMs: at('24:00') };

/** The calls as lines such as `10:00-10:30 besprechung:weekly`. */
function calls(signals: StoredSignal[], options: Partial<MeetingInput> = {}): string[] {
  const clock = (ms: number) => new Date(ms).toISOString().slice(11, 19).replace(/:00$/, '');
  return meetingSpansForDay({ signals, ...DAY, ...options }).map(
    ({ beginMs, endMs, key }) => `${clock(beginMs)}-${clock(endMs)} ${key}`,
  );
}

test('captures of one application at most two minutes apart are one call', () => {
  const teams = (...times: string[]) => calls(times.map((each) => captureRow(each, 'ms-teams')));
  assert.deepEqual(teams('10:00-10:10', '10:12-10:20'), ['10:00-10:20 besprechung:app:teams']);
  assert.equal(teams('10:00-10:10', '10:12:01-10:20').length, 2);
  assert.deepEqual(teams('10:00:00-10:00:15', '10:00:25-10:00:40'), ['10:00-10:00:40 besprechung:app:teams']);
});

test('a call shorter than half a minute is no meeting but is listed as brief', () => {
  const signals = [captureRow('10:00-10:00:29.999', 'MSTeams'), captureRow('11:00-11:00:30', 'MSTeams')];
  assert.deepEqual(calls(signals), ['11:00-11:00:30 besprechung:app:teams']);
  assert.deepEqual(briefMeetingCaptures({ signals, ...DAY }), [{ ...span('10:00-10:00:29.999'), app: 'Teams' }]);
  assert.deepEqual(
    micSpans({ signals, ...DAY }).map(({ meeting }) => meeting?.key),
    [undefined, 'besprechung:app:teams'],
  );
  // A range cuts what is shown of a call, not how long it was.
  assert.deepEqual(calls([captureRow('09:58-10:00:10', 'zoom')], { fromMs: at('10:00') }), [
    '10:00-10:00:10 besprechung:app:zoom',
  ]);
});

test('a call is named by the windows of its own application, whatever form of the name they carry', () => {
  const signals = [
    captureRow('10:00-10:30', 'MSTeams', { packageId: 'MSTeams_8wekyb3d8bbwe' }),
    windowRow('10:00-10:05', 'Microsoft Teams', 'Weekly | Microsoft Teams', { FileName: 'C:\\x\\ms-teams.exe' }),
    windowRow('10:05-10:08', 'Microsoft Teams', 'Chat | Microsoft Teams'),
    windowRow('10:08-10:30', 'Code', 'Weekly notes - Visual Studio Code'),
    windowRow('10:10-10:30', 'ms-teams', 'Secret | Microsoft Teams', { redacted: true }),
  ];
  assert.deepEqual(meetingSpansForDay({ signals, ...DAY }), [
    {
      ...span('10:00-10:30'),
      open: false,
      app: 'Teams',
      key: 'besprechung:weekly',
      label: 'Besprechung: Weekly',
      fullLabel: 'Besprechung: Weekly',
      titleSource: 'fenster',
      titles: [
        { title: 'Weekly | Microsoft Teams', ms: at('00:05') },
        { title: 'Chat | Microsoft Teams', ms: at('00:03') },
      ],
    },
  ]);
});

test('two meetings held back to back stay two only when windows name both', () => {
  const captures = [captureRow('14:00-14:59:50', 'ms-teams'), captureRow('15:00:08-15:30', 'ms-teams')];
  const first = windowRow('14:00-14:10', 'ms-teams', 'Weekly | Microsoft Teams');
  const second = windowRow('15:01-15:10', 'ms-teams', 'Review | Microsoft Teams');
  assert.deepEqual(calls([...captures, first, second]), [
    '14:00-14:59:50 besprechung:weekly',
    '15:00:08-15:30 besprechung:review',
  ]);
  assert.deepEqual(calls([...captures, first]), ['14:00-15:30 besprechung:weekly']);
});

test('who holds the microphone decides what kind of call it is', () => {
  const during = (process: string, ...windows: [string, string, string][]) =>
    calls([captureRow('10:00-10:10', process), ...windows.map((row) => windowRow(...row))]).map((line) =>
      line.replace('10:00-10:10 ', ''),
    );
  assert.deepEqual(during('chrome', ['10:00-10:10', 'chrome', 'News - Google Chrome']), ['webanruf']);
  assert.deepEqual(during('chrome', ['10:00-10:01', 'firefox', 'Meet - abc-defg - Mozilla Firefox']), [
    'besprechung:meet - abc-defg',
  ]);
  for (const [browser, tail] of [
    ['firefox-esr', '— Mozilla Firefox'],
    ['chromium', '- Chromium'],
    ['vivaldi-bin', '- Vivaldi'],
    ['brave', '- Brave'],
    ['Microsoft Edge', 'und 2 weitere Seiten - Persönlich – Microsoft\u200b Edge'],
    ['msedge', '- Zoom and 1 more page - Work - Microsoft\u200b Edge'],
  ] as const) {
    assert.deepEqual(during(browser, ['10:00-10:10', browser, `Meet - Retro ${tail}`]), ['besprechung:meet - retro']);
  }
  assert.deepEqual(during('chrome', ['10:00-10:10', 'chrome', '#zoom - Google Chrome']), ['besprechung']);
  assert.deepEqual(during('', ['10:00-10:10', 'zoom', 'Weekly - Zoom']), ['besprechung:weekly']);
  assert.deepEqual(during('', ['10:00-10:10', 'Code', 'a.ts']), ['besprechung']);
  assert.deepEqual(during('redacted'), []);
  assert.deepEqual(during('Dictation'), []);
  assert.deepEqual(
    during(
      'slack',
      ['10:00-10:07', 'slack', 'Support - Acme - Slack'],
      ['10:07-10:08', 'slack', '#ops - Acme - Slack🎤'],
    ),
    ['besprechung:huddle:#ops'],
  );
  assert.deepEqual(
    during(
      'slack',
      ['10:00-10:07', 'slack', 'Support - Acme - Slack'],
      ['10:07-10:08', 'slack', 'Huddle in #dev - Acme - Slack'],
    ),
    ['besprechung:huddle:#dev'],
  );
});

test('a running call ends now, and without a now it is left out', () => {
  const signals = [{ ...captureRow('10:00-10:00', 'zoom'), endMs: null }];
  assert.deepEqual(calls(signals, { nowMs: at('10:20') }), ['10:00-10:20 besprechung:app:zoom']);
  assert.equal(micSpans({ signals, ...DAY, nowMs: at('10:20') })[0]?.open, true);
  assert.deepEqual(calls(signals), []);
});

test('a call in thousands of pieces takes linear time, and still ends where another name begins', async () => {
  const pieces = (row: StoredSignal, count: number, stepMs: number) =>
    Array.from({ length: count }, (_, i) => ({ ...row, beginMs: i * stepMs, endMs: (i + 0.5) * stepMs }));
  const signals = [
    ...pieces(captureRow('00:00-00:01', 'zoom'), 12_000, 3000),
    ...pieces(windowRow('00:00-00:01', 'zoom', 'Weekly - Zoom'), 24_000, 1500),
    captureRow('10:00-10:30', 'zoom'),
    windowRow('10:00-10:30', 'zoom', 'Retro - Zoom'),
  ];
  assert.deepEqual(await assertLinear(() => calls(signals)), [
    '00:00-09:59:58 besprechung:weekly',
    '10:00-10:30 besprechung:retro',
  ]);
});
