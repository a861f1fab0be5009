import assert from 'node:assert/strict';
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { findTool, readTool, runTool, ToolError } from '../../src/platform/tools.js';
import { toolFolder } from '../support/standIn.js';

const LIMITS = { timeoutMs: 5000, maxBytes: 1000 };

test('a failed run says what went wrong', async (t) => {
  const tools = toolFolder(t);
  tools.write('refuses', 'echo; echo "no access " >&2; echo more >&2; exit 3');
  tools.write('silent', 'exit 3');
  tools.write('hangs', 'echo so far; exec sleep 60');
  tools.write('talks', 'head -c 5000 /dev/zero');
  const cases = [
    ['refuses', 'exit', 'refuses: no access'],
    ['silent', 'exit', 'silent: exited with code 3'],
    ['hangs', 'timeout', 'hangs: no answer within 300 ms'],
    ['talks', 'output', 'talks: the answer is too long'],
    ['nowhere', 'missing', 'nowhere: the program is not installed'],
    [path.join(tools.path, 'gone'), 'missing', /^gone: .*ENOENT/],
  ] as const;
  for (const [tool, failure, message] of cases) {
    const limits = { ...LIMITS, timeoutMs: tool === 'hangs' ? 300 : LIMITS.timeoutMs };
    await assert.rejects(runTool(tool, [], limits), (error) => {
      assert.ok(error instanceof ToolError);
      assert.equal(error.failure, failure);
      if (typeof message === 'string') assert.equal(error.message, message);
      else assert.match(error.message, message);
      return true;
    });
  }
  const elsewhere = { ...LIMITS, cwd: path.join(tools.path, 'gone') };
  await assert.rejects(runTool('silent', [], elsewhere), { failure: 'start' });
});

test('tools speak English, get their arguments as they are and nothing to read', async (t) => {
  const tools = toolFolder(t);
  tools.write('echoes', 'cat; echo "$LC_ALL,$LANGUAGE,$EXTRA,$HOME,$1"');
  const env = { EXTRA: 'more', HOME: undefined };
  process.env['LANGUAGE'] = 'de';
  assert.equal(await readTool('echoes', ['$(id) "; *'], { ...LIMITS, env }), 'C.UTF-8,,more,,$(id) "; *\n');
});

test('a tool is never looked for below the working folder', (t) => {
  const tools = toolFolder(t);
  const before = process.cwd();
  t.after(() => process.chdir(before));
  process.chdir(tools.path);
  tools.write('planted', 'exit 0');
  mkdirSync(path.join(tools.path, 'folder'));
  const found = path.join(tools.path, 'planted');
  assert.equal(findTool('planted'), found);
  assert.equal(findTool('folder'), null);
  process.env['PATH'] = ['', '.', 'bin'].join(path.delimiter);
  assert.equal(findTool('planted'), null);
});
