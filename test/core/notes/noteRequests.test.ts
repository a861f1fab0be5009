import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  validateNoteEndRequest,
  validateNoteSaveRequest,
  validateNoteUpdateRequest,
  validateNoteWindowHeight,
} from '../../../src/core/notes/noteRequests.js';
import type { ValidationResult } from '../../../src/shared/model/validation.js';

const NOW_MS = new Date(2026, 6, 6, 10).getTime();
const DAY_MS = 86_400_000;

/** The value, or the name of the refused field. */
const outcome = (result: ValidationResult<unknown>) => (result.ok ? result.value : result.error.field);

test('a save is refused for its first fault only', () => {
  const saved = { text: 'Call', times: { time: NOW_MS, endMs: null }, closeId: null, workspace: null, noEnd: false };
  const begin = NOW_MS - DAY_MS;
  const cases: [payload: unknown, expected: unknown][] = [
    [{}, saved],
    [{ text: ' Call\r\n', closeId: null, begin: null, workspace: null }, saved],
    [{ begin }, { ...saved, times: { time: begin, endMs: NOW_MS } }],
    [
      { noEnd: true, closeId: 'a' },
      { ...saved, noEnd: true, closeId: 'a' },
    ],
    [{ workspace: ' app' }, { ...saved, workspace: ' app' }],
    [{ text: ' ', at: -1 }, 'text'],
    [{ at: NOW_MS + 60_001, closeId: '' }, 'at'],
    [{ closeId: 'x'.repeat(101), begin: 'soon' }, 'closeId'],
    [{ closeId: 'a', begin: 'soon', noEnd: null }, 'begin'],
    [{ noEnd: null, begin: 'soon' }, 'noEnd'],
    [{ noEnd: true, begin: 'soon' }, 'noEnd'],
    [{ begin: begin - 1, workspace: '' }, 'begin'],
    [{ workspace: '' }, 'workspace'],
  ];
  for (const [fields, expected] of cases) {
    const payload = { text: 'Call', at: NOW_MS, ...(fields as object) };
    assert.deepEqual(outcome(validateNoteSaveRequest(payload, NOW_MS)), expected, JSON.stringify(fields));
  }
  for (const payload of [null, [], 'Call']) assert.equal(outcome(validateNoteSaveRequest(payload, NOW_MS)), 'note');
});

test('an end needs a note and a time that has come', () => {
  assert.deepEqual(outcome(validateNoteEndRequest({ id: 'a', at: NOW_MS }, NOW_MS)), { id: 'a', at: NOW_MS });
  assert.equal(outcome(validateNoteEndRequest({ id: 'a\tb', at: 0.5 }, NOW_MS)), 'id');
  assert.equal(outcome(validateNoteEndRequest({ id: 'a', at: 0.5 }, NOW_MS)), 'at');
});

test('an edit changes exactly the fields it names', () => {
  const cases: [patch: unknown, expected: unknown][] = [
    [{ endMs: null }, { endMs: null }],
    [
      { workspace: null, text: ' New ' },
      { text: 'New', workspace: null },
    ],
    [{}, 'patch'],
    [{ text: '', begin: 1 }, 'begin'],
    [{ noEnd: 1, endMs: 'now' }, 'endMs'],
  ];
  for (const [patch, expected] of cases) {
    const result = validateNoteUpdateRequest({ id: 'a', patch }, NOW_MS);
    assert.deepEqual(result.ok ? result.value.patch : result.error.field, expected, JSON.stringify(patch));
  }
});

test('the window gets a height it can have', () => {
  const cases: [asked: unknown, height: unknown][] = [
    [199.6, 200],
    [-5, 200],
    [412.5, 413],
    [1000, 760],
    [Number.NaN, 'height'],
    ['400', 'height'],
  ];
  for (const [asked, height] of cases) assert.equal(outcome(validateNoteWindowHeight(asked)), height);
});
