import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseIsoInstant, parseNames, parseRange } from '../../../src/core/http/queryParameters.js';

test('an instant is accepted in one form, with its offset', () => {
  const cases: [text: string, instant: string | null][] = [
    ['2026-10-20T08:15:00+02:00', '2026-10-20T06:15:00.000Z'],
    ['2026-10-20t08:15z', '2026-10-20T08:15:00.000Z'],
    ['2026-10-20T08:15:00.123456789Z', '2026-10-20T08:15:00.123Z'],
    ['2026-10-20T08:15:00.1234567890Z', null],
    ['2026-10-20T08:15:00', null],
    ['2026-10-20T08:15:00 02:00', null],
    ['2026-10-20', null],
    ['2026-13-20T08:15:00Z', null],
    ['2026-10-20T08:60:00Z', null],
    [' 2026-10-20T08:15:00Z', null],
  ];
  for (const [text, instant] of cases) {
    const atMs = parseIsoInstant(text);
    assert.equal(atMs === null ? null : new Date(atMs).toISOString(), instant, text);
  }
});

test('a range runs forwards, for 62 days at most', () => {
  const cases: [query: string, message: RegExp | null][] = [
    ['from=2026-10-20T00:00%2B02:00&to=2026-12-21T00:00%2B02:00&from=never', null],
    ['from=2026-10-20T00:00Z&to=2026-12-21T00:00:00.001Z', /longer than 62 days/],
    ['from=2026-10-20T00:00Z&to=2026-10-20T00:00Z', /from must be earlier than to/],
    ['from=2026-10-20T00:00+02:00&to=2026-10-21T00:00Z', /ISO 8601/],
    ['from=2026-10-20T00:00Z', /ISO 8601/],
  ];
  for (const [query, message] of cases) {
    const range = parseRange(new URLSearchParams(query));
    if (message === null) assert.ok(range.ok, query);
    else assert.match(JSON.stringify(range), message);
  }
});

test('a list names each thing once, and never nothing', () => {
  const list = { parameter: 'include', names: ['a', 'b'], errorCode: 'x', unknownName: 'unknown', noName: 'none' };
  const cases: [query: string, result: unknown][] = [
    ['', null],
    ['include=b,+a,,b', ['b', 'a']],
    ['include=', 'none'],
    ['include=,', 'none'],
    ['include=a,A', 'unknown'],
  ];
  for (const [query, result] of cases) {
    const names = parseNames(new URLSearchParams(query), list);
    assert.deepEqual(names.ok ? names.value : Object(names.refusal.body).error.message, result, query);
  }
});
