import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { formatDuration, formatErrorChange, formatFields, formatHealth } from '../../../src/core/log/logFields.js';
import { formatLogEntry, TrackerLog } from '../../../src/core/log/processLog.js';
import { describeError, redactPaths } from '../../../src/core/log/redactPaths.js';
import { brokenAnswer } from '../../../src/core/providers/brokenAnswer.js';
import { firstFailure } from '../../../src/core/runtime/runAll.js';
import { localIsoTime } from '../../../src/shared/base/time.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import { tempFolder } from '../../support/tempFolder.js';

const AT_MS = Date.UTC(2025, 2, 14, 8, 5, 7, 42);

test('an entry is one line, and one indented line for each further one', () => {
  const entry = (message?: string) =>
    formatLogEntry({ atMs: AT_MS, offsetMinutes: 60, level: 'info', event: 'start', ...(message && { message }) });
  const head = '2025-03-14T09:05:07.042+01:00 INFO  start';
  assert.equal(entry(), `${head}\n`);
  assert.equal(entry(' \r\n \n'), `${head}\n`);
  assert.equal(entry('one \r\n\ntwo\n\n'), `${head} one\n    \n    two\n`);
  assert.equal(localIsoTime(AT_MS, -210), '2025-03-14T04:35:07.042-03:30');
  assert.match(localIsoTime(AT_MS, 0), /\+00:00$/);
});

test('the log starts anew when the next entry would pass the limit, and keeps one older generation', (t) => {
  const folder = tempFolder(t);
  const path = join(folder, 'tracker.log');
  const entryBytes = formatLogEntry({ atMs: AT_MS, level: 'info', event: 'a' }).length;
  const log = new TrackerLog({ path, maxBytes: 2 * entryBytes, clock: new FakeClock(AT_MS) });
  const events = (file: string) => readFileSync(join(folder, file), 'utf8').match(/\w+$/gm);
  for (const event of ['a', 'b', 'c', 'd', 'e']) {
    log.write('info', event);
  }
  assert.deepEqual(events('tracker.log'), ['e']);
  assert.deepEqual(events('tracker.1.log'), ['c', 'd']);
  log.write('info', 'larger than the limit', 'x'.repeat(100));
  new TrackerLog({ path, maxBytes: 2 * entryBytes }).write('info', 'f');
  assert.deepEqual(events('tracker.log'), ['f']);
  assert.equal(readdirSync(folder).length, 2);
});

test('a log that cannot be written takes nothing down', (t) => {
  new TrackerLog({ path: join(tempFolder(t), 'missing', 'tracker.log') }).write('error', 'lost');
});

test('paths leave a message, and what is no path stays', () => {
  const cases: [text: string, redacted: string, withBaseName: string][] = [
    ["open 'C:\\My Files\\a b.json' failed", "open '<path>' failed", "open '<path>/a b.json' failed"],
    ['at /home/me/my app/x.js:12:5', 'at <path>', 'at <path>/x.js:12:5'],
    ['C:\\Users\\me\\x.sqlite: fatal', '<path>: fatal', '<path>/x.sqlite: fatal'],
    ['(file:///opt/x/y.js:1:2)', '(<path>)', '(<path>/y.js:1:2)'],
    ['in \\\\server\\share\\x, or ~/notes.', 'in <path>, or <path>.', 'in <path>/x, or <path>/notes.'],
    [
      'see https://example.org/a/b and 1/2',
      'see https://example.org/a/b and 1/2',
      'see https://example.org/a/b and 1/2',
    ],
  ];
  for (const [text, redacted, withBaseName] of cases) {
    assert.equal(redactPaths(text), redacted);
    const kept = redactPaths(text, { keepBaseName: true });
    assert.equal(kept, withBaseName);
    assert.equal(redactPaths(kept, { keepBaseName: true }), kept);
  }
});

test('a home folder with blanks and an excerpt of a broken file leave no part of a path', () => {
  for (const home of ['/home/ana maria silva', 'C:\\Users\\ana maria silva']) {
    const file = `${home}${home.startsWith('/') ? '/.config/a.json' : '\\AppData\\a.json'}`;
    assert.equal(redactPaths(`at ${file}: no`, { home }), 'at <path>: no');
    assert.equal(redactPaths(`(kept as ${file})`, { home, keepBaseName: true }), '(kept as <path>/a.json)');
    assert.equal(redactPaths(`open '${home}'`, { home, keepBaseName: true }), "open '<path>/~'");
  }
  for (const text of ['["/srv/Miller Ltd",]', `["/srv/Miller Ltd",${' '.repeat(50)}]`]) {
    const failure = firstFailure([() => JSON.parse(text)]);
    assert.equal(redactPaths(String(failure?.error)), "SyntaxError: Unexpected token ']' is not valid JSON");
  }
});

test('anything that is thrown can be described', () => {
  const cyclic: Record<string, unknown> = {};
  cyclic['self'] = cyclic;
  assert.match(describeError(new TypeError('bad')), /^TypeError: bad\n {4}at /);
  assert.equal(describeError('/a/b'), 'non-Error value thrown: <path>/b');
  assert.equal(describeError({ code: 1 }), 'non-Error value thrown: {"code":1}');
  assert.equal(describeError(undefined), 'non-Error value thrown: undefined');
  assert.match(describeError(cyclic), /^non-Error value thrown: ./);
});

test('fields stay readable for a machine', () => {
  assert.equal(
    formatFields({ a: 'x y', b: null, c: undefined, d: '', e: 1.5, f: true }),
    'a="x y" b=- d="" e=1.5 f=true',
  );
  const durations: [number, string][] = [
    [-5, '0s'],
    [59_999, '59s'],
    [60_000, '1m00s'],
    [3_600_000, '1h00m'],
    [86_400_000, '1d00h'],
  ];
  for (const [ms, text] of durations) {
    assert.equal(formatDuration(ms), text);
  }
  assert.equal(
    formatHealth({
      rssBytes: 191_155_405,
      heapUsedBytes: 0,
      uptimeMs: 184_000,
      signalWrites: 7,
      windowPollAgeMs: null,
      state: 'recording',
      openErrors: [
        { collector: 'git', code: 'poll_failed' },
        { collector: 'store', code: 'backup_failed' },
      ],
    }),
    'rss=182.3MB heapUsed=0.0MB uptime=3m04s signalWrites=7 windowPollAge=never state=recording openErrors=git:poll_failed,store:backup_failed',
  );
});

test('an error interval is logged without the name of the repository', () => {
  const interval = { collector: 'git', code: 'poll_failed', beginMs: 0, endMs: 61_000, failureCount: 3 } as const;
  assert.deepEqual(formatErrorChange({ kind: 'opened', interval: { ...interval, detail: 'in /work/secret: gone' } }), {
    level: 'warn',
    event: 'collector.error',
    message: 'collector=git code=poll_failed: in <path>: gone',
  });
  assert.equal(
    formatErrorChange({ kind: 'closed', interval }).message,
    'collector=git code=poll_failed failures=3 lasted=1m01s',
  );
});

test('the answer of a helper program stays out of the log', () => {
  const detail = String(brokenAnswer('helper', 'unreadable answer', '{"title": "Salaries'));
  const interval = { collector: 'wifi', code: 'poll_failed', beginMs: 0, endMs: 0, failureCount: 1, detail } as const;
  assert.match(formatErrorChange({ kind: 'opened', interval }).message, /helper: unreadable answer$/);
});
