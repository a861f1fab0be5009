import assert from 'node:assert/strict';
import { test } from 'node:test';
import { HelperMissingError, ResidentHelper } from '../../src/platform/residentHelper.js';
import { toolFolder } from '../support/standIn.js';

function setUp(t: Parameters<typeof toolFolder>[0], script: string | null) {
  const tools = toolFolder(t);
  const clock = { nowMs: 0 };
  const program = script === null ? null : { file: tools.write('helper', script), args: [] };
  const helper = new ResidentHelper({ name: 'helper', locate: () => program, now: () => clock.nowMs, timeoutMs: 300 });
  t.after(() => helper.dispose());
  return { clock, helper };
}

test('one helper answers query after query, and overlapping ones together', async (t) => {
  const { helper } = setUp(
    t,
    `n=0; while read -r line; do n=$((n+1)); printf '%s ' "$line"; sleep 0.02; echo "$$ $n"; done`,
  );
  const [first, same] = await Promise.all([helper.query(), helper.query()]);
  assert.match(first, /^query \d+ 1$/);
  assert.equal(same, first);
  assert.equal(await helper.query(), first.replace(/1$/, '2'));
});

test('a helper that broke is started again after a minute', async (t) => {
  const cases = [
    ['read -r line; echo first >&2; echo last words >&2; exit 3', 'exited with code 3: last words'],
    ['exec sleep 60', 'no answer within 300 ms'],
  ] as const;
  for (const [script, reason] of cases) {
    const { clock, helper } = setUp(t, script);
    await assert.rejects(helper.query(), { message: `helper: ${reason}` });
    clock.nowMs = 59_999;
    await assert.rejects(helper.query(), { message: `helper: ${reason}, waiting before it is started again` });
    clock.nowMs = 60_000;
    await assert.rejects(helper.query(), { message: `helper: ${reason}` });
  }
});

test('a helper that was not built is told apart from one that fails', async (t) => {
  const { helper } = setUp(t, null);
  await assert.rejects(helper.query(), HelperMissingError);
});

test('a disposed helper ends and refuses the waiting query', async (t) => {
  const { helper } = setUp(t, 'exec sleep 60');
  const refused = assert.rejects(helper.query(), { message: 'helper: stopped' });
  helper.dispose();
  await refused;
});
