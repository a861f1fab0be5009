// The process of `ProcessLister`. Everything in it may block for ever.
import { readdirSync, statSync } from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3';
import { errorText } from '../../shared/base/text.js';
import type { JsonRecord } from '../agents/parseHelpers.js';
import { errorCode, isMissing } from '../fs/fsPort.js';
import { TITLE_MAX } from './history/sessionHistory.js';
import type { FolderEntry, ListingAnswer, ListingFailure, ListingQuestion } from './lister.js';

const STATE_DATABASE = /^state_(\d+)\.sqlite$/;
const LONGEST_LOCK_MS = 2000;

// Other sources are subagents and the like. A title is the whole first prompt, of any length.
const THREADS = `
SELECT id, name, substr(title, 1, ${TITLE_MAX + 1}) AS title, cwd, updated_at, rollout_path, model, project_id
FROM threads
WHERE archived = 0 AND source IN ('cli', 'vscode', 'appServer', 'exec') AND updated_at >= ?
ORDER BY updated_at DESC`;

process.on('message', (question: ListingQuestion) => {
  process.send?.(answer(question), undefined, undefined, () => {
    // The tracker died meanwhile, and this process ends with its channel.
  });
});

function answer(question: ListingQuestion): ListingAnswer<FolderEntry[] | JsonRecord[]> {
  try {
    return question.kind === 'entries'
      ? { value: entries(question.folder, question.suffix) }
      : { value: codexThreads(question.folder, question.cutoffMs) };
  } catch (error) {
    return { failure: failureOf(error) };
  }
}

function entries(folder: string, suffix: string): FolderEntry[] {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry): FolderEntry | [] => {
    const { name } = entry;
    if (entry.isDirectory()) return { kind: 'folder', name };
    if (!entry.isFile() || !name.endsWith(suffix)) return [];
    try {
      const { size, mtimeMs } = statSync(folder + path.sep + name);
      return { kind: 'file', name, size, mtimeMs };
    } catch (error) {
      return isMissing(error) ? [] : { kind: 'unreadable', name, failure: failureOf(error) };
    }
  });
}

function codexThreads(codexHome: string, cutoffMs: number): JsonRecord[] {
  const numberOf = (name: string) => Number(STATE_DATABASE.exec(name)?.[1]);
  const [newest] = readdirSync(codexHome, { withFileTypes: true })
    .filter((entry) => entry.isFile() && STATE_DATABASE.test(entry.name))
    .sort((a, b) => numberOf(b.name) - numberOf(a.name));
  if (!newest) throw Object.assign(new Error('the Codex state database was not found'), { code: 'ENOENT' });
  const db = new Database(path.join(codexHome, newest.name), { readonly: true, timeout: LONGEST_LOCK_MS });
  try {
    db.pragma('query_only = ON');
    const rows = db.prepare<[number], JsonRecord>(THREADS).all(Math.floor(cutoffMs / 1000));
    const projects = readProjects(db);
    return rows.map((row) => ({ ...row, project_name: projects.get(row['project_id']) }));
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
    if (errorCode(error)?.startsWith('SQLITE_BUSY')) throw error;
    // An older database has no such table.
    return new Map();
  }
}

function failureOf(error: unknown): ListingFailure {
  return { code: errorCode(error), message: errorText(error) };
}
