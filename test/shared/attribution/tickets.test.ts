import assert from 'node:assert/strict';
import { test } from 'node:test';
import { extractTickets } from '../../../src/shared/attribution/tickets.js';

test('only a number behind a marker is a ticket', () => {
  const cases: [string, string[]][] = [
    ['Fix #6015 and #6015 again', ['6015']],
    ['refs #123', []],
    ['#1234567', []],
    ['#12345678 #5555', ['5555']],
    ['feat/2026.11', []],
    ['release/2026', ['2026']],
    ['Feature-12345: login', ['12345']],
    ['task-0042x', ['0042']],
    ['WI 6015, wi#6016, Workitem: 6017, workitem6018', ['6015', '6016', '6017', '6018']],
    ['Kiwi 6015, prefix/6016', ['6015', '6016']],
    ['Work on 2026', []],
    [`wi${' '.repeat(200_000)}x`, []],
  ];
  for (const [text, expected] of cases) assert.deepEqual(extractTickets([text]), expected, text.slice(0, 80));
});

test('tickets keep the order of the texts and are cut to the most wanted', () => {
  const texts = ['#1001 #1002', null, '', '#1001 #1003', '#1004 #1005 #1006 #1007'];
  assert.deepEqual(extractTickets(texts), ['1001', '1002', '1003', '1004', '1005', '1006']);
  assert.deepEqual(extractTickets(texts, 1), ['1001']);
  assert.deepEqual(extractTickets(texts, -1), []);
});
