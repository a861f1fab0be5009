import assert from 'node:assert/strict';
import { test } from 'node:test';
import { MAX_DAY_SIGNALS } from '../../../src/core/ipc/uiDay.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import type { SignalData, SignalType, StoredSignal } from '../../../src/shared/model/signals.js';
import { openWindow, runtimeOf } from './testWindow.js';

const DAY = { dayKey: '2026-07-01' };
const at = (hour: number, day = 1) => new Date(2026, 6, day, hour).getTime();

let lastId = 0;
function row(type: SignalType, beginMs: number, endMs: number, data: SignalData = {}, source?: string): StoredSignal {
  lastId += 1;
  return { id: `${source}${lastId}`, type, beginMs, endMs, data, ...(source !== undefined && { source }) };
}

test('a day is answered with everything on it, and told from an unchanged one by its version', async (t) => {
  const { ask, host, machine } = await openWindow(t, {
    config: { remote: { hosts: [{ id: 'build', sshAlias: 'build', label: 'Build server', enabled: false }] } },
  });
  const { store } = runtimeOf(host);
  store.upsertMany([
    row('window.active', at(9), at(10), { ProcessName: 'Code', WindowTitle: 'a.ts - shop - Visual Studio Code' }),
    row('wifi.connected', at(9), at(10), { SSID: 'office' }),
    row('ssh.session', at(11), at(12), { user: 'kim' }, 'build'),
    row('ssh.session', at(11), at(12), { user: 'kim' }, 'gone'),
  ]);
  const note = { id: 'n1', time: at(10), endMs: null, noEnd: false, text: 'Call', workspace: null };
  store.saveNote({ ...note, createdMs: 1, updatedMs: 2 });

  const day = await ask('tracker:day', DAY);
  assert.deepEqual([day.fromMs, day.toMs, day.truncated], [at(0), at(0, 2), false]);
  assert.deepEqual(
    day.signals.map(({ type }) => type),
    ['window.active', 'wifi.connected', 'ssh.session', 'ssh.session'],
  );
  assert.deepEqual(day.sources, [
    { id: 'local', label: 'Dieser Rechner' },
    { id: 'build', label: 'Build server' },
    { id: 'gone', label: 'gone' },
  ]);
  assert.deepEqual(day.notes, [{ ...note, updatedMs: 2 }]);
  assert.ok(day.dayContext.contexts.length > 0);
  assert.deepEqual(day.agentUsage?.byAgent.groupBy, ['agent']);

  machine.sleep(10);
  const again = await ask('tracker:day', DAY);
  assert.equal(again.nowMs, day.nowMs + 10_000);
  assert.deepEqual({ ...again, nowMs: day.nowMs }, day);
  store.deleteNote('n1');
  const changed = await ask('tracker:day', DAY);
  assert.notEqual(changed.version, day.version);
  setLanguage('de');
  assert.notEqual((await ask('tracker:day', DAY)).version, changed.version);
});

test('a day says when this system hides its windows', async (t) => {
  const { ask, machine } = await openWindow(t);
  machine.windowStatus = { status: 'unsupported' };
  assert.equal((await ask('tracker:day', DAY)).recordingSetup?.windows, 'unsupported');
});

test('a day without its usage is shown all the same, and computed again', async (t) => {
  const { ask, host } = await openWindow(t);
  const reports = t.mock.method(runtimeOf(host), 'agentUsageReports', () => {
    throw new Error('no');
  });
  const day = await ask('tracker:day', DAY);
  assert.deepEqual(['agentUsage' in day, 'version' in day], [false, false]);
  reports.mock.restore();
  assert.ok((await ask('tracker:day', DAY)).version);
});

test('a day with too many rows keeps its morning', async (t) => {
  const { ask, host } = await openWindow(t);
  const rows = Array.from({ length: MAX_DAY_SIGNALS }, (_, i) => row('user.active', at(8) + i, at(8) + i + 1));
  runtimeOf(host).store.upsertMany(rows);
  const whole = await ask('tracker:day', DAY);
  assert.deepEqual([whole.signals.length, whole.truncated], [MAX_DAY_SIGNALS, false]);
  runtimeOf(host).store.upsert(row('user.active', at(20), at(21)));
  const cut = await ask('tracker:day', DAY);
  assert.deepEqual([cut.signals.at(-1)?.id, cut.truncated], [rows.at(-1)?.id, true]);
});

test('a store that cannot be read is a sentence, except for a list that only helps', async (t) => {
  const { ask, host } = await openWindow(t);
  runtimeOf(host).store.close();
  await assert.rejects(ask('tracker:day', DAY), /^Error: The day could not be read: /);
  await assert.rejects(ask('tracker:active-days', { dayKeys: ['2026-07-01'] }), /^Error: The active time of the week/);
  assert.deepEqual(await ask('tracker:process-names'), []);
});

test('the week strip counts each day up to its midnight, and overlaps once', async (t) => {
  const { ask, host } = await openWindow(t);
  runtimeOf(host).store.upsertMany([
    row('user.active', at(22), at(1, 2)),
    row('user.active', at(23), at(24), {}, 'build'),
    row('user.active', at(8, 4), at(9, 4)),
  ]);
  const dayKeys = ['2026-07-04', '2026-07-01', '2026-07-02', '2026-07-01'];
  assert.deepEqual(await ask('tracker:active-days', { dayKeys }), [
    { dayKey: '2026-07-04', activeMs: 3_600_000 },
    { dayKey: '2026-07-01', activeMs: 7_200_000 },
    { dayKey: '2026-07-02', activeMs: 3_600_000 },
  ]);
});

test('the applications of today are listed by their time', async (t) => {
  const { ask, host } = await openWindow(t);
  const nowMs = Date.now();
  const begin = new Date(nowMs).setHours(0, 0, 0, 0);
  const window = (name: string, ms: number, redacted: boolean) =>
    row('window.active', begin, begin + ms, { ProcessName: name, redacted });
  runtimeOf(host).store.upsertMany([
    window('b', 5, true),
    window('A', 5, false),
    window('mail', 3, true),
    window('mail', 4, false),
  ]);
  assert.deepEqual(await ask('tracker:process-names'), [
    { name: 'mail', segments: 2, totalMs: 7, redacted: false },
    { name: 'A', segments: 1, totalMs: 5, redacted: false },
    { name: 'b', segments: 1, totalMs: 5, redacted: true },
  ]);
});

test('the usage of a selection and the topics of a day are computed on request', async (t) => {
  const { ask } = await openWindow(t);
  const range = { fromMs: at(8), toMs: at(9) };
  const report = await ask('tracker:agent-usage', { ranges: [range], groupBy: ['agent'] });
  assert.deepEqual([report.fromMs, report.toMs, report.groups], [range.fromMs, range.toMs, []]);
  assert.deepEqual((await ask('tracker:topic-blocks', DAY)).blocks, []);
  await assert.rejects(ask('tracker:topic-blocks', { dayKey: '2026-02-30' }), /This date does not exist/);
});
