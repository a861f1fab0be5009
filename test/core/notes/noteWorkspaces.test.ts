import assert from 'node:assert/strict';
import { test } from 'node:test';
import { backAtMs } from '../../../src/core/notes/noteContext.js';
import { noteWorkspaces } from '../../../src/core/notes/noteWorkspaces.js';
import type { StoredSignal } from '../../../src/shared/model/signals.js';
import { at, span } from '../../support/at.js';
import { windowRow } from '../../support/dayRows.js';
import { signal } from '../../support/signals.js';

process.env['TZ'] = 'UTC';

const code = (times: string, workspace: string) => windowRow(times, 'Code', `a.ts - ${workspace} - Visual Studio Code`);

function offered(signals: readonly StoredSignal[], now: string) {
  const { workspaces, foreground } = noteWorkspaces({
    fromMs: 0,
    toMs: at(now) + 1,
    nowMs: at(now),
    signals,
    sessions: [],
  });
  return {
    labels: workspaces.map(({ label, minutes }) => `${label} ${minutes}`),
    inFront: workspaces.find(({ key }) => key === foreground)?.label ?? null,
  };
}

test('the six most used contexts are offered, and the one in front whatever its time', () => {
  const day = [
    code('08:00-08:50', 'orders'),
    code('08:50-09:30', 'billing'),
    code('09:30-10:00', 'search'),
    code('10:00-10:20', 'export'),
    code('10:20-10:40', 'archive'),
    code('10:40-10:50', 'profile'),
    code('10:50-10:55', 'reports'),
  ];
  const mostUsed = ['orders 50', 'billing 40', 'search 30', 'archive 20', 'export 20'];
  assert.deepEqual(offered(day, '10:55'), { labels: [...mostUsed, 'reports 5'], inFront: 'reports' });
  assert.deepEqual(offered(day, '11:11'), { labels: [...mostUsed, 'profile 10'], inFront: null });
});

test('a glance at the mail does not hide what was in front before it', () => {
  const day = [code('08:00-09:00', 'orders'), windowRow('09:00-09:10', 'Microsoft Outlook', 'Inbox - Outlook')];
  assert.deepEqual(offered(day, '09:10'), { labels: ['orders 60'], inFront: 'orders' });
});

test('a meeting whose name no note can carry is not offered', () => {
  const meeting = (name: string) => windowRow('08:00-09:00', 'ms-teams', `${name} | Besprechung | Microsoft Teams`);
  assert.equal(offered([meeting('Planning')], '09:00').labels.length, 1);
  assert.deepEqual(offered([meeting('Planning '.repeat(30))], '09:00'), { labels: [], inFront: null });
});

test('the user came back after the last break of the day', () => {
  const cases: [presence: string[], now: string, back: string | null][] = [
    [['08:00-12:00', '12:30-14:00'], '14:00', '12:30'],
    [['08:00-10:00', '10:20-12:00', '12:00:50-14:00'], '14:00', '10:20'],
    [['08:00-12:00', '12:14-14:00'], '14:00', null],
    [['08:00-12:00', '12:30-14:00'], '14:15', null],
    [[], '14:00', null],
  ];
  for (const [presence, now, back] of cases) {
    const signals = presence.map((times) => signal({ type: 'user.active', ...span(times) }));
    assert.equal(backAtMs(signals, at(now)), back && at(back), presence.join());
  }
});
