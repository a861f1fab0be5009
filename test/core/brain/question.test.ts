import assert from 'node:assert/strict';
import { test } from 'node:test';
import { dayFacts } from '../../../src/core/brain/dayFacts.js';
import { askPeriod, rangeFacts } from '../../../src/core/brain/question.js';
import type { RecordedDay } from '../../../src/core/brain/recordedDay.js';
import type { StoredSignal } from '../../../src/shared/model/signals.js';
import { at, span } from '../../support/at.js';
import { agentSession, captureRow, commitRow, fileRow, windowRow } from '../../support/dayRows.js';
import { signal } from '../../support/signals.js';

// The rows of the test support lie on the first day of the epoch.
process.env['TZ'] = 'UTC';

function day(signals: readonly StoredSignal[], fields: Partial<RecordedDay> = {}): RecordedDay {
  const byBegin = signals.toSorted((a, b) => a.beginMs - b.beginMs);
  return { dayStartMs: 0, signals: byBegin, sessions: [], repos: [], nowMs: at('30:00'), ...fields };
}

test('the facts of a day name what happened on it, and nothing that was redacted', async () => {
  const commit = commitRow('09:10', '/home/kim/shop', 'Fix rounding\r\n\r\nThe cent');
  const signals = [
    signal({ type: 'user.active', ...span('09:00-09:30') }),
    signal({ type: 'user.active', ...span('23:29-24:20') }),
    { ...windowRow('00:00-00:05', 'editor', 'late'), beginMs: -at('00:10') },
    windowRow('09:00-09:04', 'editor', 'cart.ts'),
    windowRow('09:05-09:09', 'editor', 'cart.ts'),
    windowRow('09:10-09:30', 'bank', '', { redacted: true }),
    { ...commit, data: { ...commit.data, branch: 'main' } },
    commitRow('24:10', '/home/kim/shop', 'Tomorrow'),
    { ...fileRow('00:00-00:00', '/home/kim/shop/yesterday.ts'), beginMs: -at('00:05') },
    fileRow('09:00-09:05', '\\home\\kim\\Shop\\src\\Cart.ts'),
    fileRow('09:05-09:10', '/home/kim/shop/src/cart.ts'),
    fileRow('10:00-10:05', '/tmp/list.txt'),
    fileRow('10:00-10:05', ''),
    signal({
      type: 'file.changed',
      ...span('10:05-10:10'),
      data: { FilePath: '/home/kim/shop', burst: true, count: 90 },
    }),
    signal({ type: 'file.changed', ...span('10:05-10:10'), data: { FilePath: '/secret', redacted: true } }),
    captureRow('12:00-12:00:50', 'phone'),
    { ...captureRow('00:00-00:03', ''), beginMs: -at('00:02') },
  ];
  const blocks = ['09:10-10:25', '11:00-11:40', '25:00-26:00'].map((times) => ({ ...span(times), promptCount: 7 }));
  const sessions = [agentSession('/home/kim/shop', '', { agent: 'codex', title: 'Round', blocks })];
  const facts = (await dayFacts(day(signals, { sessions, cutAtMs: at('23:40') }))).join('\n');
  const [sections, timeline] = facts.split('\nTimeline of what spoke for which context (15-minute stretches):\n');
  assert.equal(
    sections,
    `## 1970-01-01 (Thursday)
(What was recorded from 23:40 on was left out: too many rows.)
Active at the computer: 1 h 1 min, from 09:00 to 00:00.
Windows in focus (longest first, top 2 of 2):
- 8 min editor: cart.ts (first at 09:00)
- 5 min editor: late (first at 23:50)
Commits:
- 09:10 shop (main): Fix rounding
Changed files (most changes first):
- 2 changes shop: src/Cart.ts (09:00-09:10)
- 1 change /tmp/list.txt (10:00-10:05)
Collective changes without file names (a build, an install):
- 90 changes in shop
- 1 changes in an unknown folder
Agent sessions:
- 09:10-10:25, 11:00-11:40 codex in shop: "Round" (14 prompts)
Microphone use (calls, but also dictation, recordings and noise filters):
- 23:58 3 min microphone in use by an application`,
  );
  assert.match(timeline ?? '', /^09:00-09:15 present 15 min: shop \[repository\], "round" \[title\]/m);
});

test('a long period is told in brief, and no day is read after the limit or a cancel', async () => {
  const days = askPeriod('1970-01-08', '1970-01-01');
  assert.ok(Array.isArray(days));
  const read: number[] = [];
  const reader = (message: string) => async (dayStartMs: number) => {
    read.push(dayStartMs);
    const commits = Array.from({ length: 16 }, () => ({ ...commitRow('0', '/a', message), beginMs: dayStartMs }));
    return day([...commits, signal({ type: 'user.active', beginMs: dayStartMs })], { dayStartMs });
  };
  const brief = await rangeFacts(days, reader('x'));
  assert.equal(brief.match(/\(1 more commits left out\)/g)?.length, 8);
  assert.doesNotMatch(brief, /Timeline/);

  read.length = 0;
  assert.match(
    await rangeFacts(days, reader('x'.repeat(900))),
    /\n\n\(The facts of 4 more days were left out: too long\.\)$/,
  );
  await assert.rejects(rangeFacts(days, reader(''), AbortSignal.abort()), { problem: 'cancelled' });
  assert.equal(read.length, 5);
});
