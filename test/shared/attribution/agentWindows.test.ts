import assert from 'node:assert/strict';
import { test } from 'node:test';
import { agentWindows, agentWorkspaceForSpan } from '../../../src/shared/attribution/agentWindows.js';
import { userActiveWindows } from '../../../src/shared/attribution/userActiveWindows.js';
import { at, span } from '../../support/at.js';
import { agentSession } from '../../support/dayRows.js';

test('the user is active before each prompt and a moment after it, never while the agent worked', () => {
  const cases: [prompts: string, turnEnds: string, expected: [string, number][]][] = [
    ['10:00', '', [['09:55-10:01', 1]]],
    ['10:00 10:04', '10:02', [['09:55-10:05', 2]]],
    [
      '10:00 10:10',
      '10:01',
      [
        ['09:55-10:01', 1],
        ['10:05-10:11', 1],
      ],
    ],
    ['10:09 10:00', '', [['09:55-10:10', 2]]],
    [
      '10:00 10:09:00.001',
      '',
      [
        ['09:55-10:01', 1],
        ['10:04:00.001-10:10:00.001', 1],
      ],
    ],
    // The agent was still working when the next prompt came.
    [
      '10:00 10:10',
      '10:12',
      [
        ['09:55-10:01', 1],
        ['10:10-10:11', 1],
      ],
    ],
    ['10:00 10:00', '', [['09:55-10:01', 2]]],
    ['', '', []],
  ];
  for (const [prompts, turnEnds, expected] of cases) {
    const session = { ...agentSession('', prompts), turnEnds: turnEnds.split(' ').filter(Boolean).map(at) };
    const windows = expected.map(([times, count]) => ({ ...span(times), prompts: count }));
    assert.deepEqual(userActiveWindows(session), windows, `${prompts} | ${turnEnds}`);
  }
  assert.deepEqual(userActiveWindows(undefined), []);
});

test('clamping keeps every prompt and comes before merging', () => {
  const session = agentSession('', '09:00 10:06');
  const options = { clampBeginMs: at('10:00'), clampEndMs: at('11:00') };
  assert.deepEqual(userActiveWindows(session, options), [{ ...span('10:00-10:07'), prompts: 2 }]);
});

test('a window of the agent belongs to the workspace in which the user was active longest meanwhile', () => {
  const windows = agentWindows([
    agentSession('C:\\src\\web', '10:30'),
    agentSession('C:\\src\\api\\.claude\\worktrees\\x', '10:00'),
    agentSession('', '10:10'),
    null,
  ]);
  assert.deepEqual(
    windows.map(({ workspace }) => workspace),
    ['api', 'web'],
  );
  const cases: [string, string][] = [
    ['09:58-10:27', 'api'],
    ['10:00-10:31', 'web'],
    ['10:31-10:31', 'web'],
    ['10:10-10:20', ''],
    ['10:20-10:20', ''],
  ];
  for (const [times, workspace] of cases) {
    const { beginMs, endMs } = span(times);
    assert.equal(agentWorkspaceForSpan(beginMs, endMs, windows), workspace, times);
  }
  assert.equal(agentWorkspaceForSpan(Number.NaN, at('10:00'), windows), '');
});
