import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { SqliteStore } from '../../src/core/store/sqliteStore.js';
import type { StoredSignal } from '../../src/shared/model/signals.js';

export const DAY_MS = 86_400_000;

/** Ten times what a usual day brings: 90 of these days make 648,000 rows. */
export const ROWS_PER_DAY = 7_200;

const STEP_MS = DAY_MS / ROWS_PER_DAY;

/** A folder for one benchmark, gone when the process ends. */
export function benchFolder(): string {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvane-bench-'));
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

/** Fills a store with days of window rows and, now and then, an interval of hours. */
export function fillDays(store: SqliteStore, beginMs: number, days: number): void {
  for (let day = 0; day < days; day++) {
    store.upsertMany(Array.from({ length: ROWS_PER_DAY }, (_, at) => row(beginMs + day * DAY_MS + at * STEP_MS, at)));
  }
}

function row(beginMs: number, at: number): StoredSignal {
  if (at % 150 === 0) {
    const endMs = beginMs + (1 + (at % 9)) * 3_600_000;
    const data = { endReason: 'suspend', beginSource: 'resume' };
    return { id: `computer.active:${beginMs}`, type: 'computer.active', beginMs, endMs, data };
  }
  const data = {
    ProcessId: 4000 + (at % 50),
    ProcessName: 'editor',
    WindowTitle: `orders-${at}.ts - billing - a window title of the usual length`,
    FileName: '/usr/share/editor/bin/editor',
    redacted: false,
  };
  return { id: `window.active:${beginMs}`, type: 'window.active', beginMs, endMs: beginMs + STEP_MS - 1, data };
}
