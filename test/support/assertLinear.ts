import assert from 'node:assert/strict';

/** Processor time, which a busy machine does not stretch. */
const LONGEST_MS = 3000;

/** For work on an input so large that linear time is a blink and quadratic time many seconds. */
export async function assertLinear<T>(work: () => T): Promise<Awaited<T>> {
  const before = process.cpuUsage();
  const result = await work();
  const spentMs = process.cpuUsage(before).user / 1000;
  assert.ok(spentMs < LONGEST_MS, `took ${Math.round(spentMs)} ms`);
  return result;
}
