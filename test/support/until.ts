import assert from 'node:assert/strict';
import { setTimeout as wait } from 'node:timers/promises';

/** Long enough for the busiest machine: it only decides how soon a failure is told. */
const LIMIT_MS = 60_000;

/** Asks again and again until the answer is something, and hands that on. */
export async function until<T>(ask: () => T | Promise<T>): Promise<NonNullable<Exclude<T, false>>> {
  const giveUpMs = performance.now() + LIMIT_MS;
  for (;;) {
    const answer = await ask();
    if (answer) return answer as NonNullable<Exclude<T, false>>;
    assert.ok(performance.now() < giveUpMs, `never came true: ${ask}`);
    await wait(20);
  }
}
