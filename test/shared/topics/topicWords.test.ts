import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  cleanWindowTitle,
  identityWordSet,
  windowAppName,
  wordsOfFactory,
} from '../../../src/shared/topics/topicWords.js';

test('a window title loses what the browser and the account append to it', () => {
  const cases: [string, string][] = [
    ['Invoice - Google Chrome', 'Invoice'],
    ['Invoice - Work - Google Chrome', 'Invoice'],
    ['Invoice - Persönlich', 'Invoice'],
    ['Invoice  -  profile 12', 'Invoice'],
    ['Invoice - Profile12', 'Invoice - Profile12'],
    ['Homework', 'Homework'],
    ['Invoice and 3 more pages - Personal', 'Invoice'],
    ['Invoice und 3 weitere Registerkarten', 'Invoice'],
    ['Invoice and 3 more', 'Invoice and 3 more'],
    ['Inbox - kim@example.com - Work', 'Inbox'],
    ['Inbox - Work - kim@example.com', 'Inbox - Work'],
    ['Inbox | kim@example.com', 'Inbox'],
    ['Inbox - kim-lee@example.com', 'Inbox - kim-lee@example.com'],
    ['Mail to kim@example.com', 'Mail to kim@example.com'],
    ['\u200bInvoice\u200b - Google\u200b Chrome', 'Invoice'],
    ['Google Chrome', 'Google Chrome'],
    ['  ', ''],
  ];
  for (const [title, cleaned] of cases) assert.equal(cleanWindowTitle(title, 'chrome'), cleaned, title);
  assert.equal(cleanWindowTitle(undefined, null), '');
  assert.equal(windowAppName('Code.EXE'), 'Code');
});

test('the words of a text are distinct and never the user’s own name', () => {
  const identity = identityWordSet(['BlueHarbor', 'Kim Lee', 7]);
  assert.deepEqual([...identity].sort(), ['blue', 'blueharbor', 'harbor', 'kim', 'lee']);
  const wordsOf = wordsOfFactory(identity);
  assert.deepEqual(wordsOf('Invoice for Kim: blueharbor invoice export, 2026'), ['invoice', 'export']);
  assert.deepEqual(wordsOf(undefined), []);
});
