import { setImmediate as settle } from 'node:timers/promises';
import type { Schedule } from '../../src/core/runtime/schedule.js';
import { FakeClock } from '../../src/shared/model/clock.js';

/** A clock and the timers that go by it. */
export function fakeSchedule(startMs = 0) {
  const clock = new FakeClock(startMs);
  const timers = new Set<{ leftMs: number; readonly run: () => void }>();
  const schedule: Schedule = (run, leftMs) => {
    const timer = { leftMs, run };
    timers.add(timer);
    return () => timers.delete(timer);
  };
  /** Lets the time pass, and everything settle that falls due in it. */
  const pass = async (ms: number) => {
    await settle();
    for (let left = ms; left > 0; ) {
      const step = Math.min(left, ...[...timers].map(({ leftMs }) => leftMs));
      left -= step;
      clock.advance(step);
      for (const timer of [...timers]) {
        timer.leftMs -= step;
        if (timer.leftMs === 0 && timers.delete(timer)) timer.run();
      }
      await settle();
    }
  };
  return { clock, schedule, pass };
}
