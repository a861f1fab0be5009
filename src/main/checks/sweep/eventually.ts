import { setTimeout as wait } from 'node:timers/promises';

/** Only a failing check waits this long. */
const PATIENCE_MS = 3000;
const LOOK_EVERY_MS = 50;

/** Whether something of the main process came to hold. It is up to the caller to make a failure of false. */
export async function eventually(holds: () => unknown): Promise<boolean> {
  const endMs = performance.now() + PATIENCE_MS;
  while (!(await holds())) {
    if (performance.now() > endMs) return false;
    await wait(LOOK_EVERY_MS);
  }
  return true;
}
