import assert from 'node:assert/strict';
import { test } from 'node:test';
import { CodexApproval } from '../../../src/core/taskboard/history/codexApproval.js';
import { describeToolCall, extractQuestion } from '../../../src/core/taskboard/history/toolLines.js';

test('a tool call reads as a verb, a target and its changed lines', () => {
  const patch = '*** Begin Patch\n*** Update File: src/a.ts\n+++ b\n+one\n+two\n-old\n*** End Patch';
  const cases: [name: string, input: unknown, line: string][] = [
    ['Read', { file_path: '\\\\?\\C:\\a\\b\\c\\d.ts' }, 'read b/c/d.ts'],
    ['Read', { file_path: 'src/tokenizer.ts' }, 'read […]'],
    ['Bash', { command: 'curl https://me:pw@example.org' }, 'run […]'],
    ['Bash', { command: ['make', 'task-list'] }, 'run make task-list'],
    ['Bash', { command: 'x'.repeat(81) }, `run ${'x'.repeat(79)}…`],
    ['Bash', { command: [{ toString: 1 }, 'odd'] }, 'run odd'],
    [
      'MultiEdit',
      { path: 'a', edits: [{ new_string: '1\n2\n3', old_string: '1\n2' }, { new_string: '1' }] },
      'edit a 4 2',
    ],
    ['Edit', { new_string: '', old_string: '' }, 'edit Edit'],
    ['Write', '{"path":"a","content":"1\\n2\\n"}', 'write a 3 0'],
    ['Grep', { pattern: 'Storno', path: 'src' }, 'search “Storno” · src'],
    ['mcp__mail__send', 'no JSON', 'run mail__send'],
    ['apply_patch', patch, 'edit src/a.ts 2 1'],
    ['exec', `tools.apply_patch(${JSON.stringify(patch)})`, 'edit src/a.ts 2 1'],
    ['exec', 'tools.apply_patch({input: "*** Add File: b\\n+one"})', 'edit b 1 0'],
    ['exec', `// it's late\nrun({cmd: "rg \\"x\\""}); run({cmd: 'b'}); run({cmd: \`c\`})`, 'search rg "x" +2'],
    [
      'exec',
      'const a = ["no"]; const b = [["cat a", "why"], ["ls", "why"]]; b.map(([cmd]) => tools.exec_command({cmd}))',
      'read cat a +1',
    ],
    ['exec', 'tools.read_file({ limit: 3, path: "a/b.ts" })', 'read a/b.ts'],
    ['exec', 'tools.web.search({ title: "Find prices" })', 'search Find prices'],
    ['exec', '1 + 1', 'run exec'],
  ];
  for (const [name, input, line] of cases) {
    const { verb, target, diff } = describeToolCall({ name, input });
    assert.equal([verb, target, ...Object.values(diff ?? {})].join(' '), line);
  }
});

test('a question may speak of a token, but not hold one', () => {
  const asked = (question: string) => extractQuestion({ name: 'AskUserQuestion', input: { question } });
  assert.equal(asked('Renew the token?'), 'Renew the token?');
  assert.equal(asked('Is ghp_abc still valid?'), '[…]');
});

// A search in quadratic time takes minutes for each of these, which no test run would sit through.
test('a script of a megabyte is described whatever it repeats', () => {
  const asks = 'exec_command({cmd, justification, sandbox_permissions: "require_escalated"});';
  for (const piece of [
    '\\"',
    'cmd: "\\',
    'tools.',
    'a.map(',
    'read_file({',
    'apply_patch({',
    '= [',
    '["a", \'',
    ' ',
    '*** Begin Patch',
  ]) {
    const repeated = piece.repeat(1_000_000 / piece.length);
    for (const input of [asks + repeated, repeated + asks]) {
      assert.ok(describeToolCall({ name: 'exec', input }).target.length <= 80);
      CodexApproval.of({ input }, null, 0);
    }
  }
});
