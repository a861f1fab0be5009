import { appendFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { formatLogEntry, TrackerLog } from '../src/core/log/processLog.js';
import { printFigure } from '../test/support/benchmark.js';

const ENTRIES = 10_000;
const ROUNDS = 5;
const MESSAGE = 'collector=git code=poll_failed: could not read <path>';

const folder = mkdtempSync(join(tmpdir(), 'orvane-bench-'));
try {
  const log = new TrackerLog({ path: join(folder, 'tracker.log') });
  const plainPath = join(folder, 'plain.log');
  const plainEntry = formatLogEntry({ atMs: Date.now(), level: 'warn', event: 'collector.error', message: MESSAGE });
  const plain: number[] = [];
  const logged: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    plain.push(timeEach(() => appendFileSync(plainPath, plainEntry)));
    logged.push(timeEach(() => log.write('warn', 'collector.error', MESSAGE)));
  }
  const ratio = Math.min(...logged) / Math.min(...plain);
  printFigure(`${ENTRIES} log entries`, ratio, 'times a plain append of the same text', 2);
} finally {
  rmSync(folder, { recursive: true, force: true });
}

function timeEach(write: () => void): number {
  const begin = performance.now();
  for (let i = 0; i < ENTRIES; i++) {
    write();
  }
  return performance.now() - begin;
}
