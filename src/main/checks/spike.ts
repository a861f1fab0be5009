import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Database } from 'better-sqlite3';
import type { WindowQuery } from '../../platform/foreground/windowQuery.js';
import { loadWindowQuery } from '../../platform/machinePlatform.js';
import { isPlainObject } from '../../shared/model/validation.js';
import type { DesktopShell, ShellPower } from '../../shell/contract.js';
import { machineOf } from '../machineOf.js';
import { failureText } from './checkMode.js';

const SPIKE_FILE_NAME = 'spike.sqlite';
const ROW_ID = 'spike-1';
const ROW_LENGTH_MS = 2_000;
const WINDOW_SAMPLES = 3;
const SAMPLE_GAP_MS = 1_000;
const IDLE_THRESHOLD_SEC = 300;

const collectedWarnings: string[] = [];
process.on('warning', (warning) => collectedWarnings.push(failureText(warning)));

/** Tries the three things that every collector rests on, inside this very process. Each of them fails alone. */
export async function runSpike(shell: DesktopShell) {
  const userDataPath = shell.app.path('userData');
  const sqlite = await runSqliteSpike(userDataPath, shell.app.shellVersion);
  const activeWindow = await runActiveWindowSpike(() => loadWindowQuery(machineOf(shell)));
  const idle = runIdleSpike(shell.power, IDLE_THRESHOLD_SEC);
  return {
    ok: sqlite.ok && activeWindow.ok && idle.ok,
    timestamp: new Date().toISOString(),
    platform: shell.app.platform,
    arch: process.arch,
    userDataPath,
    sqlite,
    activeWindow,
    idle,
    warnings: [...collectedWarnings],
  };
}

/** What the database has told, as far as the probe came. */
interface SqliteFindings {
  dbPath?: string;
  journalMode?: string;
  rowCount?: number;
  row?: unknown;
  error?: string;
}

/** Writes one row twice into a file of its own: the second write has to take the place of the first. */
export async function runSqliteSpike(userDataPath: string, shellVersion: string) {
  const found: SqliteFindings = {};
  try {
    mkdirSync(userDataPath, { recursive: true, mode: 0o700 });
    found.dbPath = path.join(userDataPath, SPIKE_FILE_NAME);
    // Only now, so that an engine that cannot load is a finding.
    const { default: Engine } = await import('better-sqlite3');
    const db = new Engine(found.dbPath);
    try {
      tryUpsert(db, found);
    } finally {
      db.close();
    }
  } catch (error) {
    found.error = failureText(error);
  }
  // A warning is told a turn after it was raised.
  await wait(0);
  return {
    ok: found.error === undefined,
    platformVersion: process.versions.node,
    shellVersion,
    sqliteWarning: findWarning('sqlite'),
    ...found,
  };
}

function tryUpsert(db: Database, found: SqliteFindings): void {
  const journalMode = db.pragma('journal_mode = WAL', { simple: true });
  if (journalMode !== undefined) found.journalMode = String(journalMode);
  db.exec(`
    CREATE TABLE IF NOT EXISTS signals
      (id TEXT PRIMARY KEY, type TEXT NOT NULL, begin_ms INTEGER NOT NULL, end_ms INTEGER, data TEXT);
    DELETE FROM signals`);
  const upsert = db.prepare(`
    INSERT INTO signals (id, type, begin_ms, end_ms, data) VALUES (?, 'window.active', ?, ?, ?)
    ON CONFLICT (id) DO UPDATE
    SET type = excluded.type, begin_ms = excluded.begin_ms, end_ms = excluded.end_ms, data = excluded.data`);
  const beginMs = Date.now();
  const endMs = beginMs + ROW_LENGTH_MS;
  upsert.run(ROW_ID, beginMs, null, JSON.stringify({ pass: 1 }));
  upsert.run(ROW_ID, beginMs, endMs, JSON.stringify({ pass: 2 }));

  const rowCount = Number(db.prepare('SELECT COUNT(*) FROM signals').pluck().get() ?? -1);
  const row = db.prepare('SELECT id, type, begin_ms, end_ms, data FROM signals WHERE id = ?').get(ROW_ID);
  Object.assign(found, { rowCount, row });
  if (rowCount !== 1 || !isPlainObject(row) || row['end_ms'] !== endMs) {
    found.error = `unexpected upsert outcome: rowCount=${rowCount}, row=${JSON.stringify(row)}`;
  }
}

function findWarning(needle: string): string | null {
  return collectedWarnings.find((warning) => warning.toLowerCase().includes(needle.toLowerCase())) ?? null;
}

interface WindowSample {
  readonly title: string | null;
  readonly ownerName: string | null;
  readonly ownerPath: string | null;
  readonly processId: number | null;
}

/** Asks the query itself: the provider that the tracker puts around it would hide its failures. */
export async function runActiveWindowSpike(loadQuery: () => Promise<WindowQuery>, gapMs = SAMPLE_GAP_MS) {
  const samples: WindowSample[] = [];
  try {
    const query = await loadQuery();
    while (samples.length < WINDOW_SAMPLES) {
      if (samples.length > 0) await wait(gapMs);
      const window = await query();
      samples.push({
        title: window?.title || null,
        ownerName: window?.processName || null,
        ownerPath: window?.path || null,
        processId: window?.processId ?? null,
      });
    }
  } catch (error) {
    return { ok: false, samples, error: failureText(error) };
  }
  // No title is fine: a terminal can be without one.
  return samples.every(({ ownerName, ownerPath }) => ownerName !== null && ownerPath !== null)
    ? { ok: true, samples }
    : { ok: false, samples, error: 'at least one sample had no owner name or owner path' };
}

export function runIdleSpike(power: Pick<ShellPower, 'idleSeconds' | 'idleState'>, idleThresholdSec: number) {
  try {
    const systemIdleTimeSec = power.idleSeconds();
    const read = { idleThresholdSec, systemIdleTimeSec, systemIdleState: power.idleState(idleThresholdSec) };
    return Number.isFinite(systemIdleTimeSec)
      ? { ok: true, ...read }
      : { ok: false, ...read, error: "the shell's idle source returned unusable values" };
  } catch (error) {
    return { ok: false, idleThresholdSec, error: failureText(error) };
  }
}
