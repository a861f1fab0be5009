const ROUNDS = 10;

/** The shortest time of some runs in milliseconds: what the rest of the machine took does not count. */
export function measureMs(run: () => unknown): number {
  const times = Array.from({ length: ROUNDS }, () => {
    const begin = performance.now();
    run();
    return performance.now() - begin;
  });
  return Math.min(...times);
}

/** Prints a figure as a ratio to a baseline of the same run, which holds on any machine. */
export function printRatio(what: string, ms: number, baseline: string, baselineMs: number, atMost: number): void {
  const ratio = (ms / baselineMs).toFixed(2);
  console.log(`${what}: ${ms.toFixed(1)} ms, ${ratio} times ${baseline} (at most ${atMost})`);
}
