import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseListFiles, parseRead, parseStat } from '../../../../src/core/remote/scripts/fileAnswers.js';

test('a garbled answer is an error and never data', () => {
  const cases: [() => unknown, RegExp][] = [
    [() => parseStat(Buffer.from('constructor\n')), /Unexpected answer from the remote machine: "constructor"/],
    [() => parseStat(Buffer.from('OK\nbig\t1.5\tf\n')), /Unexpected stat line/],
    [() => parseRead(Buffer.from('OK\nQU*D\n'), '/f', 3), /invalid base64/],
    [() => parseRead(Buffer.from('OK\nQUJ\n'), '/f', 3), /invalid base64/],
    [() => parseRead(Buffer.from('OK\nQUJD\n'), '/f', 2), /returned 3 bytes for a read of 2/],
  ];
  for (const [parse, message] of cases) assert.throws(parse, message);
});

test('a file that went meanwhile is missing, and a record of another shape is skipped alone', () => {
  assert.equal(parseStat(Buffer.from('OK\n')), null);
  const { entries } = parseListFiles(Buffer.from('OK\nf\t1\t-0.5\ta\0odd\0f\t1\tsoon\tb\0f\t1\t1\tcut'), '/');
  assert.deepEqual(entries, [{ path: '/a', relativePath: 'a', type: 'f', size: 1, mtimeMs: -500 }]);
});
