import type { StoreStartup } from '../../../core/runtime/storeStartup.js';
import { corruptDatabaseFile, type Damage } from '../../../core/store/damage.js';
import { checkDatabase } from '../../../core/store/health.js';
import { SqliteStore } from '../../../core/store/sqliteStore.js';
import { HOUR_MS } from '../../../shared/base/time.js';
import type { StoredSignal } from '../../../shared/model/signals.js';
import { failureText } from '../checkMode.js';

/** Enough for a few hundred pages, so that the file has a middle to break. */
const SEEDED_WINDOWS = 4_000;

interface DamageOutcome {
  readonly seededRows: number;
  readonly corrupted: Partial<Damage>;
  /** The check of a database found this one unhealthy. */
  readonly detected: boolean;
}

/** Leaves the runtime a database that it has to rebuild. A failure becomes a line of `errors`. */
export function prepareDamagedDatabase(dbPath: string, errors: string[]): DamageOutcome {
  try {
    return { ...seedAndCorrupt(dbPath, Date.now()), detected: !isHealthy(dbPath) };
  } catch (error) {
    errors.push(`corruption scenario: ${failureText(error)}`);
    return { seededRows: 0, corrupted: { pages: 0, duplicated: 0, zeroed: 0 }, detected: false };
  }
}

/** Looks without writing: a look must not mend what it looks for. */
export function isHealthy(dbPath: string): boolean {
  return checkDatabase(dbPath, { allowWrite: false }).ok;
}

/** What the runtime made of the database that it found. */
export function startupOutcome(startup: StoreStartup) {
  const report = startup.kind === 'recovered' ? startup.report : undefined;
  return {
    startupKind: startup.kind,
    salvaged: report?.salvaged ?? 0,
    imported: report?.imported ?? 0,
    readErrors: report?.readErrors ?? 0,
    byType: Object.fromEntries(report?.byType ?? []),
    quarantineDir: report?.quarantineDir ?? null,
  };
}

/** A database that was being written when the machine went down: an open interval, and unreadable pages. */
function seedAndCorrupt(dbPath: string, nowMs: number) {
  const rows = seededRows(nowMs - 6 * HOUR_MS);
  const store = SqliteStore.open(dbPath);
  try {
    store.upsertMany(rows);
    store.kvSet('selftest.seeded', true);
  } finally {
    store.close();
  }
  return { seededRows: rows.length, corrupted: corruptDatabaseFile(dbPath) };
}

function seededRows(baseMs: number): StoredSignal[] {
  return [
    ...Array.from({ length: SEEDED_WINDOWS }, (_, index) => seededWindow(index, baseMs + index * 2_000)),
    {
      id: 'selftest-git-commit',
      type: 'git.commit',
      beginMs: baseMs,
      endMs: null,
      data: { Id: 'seeded', ChangeSetComment: 'seeded commit' },
    },
    {
      id: 'selftest-agent-block',
      type: 'agent.block',
      beginMs: baseMs,
      endMs: baseMs + HOUR_MS,
      data: { agent: 'claude-code', sessionId: 'seeded', project: 'seeded', promptCount: 1 },
    },
    {
      id: 'selftest-computer-open',
      type: 'computer.active',
      beginMs: baseMs,
      endMs: baseMs + 2 * HOUR_MS,
      data: { endReason: null, beginSource: 'boot' },
    },
  ];
}

function seededWindow(index: number, beginMs: number): StoredSignal {
  return {
    id: `selftest-window-${index}`,
    type: 'window.active',
    beginMs,
    endMs: beginMs + 1_500,
    data: {
      ProcessId: 1000 + index,
      ProcessName: 'SeededApp',
      WindowTitle: `seeded window ${index} ${'x'.repeat(80)}`,
      FileName: 'C:\\seeded\\SeededApp.exe',
      redacted: false,
    },
  };
}
