import assert from 'node:assert/strict';
import { test } from 'node:test';
import { hourHeight } from '../../../../src/ui/tabs/dayView/timeline/hourHeight.js';
import { visibleTracks } from '../../../../src/ui/tabs/dayView/trackTable.js';
import { agentSession } from '../../../support/dayRows.js';
import { note, signal } from '../../../support/signals.js';
import { type DayParts, uiDay } from '../../../support/uiDay.js';

test('a day draws the tracks it has something for, and those that say why they are empty', () => {
  const cases: [DayParts, string][] = [
    [{}, 'aktiv fenster claude git dateien wlan'],
    [{ sessions: [agentSession('/a', '', { agent: 'copilot' })] }, 'aktiv fenster claude copilot git dateien wlan'],
    [
      { notes: [note()], signals: [signal({ type: 'ssh.session' })] },
      'aktiv notizen fenster claude git dateien wlan ssh',
    ],
  ];
  for (const [parts, tracks] of cases) {
    assert.equal(
      visibleTracks(uiDay('2026-09-16', parts))
        .map(({ id }) => id)
        .join(' '),
      tracks,
    );
  }
});

test('the height of an hour fits the window within its bounds', () => {
  const workingDay = (startMinutes: number, endMinutes: number) => ({ startMinutes, endMinutes });
  const cases: [Parameters<typeof hourHeight>, number][] = [
    [['auto', 560, workingDay(450, 1050), 1440], 56],
    [['auto', 500, workingDay(480, 1020), 1440], 55],
    [['auto', 900, workingDay(480, 720), 1440], 144],
    [['auto', 560, null, 1440], 26],
    [['day', 2400, null, 1440], 96],
    [['day', 1000, null, 1500], 40],
    [[300, 560, null, 1440], 240],
    [[20, 560, null, 1440], 26],
  ];
  for (const [args, height] of cases) assert.equal(hourHeight(...args), height, JSON.stringify(args));
});
