import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  agentBlockId,
  gitCheckoutId,
  openIntervalId,
  sha1Hex,
  sshSessionId,
  trackerErrorId,
} from '../../../src/core/model/signalIds.js';

test('the ids of stored rows never change', () => {
  const a = '86f7e437faa5a7fce15d1ddcb9eaeaea377667b8';
  assert.equal(sha1Hex('a'), a);
  assert.equal(openIntervalId('computer.active', 5000), 'computer.active:5000');
  assert.equal(agentBlockId('claude-code', 'a', 5), `agent-block:${a}:5`);
  assert.equal(agentBlockId('codex', 'a', 5), `agent-block:codex:${a}:5`);
  assert.equal(gitCheckoutId('a', 7, 'a'), `git-checkout:${a}:7:${a}`);
  assert.equal(sshSessionId('a', 'b', 1.5), `ssh-session:${sha1Hex('a\nb')}:2`);
  assert.notEqual(trackerErrorId('a', 'b c', 1), trackerErrorId('a b', 'c', 1));
});
