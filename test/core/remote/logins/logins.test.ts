import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import {
  buildLoginSessionsScript,
  parseLastOutput,
  parseLoginSessionsAnswer,
  parseWhoOutput,
} from '../../../../src/core/remote/logins/loginRecords.js';
import {
  type ApplyLoginsOptions,
  applyLoginSessions,
  sessionsToRecord,
} from '../../../../src/core/remote/logins/loginRows.js';
import { MemoryStore } from '../../../../src/core/store/memoryStore.js';
import { HOUR_MS, MINUTE_MS } from '../../../../src/shared/base/time.js';
import { RemoteMachine } from '../../../support/remoteMachine.js';

const MIDNIGHT_MS = Date.UTC(2026, 6, 6);
const at = (hour: number) => new Date(MIDNIGHT_MS + hour * HOUR_MS).toISOString().replace('.000Z', '+00:00');
const record = (tty: number, hour: number, end = '  still logged in') => `k pts/${tty} 10.0.0.2 ${at(hour)} ${end}`;
const who = (tty: number, hour: number) => `k pts/${tty} Jul  6 0${hour}:00 (10.0.0.2)`;

test('every way in which the tools end a session is read', () => {
  const cases: [rest: string, minutes: number | null, reason: string | null][] = [
    ['2026-07-06T02:00:00+02:00   still logged in', null, null],
    ['2026-07-06T02:00:00+0200 - still logged in\r', null, null],
    ['2026-07-06T00:00:00,000Z   gone - no logout', null, 'gone'],
    [`${at(0)} - ${at(1)}  (01:00)`, 60, 'logout'],
    [`${at(0)} - ${at(-1)}  (-01:00)`, 0, 'logout'],
    [`${at(0)} - crash (1+02:03)`, 26 * 60 + 3, 'crash'],
    [`${at(0)} - down`, 0, 'down'],
  ];
  for (const [rest, minutes, endReason] of cases) {
    const endMs = minutes === null ? null : MIDNIGHT_MS + minutes * MINUTE_MS;
    assert.deepEqual(parseLastOutput(`reboot ~ 6.1 ${rest}\nk  pts/1  laptop  ${rest}\n\nwtmp begins ${at(0)}`), [
      { user: 'k', tty: 'pts/1', from: 'laptop', beginMs: MIDNIGHT_MS, endMs, endReason },
    ]);
  }
});

test('each form of a line of `who` is read, and a time without a year lies in the past', () => {
  const lines = [
    'k pts/1 Dec 31 23:50 (a)',
    'k pts/2 Jan  1 00:40',
    'k pts/3 2025-06-01 12:00 (tmux(1).%0)',
    'k pts/4 Foo  1 00:00',
    'kim      sshd         Dec 27 04:47 (127.0.0.1)',
    'kim      sshd pts/0   Dec 27 04:47 (127.0.0.1)',
  ];
  assert.deepEqual(
    parseWhoOutput(lines.join('\n'), 60, Date.UTC(2025, 11, 31, 23, 30)).map(({ tty, beginMs, from }) => [
      tty,
      new Date(beginMs).toISOString(),
      from,
    ]),
    [
      ['pts/1', '2025-12-31T22:50:00.000Z', 'a'],
      ['pts/2', '2025-12-31T23:40:00.000Z', ''],
      ['pts/3', '2025-06-01T11:00:00.000Z', 'tmux(1).%0'],
      ['sshd', '2025-12-27T03:47:00.000Z', '127.0.0.1'],
      ['pts/0', '2025-12-27T03:47:00.000Z', '127.0.0.1'],
    ],
  );
});

test('a login keeps its row while it is open, across a new file of records, until it is over', async (t) => {
  const poll = polling(t);
  const others = ['k pts/7 :0', 'k pts/8 tmux(1).%0', 'k tty1', 'k ssh 10.0.0.2', 'eve pts/9 10.0.0.3'];
  const records = [record(3, 3), record(2, 2), record(1, 1), ...others.map((each) => `${each} ${at(1)} - crash`)];
  assert.deepEqual(await poll(4, records, [who(1, 1), who(2, 2)]), ['1-4 null', '2-4 null', '3-3 gone']);
  assert.deepEqual(await poll(5, [], [who(1, 1), who(2, 2)]), ['1-5 null', '2-5 null', '3-3 gone']);
  assert.deepEqual(await poll(7, [record(2, 6)], [who(1, 1), who(2, 6)]), [
    '1-7 null',
    '2-5 gone',
    '3-3 gone',
    '6-7 null',
  ]);
  assert.deepEqual(await poll(9, [record(2, 6, `- ${at(8)}`)], []), ['1-7 gone', '2-5 gone', '3-3 gone', '6-8 logout']);
});

test('a list that is cut closes nothing older than itself, also with a line that is not understood', async (t) => {
  const poll = polling(t, 2);
  await poll(2, [record(1, 1)], [who(1, 1)]);
  assert.deepEqual(await poll(5, [record(2, 3, `- ${at(4)}`), 'an odd line'], []), ['1-2 null', '3-4 logout']);
});

test('nothing is recorded from before the start or from a range that was deleted', async (t) => {
  const records = [record(3, 5, `- ${at(6)}`), record(2, 1), record(1, 1, `- ${at(2)}`)];
  const sinceMs = MIDNIGHT_MS + 2 * HOUR_MS;
  assert.deepEqual(await polling(t)(8, records, [who(2, 1)], { sinceMs }), ['2-8 null', '5-6 logout']);
  const deleted = [{ fromMs: MIDNIGHT_MS + 4 * HOUR_MS, untilMs: MIDNIGHT_MS + 7 * HOUR_MS }];
  assert.deepEqual(await polling(t)(8, records, [who(2, 1)], { deleted }), ['1-2 logout', '7-8 null']);
});

test('a tool that fails leaves the question to the next one', async (t) => {
  const machine = RemoteMachine.of(t);
  const shell = machine.shell();
  const via = async () => {
    const { stdout } = await shell.exec(buildLoginSessionsScript({ limit: 5 }));
    return sessionsToRecord(parseLoginSessionsAnswer(stdout)).via;
  };
  machine.tool('last', 'exit 1');
  machine.tool('wtmpdb', 'true');
  assert.equal(await via(), 'wtmpdb');
  machine.tool('wtmpdb', 'exit 1');
  assert.equal(await via(), 'who');
});

/** Polls a machine whose tools print these lines at this hour; answers the rows as `begin-end reason` in hours. */
function polling(t: TestContext, limit = 100) {
  const machine = RemoteMachine.of(t);
  const shell = machine.shell();
  const store = new MemoryStore();
  machine.tool('id', 'echo k');
  return async (hour: number, records: string[], open: string[], options: Partial<ApplyLoginsOptions> = {}) => {
    const nowMs = MIDNIGHT_MS + hour * HOUR_MS;
    machine.setTime(nowMs);
    machine.tool('last', `echo '${records.join('\n')}\n\nwtmp begins ${at(0)}'`);
    machine.tool('who', `echo '${open.join('\n')}'`);
    const answer = parseLoginSessionsAnswer((await shell.exec(buildLoginSessionsScript({ limit }))).stdout);
    const { sessions, via, loggedIn } = sessionsToRecord(answer);
    const all = { nowMs, sinceMs: 0, complete: answer.recordCount < limit, loggedIn, ...options };
    applyLoginSessions(store, sessions, via, all);
    assert.equal(applyLoginSessions(store, sessions, via, all).written, 0);
    const hours = (ms: number | null) => (Number(ms) - MIDNIGHT_MS) / HOUR_MS;
    return store
      .queryRange({ fromMs: 0, toMs: 2 * MIDNIGHT_MS })
      .map(({ beginMs, endMs, data }) => `${hours(beginMs)}-${hours(endMs)} ${data['endReason']}`);
  };
}
