import { appendFileSync } from 'node:fs';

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

/**
 * Prints a figure as a ratio to a baseline of the same run, which holds on any machine. Where `what` says "(below 50 ms)"
 * or "(below 2 s)", the time itself is held to that as well.
 */
export function printRatio(what: string, ms: number, baseline: string, baselineMs: number, atMost: number): void {
  const ratio = ms / baselineMs;
  const [, limit = 'Infinity', unit] = /\(below (\d+) (ms|s)\)/.exec(what) ?? [];
  const holds = ratio <= atMost && ms < Number(limit) * (unit === 's' ? 1000 : 1);
  print(`${what}: ${ms.toFixed(1)} ms, ${ratio.toFixed(2)} times ${baseline} (at most ${atMost})`, holds);
}

export function printFigure(what: string, value: number, unit: string, atMost: number): void {
  print(`${what}: ${Number(value.toFixed(2))} ${unit} (at most ${atMost})`, value <= atMost);
}

/** `npm run bench` names a file, from which it lists at its end what was over. */
function print(line: string, holds: boolean): void {
  console.log(holds ? line : `OVER  ${line}`);
  const list = process.env['BENCH_OVER_FILE'];
  if (!holds && list !== undefined) appendFileSync(list, `  ${line}\n`);
}
