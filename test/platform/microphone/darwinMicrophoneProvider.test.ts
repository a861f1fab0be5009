import assert from 'node:assert/strict';
import { test } from 'node:test';
import { DarwinMicrophoneProvider } from '../../../src/platform/microphone/darwinMicrophoneProvider.js';
import { toolFolder } from '../../support/standIn.js';

test('a running input device is one application without a name', async (t) => {
  const tools = toolFolder(t);
  const provider = new DarwinMicrophoneProvider({ resourcesPath: tools.path });
  for (const [output, expected] of [
    ['1\n', [{ processName: '' }]],
    ['0\n', []],
    ['', []],
  ] as const) {
    tools.answer('mic-helper', output);
    assert.deepEqual(await provider.listCapturing(), expected);
  }
  const withoutHelper = new DarwinMicrophoneProvider({});
  assert.deepEqual(await withoutHelper.listCapturing(), []);
  assert.equal(withoutHelper.status().status, 'unsupported');
});
