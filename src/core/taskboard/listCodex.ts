import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { lastPathSegment } from '../../shared/attribution/paths.js';
import { shorten } from '../../shared/base/text.js';
import { asText, type JsonRecord } from '../agents/parseHelpers.js';
import { errorCode, type FsPort } from '../fs/fsPort.js';
import { asMoment, TITLE_MAX } from './history/sessionHistory.js';
import { withoutLongPathPrefix } from './history/toolLines.js';
import { APP_SCHEMES, type ListedSession, type Listing, UUID } from './listing.js';

const STATE_DATABASE = /^state_(\d+)\.sqlite$/;
const LOCK_RETRY_MS = 100;
const LOCK_RETRIES = 20;

// Other sources are subagents and the like. A title is the whole first prompt, of any length.
const THREADS = `
SELECT id, name, substr(title, 1, ${TITLE_MAX + 1}) AS title, cwd, updated_at, rollout_path, model, project_id
FROM threads
WHERE archived = 0 AND source IN ('cli', 'vscode', 'appServer', 'exec') AND updated_at >= ?
ORDER BY updated_at DESC`;

/** The threads that changed since `cutoffMs`. Rejects when Codex's state database cannot be read. */
export async function listCodex(fs: FsPort, codexHome: string, cutoffMs: number): Promise<Listing> {
  const numberOf = (name: string) => Number(STATE_DATABASE.exec(name)?.[1]);
  const [newest] = (await fs.readdir(codexHome))
    .filter(({ name, isFile }) => isFile && STATE_DATABASE.test(name))
    .sort((a, b) => numberOf(b.name) - numberOf(a.name));
  if (!newest) throw new Error('the Codex state database was not found');
  for (let retries = LOCK_RETRIES; ; retries--) {
    try {
      return { sessions: readThreads(path.join(codexHome, newest.name), cutoffMs), gaps: [] };
    } catch (error) {
      if (retries === 0 || !isLocked(error)) throw error;
    }
    await wait(LOCK_RETRY_MS);
  }
}

function readThreads(file: string, cutoffMs: number): ListedSession[] {
  // No busy timeout: SQLite would wait for the lock on the thread that records.
  const db = new Database(file, { readonly: true, timeout: 0 });
  try {
    db.pragma('query_only = ON');
    const rows = db.prepare<[number], JsonRecord>(THREADS).all(Math.floor(cutoffMs / 1000));
    const projects = readProjects(db);
    return rows.map((row) => listedThread(row, projects)).filter(({ id, file }) => UUID.test(id) && file !== '');
  } finally {
    db.close();
  }
}

/** The names by id. */
function readProjects(db: Database.Database): Map<unknown, string> {
  try {
    const query = "SELECT id, name FROM projects WHERE typeof(id) = 'text' AND typeof(name) = 'text'";
    return new Map(db.prepare<[], [string, string]>(query).raw().all());
  } catch (error) {
    if (isLocked(error)) throw error;
    // An older database has no such table.
    return new Map();
  }
}

function listedThread(row: JsonRecord, projects: ReadonlyMap<unknown, string>): ListedSession & { id: string } {
  const id = asText(row['id']);
  const cwd = withoutLongPathPrefix(asText(row['cwd']));
  const seconds = row['updated_at'];
  const atMs = (typeof seconds === 'number' && asMoment(seconds * 1000)) || 0;
  const [firstLine = ''] = asText(row['title']).split(/\r?\n/, 1);
  return {
    provider: 'codex',
    id,
    file: withoutLongPathPrefix(asText(row['rollout_path'])),
    atMs,
    describe: () => ({
      url: `${APP_SCHEMES.codex}://threads/${id}`,
      facts: {
        id,
        provider: 'codex',
        title: asText(row['name']) || shorten(firstLine, TITLE_MAX),
        project: projects.get(row['project_id']) ?? lastPathSegment(cwd),
        cwd,
        model: asText(row['model']),
        updatedAt: atMs,
        canOpen: true,
      },
    }),
  };
}

function isLocked(error: unknown): boolean {
  return errorCode(error)?.startsWith('SQLITE_BUSY') ?? false;
}
