import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { test } from 'node:test';
import { buildFramedRequest, FrameReader, type FrameResult } from '../../../src/platform/ssh/framing.js';

const NONCE = '0123456789abcdef';

test('an answer is found wherever the stream is cut, and the next one begins clean', () => {
  const script = String.raw`printf 'a\000\036\n\036ffffffff 0 \036\n'; echo "it's ü" >&2; exit 3`;
  const stream = execFileSync('sh', { input: buildFramedRequest(script, NONCE) });
  const response = { stdout: Buffer.from('a\0\x1e\n\x1effffffff 0 \x1e\n'), stderr: "it's ü", exitCode: 3 };
  const reader = new FrameReader();
  for (let cut = 0; cut < stream.length - 1; cut++) {
    reader.begin(NONCE);
    // The line end of the answer before comes only now.
    assert.equal(
      reader.push(Buffer.concat([Buffer.from(cut === 0 ? '' : '\n'), stream.subarray(0, cut)])).state,
      'pending',
    );
    assert.deepEqual(reader.push(stream.subarray(cut, -1)), { state: 'done', response }, `cut at ${cut}`);
  }
  reader.begin(NONCE);
  const results = [10, ...stream].map((byte) => reader.push(Buffer.of(byte)));
  assert.deepEqual(results.at(-2), { state: 'done', response });
});

test('what follows the marker must be a frame', () => {
  const cases: [string, FrameResult][] = [
    ['1000 \x1e', { state: 'invalid', reason: 'malformed frame' }],
    ['0 a*b\x1e', { state: 'invalid', reason: 'malformed frame' }],
    ['x'.repeat(5360), { state: 'pending' }],
    ['x'.repeat(5361), { state: 'invalid', reason: 'unterminated frame' }],
  ];
  for (const [text, expected] of cases) {
    const reader = new FrameReader();
    reader.begin(NONCE);
    assert.deepEqual(reader.push(Buffer.from(`\x1e${NONCE} ${text}`)), expected);
  }
  for (const nonce of ['abcdef0', 'a'.repeat(65), 'ABCDEF01']) {
    assert.throws(() => buildFramedRequest('true', nonce), /Invalid request nonce/);
  }
});
