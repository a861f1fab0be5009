import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { test } from 'node:test';
import type { JsonRecord } from '../../../src/core/agents/parseHelpers.js';
import { ClaudeHistoryParser } from '../../../src/core/taskboard/history/claudeHistoryParser.js';
import { CodexHistoryParser } from '../../../src/core/taskboard/history/codexHistoryParser.js';
import { MINUTE_MS } from '../../../src/shared/base/time.js';
import { claude, codex, parse, START_MS, stateOf } from './records.js';

/** What a session reads as after 5, 6 and 61 minutes of silence; the last one named holds from then on. */
type Case = readonly [name: string, records: readonly JsonRecord[], ...states: string[]];

function check(makeParser: () => ClaudeHistoryParser | CodexHistoryParser, cases: readonly Case[]): void {
  for (const [name, records, ...states] of cases) {
    const after = parse(makeParser(), records);
    assert.deepEqual(
      [5, 6, 61].map((minutes) => stateOf(after(minutes * MINUTE_MS))),
      [0, 1, 2].map((index) => states[index] ?? states.at(-1)),
      name,
    );
  }
}

const { user, says, calls, result } = claude;
const ASKED = user('Round the invoices');
const DONE = says('Done.', 'end_turn');
const COMMAND = user('<command-name>/init</command-name>');
const NOTIFICATION = '<task-notification><task-id>job1</task-id></task-notification>';
const CUT = [
  ASKED,
  calls('1', 'Bash'),
  result('1', '[Tool call interrupted]'),
  says('No response requested.', 'end_turn', '<synthetic>'),
];
const QUESTION = calls('1', 'AskUserQuestion', { questions: [{ question: 'Which?' }] });
const AHEAD = { timestamp: START_MS + 120 * MINUTE_MS };
const JOB = [
  ASKED,
  calls('1', 'mcp__ccd_turn__update_plan', { items: [{ content: 'Review', status: 'pending' }] }),
  calls('2', 'Bash', { description: 'Poll' }),
  result('2', 'ok', { backgroundTaskId: 'job1' }),
];
const FINISHED = 'idle completed finished';
const UNANSWERED = 'idle cutOff unanswered';
const STOPPED = 'idle interrupted interrupted';
const WAITING = 'running completed waiting';

test('a Claude Code session is in the state that its records and its silence say', () => {
  check(
    () => new ClaudeHistoryParser(),
    [
      ['a title alone', [{ type: 'custom-title', customTitle: 'x' }], 'unknown'],
      ['a message', [ASKED], 'running request', UNANSWERED],
      ['words', [ASKED, says('Looking')], 'running', 'unknown'],
      ['an open call', [ASKED, calls('1', 'Bash')], 'running command', 'running command', 'unknown command'],
      ['an answer', [ASKED, DONE], FINISHED],
      [
        "a subagent's answer",
        [ASKED, calls('1', 'Task'), { ...DONE, isSidechain: true }],
        'running tool',
        'running tool',
        'unknown tool',
      ],
      ['a question', [ASKED, QUESTION], 'attention ask Which?'],
      ['an answered question', [ASKED, QUESTION, result('1')], 'running toolDone', 'unknown toolDone'],
      ['a plan', [ASKED, calls('1', 'ExitPlanMode')], 'attention approval'],
      ['a closing question', [ASKED, calls('1', 'x__wrap_up', { ask: 'Ship?' }), DONE, DONE], `${FINISHED} Ship?`],
      ['a command', [ASKED, DONE, COMMAND], FINISHED, UNANSWERED],
      ['a local command', [ASKED, DONE, COMMAND, { type: 'system', subtype: 'local_command' }], FINISHED],
      ['a stopped command', [DONE, COMMAND, user('[Request interrupted by user]')], STOPPED],
      ['a hook', [ASKED, DONE, { type: 'system', subtype: 'stop_hook_summary', stopReason: 'interrupt' }], FINISHED],
      ['a digest', [ASKED, DONE, user('So far', { isCompactSummary: true })], FINISHED],
      ['a closed app', [...CUT, user(NOTIFICATION)], 'idle cutOff cutOff'],
      ['a resumed turn', [...CUT, says('Going on')], 'running', 'unknown'],
      ['a job of its own', [...JOB, DONE], WAITING, WAITING, FINISHED],
      ['a reported job', [...JOB, DONE, { type: 'queue-operation', content: NOTIFICATION }], WAITING, FINISHED],
      ['a job beside a finished list', [...JOB, calls('3', 'update_plan', { done: [1] }), DONE], FINISHED],
      ['a job of an earlier turn', [...JOB, DONE, ...JOB.slice(0, 2), DONE], FINISHED],
      ['a message after a clock that ran ahead', [ASKED, { ...DONE, ...AHEAD }, ASKED], 'running request', UNANSWERED],
      ['a time in microseconds', [ASKED, { ...calls('1', 'Bash'), timestamp: START_MS * 1000 }], 'unknown command'],
    ],
  );
});

test("the result of a Claude Code turn is all that it said, under an id that the user's ticks rely on", () => {
  const history = parse(new ClaudeHistoryParser(), [ASKED, says('One'), calls('1', 'Read'), { ...DONE, uuid: 'u' }])();
  const digest = createHash('sha256').update('2026-09-16T09:00:03.000Z\nOne\nDone.').digest('hex').slice(0, 20);
  assert.deepEqual(
    [history.completionId, history.completionMessage, history.lastMessage, history.title],
    [`u:${digest}`, 'One\nDone.', 'Done.', 'Round the invoices'],
  );
  assert.deepEqual(
    history.toolCalls.map(({ done }) => done),
    [true],
  );
});

test('a Claude Code session is named by the user, else by the agent, else by its first message', () => {
  const byAgent = (aiTitle: string) => ({ type: 'ai-title', aiTitle });
  for (const [records, title] of [
    [[ASKED, byAgent(' ')], 'Round the invoices'],
    [[ASKED, byAgent('Invoices'), byAgent('Rounding'), byAgent('')], 'Rounding'],
    [[ASKED, { type: 'custom-title', customTitle: 'Mine' }, byAgent('Rounding')], 'Mine'],
  ] as const) {
    assert.equal(parse(new ClaudeHistoryParser(), records)(0).title, title);
  }
});

test('while its process asks, a session shows a recorded question, and no other words in its place', () => {
  const asking = (...records: JsonRecord[]) => {
    const parser = new ClaudeHistoryParser();
    parse(parser, records);
    const history = parser.result(START_MS, 0, { asks: true, isBusy: false, sinceMs: START_MS + MINUTE_MS });
    return [stateOf(history), history.lastMessage, history.lastActivityAt - START_MS];
  };
  assert.deepEqual(asking(ASKED, says('Running it.'), calls('1', 'Bash')), ['attention ask', '', MINUTE_MS]);
  assert.deepEqual(asking(ASKED, says('Tell me.'), QUESTION), ['attention ask Which?', 'Tell me.', 2000]);
});

test('a busy process keeps a session without records at work, for as long as an open call would', () => {
  const after = (minutes: number) =>
    new ClaudeHistoryParser().result(START_MS + minutes * MINUTE_MS, START_MS, {
      asks: false,
      isBusy: true,
      sinceMs: 0,
    });
  assert.deepEqual([after(0).status, after(61).status], ['running', 'unknown']);
});

test('a task in the background is listed from the result of its call until its notification', () => {
  const workflow = { taskType: 'local_workflow', taskId: 'job1', workflowName: 'look', summary: 'Look\ntwice' };
  for (const [started, kind, description] of [
    [{ backgroundTaskId: 'job1' }, 'command', 'Poll'],
    [{ isAsync: true, agentId: 'job1', description: 'Look around' }, 'agent', 'Look around'],
    [{ status: 'async_launched', ...workflow }, 'agent', 'Look twice'],
  ] as const) {
    const records = [ASKED, calls('1', 'Tool', { description: 'Poll' }), result('1', 'ok', started), DONE];
    const listed = (...more: JsonRecord[]) => parse(new ClaudeHistoryParser(), [...records, ...more])().background;
    assert.deepEqual(listed(), [{ id: 'job1', kind, description, startedAt: START_MS + 2000 }]);
    assert.deepEqual(listed(user(NOTIFICATION)), []);
  }
});

test('what a session keeps is bounded', () => {
  const steps = Array.from({ length: 40 }, (_, n) => [
    says(`${n}`.padEnd(7000, 'x')),
    calls(`c${n}`, 'Bash'),
    result(`c${n}`, 'ok', { backgroundTaskId: `job${n}` }),
  ]);
  const history = parse(new ClaudeHistoryParser(), [ASKED, ...steps.flat(), DONE])();
  const { completionMessage, completionTruncated, activity, toolCalls, background } = history;
  assert.deepEqual(
    [completionMessage.length, completionTruncated, activity.length, activity.at(-1)?.text.length, toolCalls.length],
    [64_000, true, 30, 6000, 8],
  );
  assert.deepEqual([background.length, background[0]?.id], [20, 'job20']);
});

test('a turn that answers a command and a later notification dates from the command', () => {
  const history = parse(new ClaudeHistoryParser(), [DONE, COMMAND, user(NOTIFICATION), says('On it')])();
  assert.equal(history.startedAt, START_MS + 1000);
});

const STARTED = codex.event('task_started', { turn_id: 't1' });
const ESCALATED = codex.calls('1', 'exec_command', {
  cmd: 'git push',
  sandbox_permissions: 'require_escalated',
  justification: 'May I "push"?',
});
const INPUT = codex.calls('2', 'request_user_input', { questions: ['', 'Which?'] });
const COMMAND_RUNS = ['running command', 'running command', 'unknown command'];

test('a Codex thread is in the state that its records and its silence say', () => {
  const never = codex.event('thread_settings_applied', { thread_settings: { approval_policy: 'never' } });
  const mention = codex.script('1', `tools.exec_command({cmd: "rg 'sandbox_permissions: \`require_escalated\`'"})`);
  check(
    () => new CodexHistoryParser(),
    [
      ['no turn', [codex.says('Hello', 'commentary')], 'unknown'],
      [
        'a start after a clock that ran ahead',
        [{ ...codex.event('task_complete'), ...AHEAD }, STARTED],
        'running started',
        'unknown started',
      ],
      ['a start', [STARTED], 'running started', 'unknown started'],
      ['an open call', [STARTED, codex.calls('1', 'exec_command')], ...COMMAND_RUNS],
      ['an approval', [STARTED, ESCALATED], 'attention approval May I "push"?'],
      ['a decided approval', [STARTED, ESCALATED, codex.output('1')], 'running toolDone', 'unknown toolDone'],
      ['an approval that nobody is asked for', [STARTED, never, ESCALATED], ...COMMAND_RUNS],
      ['a search for the setting', [STARTED, mention], ...COMMAND_RUNS],
      ['a question beside an approval', [STARTED, ESCALATED, INPUT], 'attention ask Which?'],
      ['a stop', [STARTED, INPUT, codex.event('turn_aborted')], STOPPED],
      ['a finished review', [STARTED, codex.event('task_complete', { turn_id: 'review' })], FINISHED],
      ['a stopped review', [STARTED, codex.event('turn_aborted', { turn_id: 'review' })], STOPPED],
      ['an end', [STARTED, ESCALATED, codex.event('task_complete')], FINISHED],
      [
        'the end of an earlier turn',
        [codex.event('task_started', { turn_id: 't0' }), STARTED, codex.event('task_complete', { turn_id: 't0' })],
        'running started',
        'unknown started',
      ],
    ],
  );
  assert.equal(parse(new CodexHistoryParser(), [STARTED, ESCALATED])(2999).status, 'running');
});

test('a turn that the provider refused ends at once, with the error as its last words and without a result', () => {
  const refused = { ...says('Out of credit', 'stop_sequence', '<synthetic>'), isApiErrorMessage: true };
  const limit = codex.event('task_complete', { last_agent_message: null, error: { message: 'Out of credit' } });
  for (const history of [
    parse(new ClaudeHistoryParser(), [ASKED, calls('1', 'Read'), result('1'), refused])(),
    parse(new ClaudeHistoryParser(), [...CUT, COMMAND, refused])(),
    parse(new CodexHistoryParser(), [STARTED, codex.says('Looking', 'commentary'), limit])(),
  ]) {
    assert.deepEqual(
      [stateOf(history), history.lastMessage, history.activity.at(-2)?.text, history.completionId],
      [STOPPED, 'Out of credit', 'Out of credit', null],
    );
  }
  assert.equal(stateOf(parse(new ClaudeHistoryParser(), [ASKED, refused, DONE])()), FINISHED);
});

test('the findings of a Codex review are its result', () => {
  const findings = 'x'.repeat(4000);
  const records = [STARTED, codex.says(findings, ''), codex.event('task_complete', { turn_id: 'review' })];
  assert.equal(parse(new CodexHistoryParser(), records)().completionMessage, findings);
});

test('of several commands, the reason of the one that is asked for now shows', () => {
  const script = codex.script(
    '1',
    `const jobs = [["git log", "Read"], ["git log --oneline", "Read short"], ["npm i", "Install"]];
     jobs.map(([cmd, justification]) => tools.exec_command({cmd, justification, sandbox_permissions: "require_escalated"}));`,
  );
  const reasonAfter = (...commands: string[]) => {
    const runs = commands.map((ran) =>
      codex.event('item_completed', { item: { type: 'CommandExecution', command: ['sh', ran] } }),
    );
    return parse(new CodexHistoryParser(), [STARTED, script, ...runs])(3000).question;
  };
  assert.equal(reasonAfter('git log --oneline'), 'Read');
  assert.equal(reasonAfter('time git log --oneline'), 'Read');
  assert.equal(reasonAfter('git log'), 'Read short');
  assert.equal(reasonAfter('git log --oneline', 'time git log'), 'Install');
});

test('a Codex turn shows what was meant for the user, and what runs in a cell that it waits for', () => {
  const history = parse(new CodexHistoryParser(), [
    codex.item('message', { role: 'user', content: [{ text: 'Build it' }] }),
    codex.item('message', { role: 'user', content: [{ text: '# AGENTS.md instructions' }] }),
    STARTED,
    codex.script('1', 'await tools.exec_command({cmd: "npm test"})'),
    codex.output('1', 'Script running with cell ID 7'),
    codex.calls('2', 'wait', { cell_id: '7' }),
    codex.says('Built.', 'final_answer'),
    codex.says('Hmm', 'analysis'),
    codex.event('task_complete'),
  ])();
  assert.deepEqual([history.lastUserAt, history.completionMessage], [START_MS, 'Built.']);
  assert.deepEqual(
    history.toolCalls.map(({ target }) => target),
    ['npm test', 'npm test'],
  );
  assert.match(history.completionId ?? '', /^t1:[\da-f]{20}$/);
});
