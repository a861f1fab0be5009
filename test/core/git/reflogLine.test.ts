import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  headBranch,
  headReflogEvent,
  parseReflogLine,
  remoteReflogEvent,
  stashReflogEvent,
} from '../../../src/core/git/reflogLine.js';

const OLD = 'a'.repeat(40);
const NEW = 'b'.repeat(40);
const WHO = 'Ada L <ada@example.com> 1757923200 +0100';

function entry(message: string) {
  const parsed = parseReflogLine(`${OLD} ${NEW} ${WHO}\t${message}`);
  assert.ok(parsed);
  return parsed;
}

test('a line is taken apart, or not taken at all', () => {
  assert.deepEqual(parseReflogLine(`${OLD} ${NEW} ${WHO}\tcheckout: moving from a to b to feature/login\r`), {
    oldSha: OLD,
    newSha: NEW,
    name: 'Ada L',
    email: 'ada@example.com',
    unixSeconds: 1757923200,
    tz: '+0100',
    message: 'checkout: moving from a to b to feature/login',
    kind: 'checkout',
    from: 'a to b',
    to: 'feature/login',
  });
  assert.equal(parseReflogLine(`${OLD} ${NEW}  <> 1 +0000`)?.message, '');
  const broken = [
    `${OLD.toUpperCase()} ${NEW} ${WHO}\tcommit: x`,
    `${OLD} ${NEW} Ada <ada@example.com> 1757923200 0100\tcommit: x`,
    `${OLD} ${NEW} Ada <ada@example.com> 1234567890123456 +0100\tcommit: x`,
    // No date reaches that far.
    `${OLD} ${NEW} Ada <ada@example.com> 8640000000001 +0100\tcommit: x`,
    '',
  ];
  for (const line of broken) assert.equal(parseReflogLine(line), null, line);
  assert.equal(parseReflogLine(`${OLD} ${'0'.repeat(40)} ${WHO}\tcommit: x`)?.kind, 'other');
  assert.equal(parseReflogLine(`${OLD} ${OLD} ${WHO}\tcommit: x`)?.kind, 'other');
});

test('the messages of git tell which moves made a commit and which are events', () => {
  const cases: readonly (readonly [string, boolean, string?])[] = [
    ['commit: fix', true],
    ['commit (initial): fix', true],
    ['commit (amend): fix', true],
    ["commit (merge): Merge branch 'main' into x", true, "merge||Merge branch 'main' into x"],
    ['commits of others', false],
    ['merge feat/x: Fast-forward', false, 'merge|feat/x|Fast-forward'],
    ["merge refs/heads/x: Merge made by the 'ort' strategy.", true, "merge|x|Merge made by the 'ort' strategy."],
    ['pull --progress origin: Fast-forward', false, 'pull|origin|Fast-forward'],
    ['pull: fast-forward', false, 'pull||fast-forward'],
    ['pull https://host.example/r main: Fast-forward', false],
    ["pull origin main: Merge made by the 'ort' strategy.", true, "pull|origin main|Merge made by the 'ort' strategy."],
    [`pull origin main (start): checkout ${NEW}`, false],
    ['pull --rebase (pick): fix (core): names', true],
    ['pull origin main (finish): returning to refs/heads/x', false, 'pull|origin main|returning to refs/heads/x'],
    ['rebase (start): checkout main', false],
    ['rebase (pick): fix', true],
    ['rebase -i (squash): fix', true],
    ['rebase (continue): fix', true],
    ['rebase: fast-forward', false],
    ["rebase (reset): 'branch-point'", false],
    ['rebase -i (finish): returning to refs/heads/x', false, 'rebase|x|'],
    ['rebase (finish): refs/heads/x onto 0123456789abcdef', false, 'rebase|x|onto 0123456789'],
    ['reset: moving to HEAD~1', false, 'reset|HEAD~1|'],
    ['reset: moving to HEAD', false],
    ['cherry-pick: fix the thing', true, 'cherry-pick||fix the thing'],
    ['revert: Revert "fix"', true],
    ['am: fix', true],
    ['clone: from /elsewhere', false],
  ];
  for (const [message, madeCommit, event] of cases) {
    const line = entry(message);
    assert.equal(line.kind === 'commits', madeCommit, message);
    const { kind, ref, detail } = headReflogEvent(line) ?? {};
    assert.equal(kind && `${kind}|${ref}|${detail}`, event, message);
  }
});

test('not only a checkout tells what HEAD is on', () => {
  const cases: readonly (readonly [string, string | undefined])[] = [
    ['checkout: moving from a to feat/x', 'feat/x'],
    ['Branch: renamed refs/heads/a to refs/heads/feat/x', 'feat/x'],
    ['rebase (finish): returning to refs/heads/feat/x', 'feat/x'],
    ['rebase -i (abort): returning to refs/heads/feat/x', 'feat/x'],
    ['rebase finished: returning to refs/heads/feat/x', 'feat/x'],
    ['pull --rebase https://host.example/r (finish): returning to refs/heads/feat/x', 'feat/x'],
    ['rebase: checkout feat/x', 'feat/x'],
    ['rebase: updating HEAD', ''],
    ['commit (initial): one', ''],
    ['rebase (pick): tell (finish): returning to refs/heads/feat/x', undefined],
    ['commit: one', undefined],
  ];
  for (const [message, branch] of cases) assert.equal(headBranch(entry(message)), branch, message);
});

test('stashes and pushes are events, fetches are not', () => {
  const long = 'x'.repeat(300);
  assert.deepEqual(stashReflogEvent(entry(`On main: ${long}`)), {
    kind: 'stash',
    ref: 'main',
    detail: long.slice(0, 200),
  });
  assert.equal(stashReflogEvent(entry('WIP on (no branch): 0123456 fix'))?.ref, '(no branch)');
  assert.equal(stashReflogEvent(entry('reset: moving to HEAD')), null);
  assert.deepEqual(remoteReflogEvent(entry('update by push'), 'origin/x'), {
    kind: 'push',
    ref: 'origin/x',
    detail: '',
  });
  assert.equal(remoteReflogEvent(entry('fetch origin: fast-forward'), 'origin/x'), null);
});
