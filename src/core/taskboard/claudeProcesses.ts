import os from 'node:os';
import path from 'node:path';
import { asText, parseJsonRecord } from '../agents/parseHelpers.js';
import { errorCode, type FsPort, readTextStart } from '../fs/fsPort.js';
import { type AgentProcess, asMoment } from './history/sessionHistory.js';
import type { Lister } from './lister.js';

/** Such a file has some hundred bytes. */
const PROCESS_FILE_MAX_BYTES = 64 * 1024;
/** The user has opened a menu, such as that of the models: nobody asks anything. */
const OWN_DIALOG = 'dialog open';

/**
 * The living Claude Code processes by the id of their session. Each keeps a file beside the projects folder, which
 * stays when it is killed. Never fails.
 */
export async function claudeProcesses(
  fs: FsPort,
  lister: Lister,
  projectsDir: string,
): Promise<ReadonlyMap<string, AgentProcess>> {
  const folder = path.join(path.dirname(projectsDir), 'sessions');
  // Older releases have no such folder.
  const entries = await lister.entries(folder, '.json').catch(() => []);
  const bootMs = Date.now() - os.uptime() * 1000;
  const processes = new Map<string, AgentProcess>();
  for (const entry of entries) {
    // Since the boot, its process id may have gone to another program.
    if (entry.kind !== 'file' || entry.mtimeMs < bootMs) continue;
    const record = parseJsonRecord(await readTextStart(fs, path.join(folder, entry.name), PROCESS_FILE_MAX_BYTES));
    if (!record || !isAlive(record['pid'])) continue;
    const sessionId = asText(record['sessionId']);
    const asks = record['status'] === 'waiting' && record['waitingFor'] !== OWN_DIALOG;
    // A session may be open in two terminals.
    if (asks || !processes.has(sessionId)) {
      processes.set(sessionId, {
        asks,
        isBusy: record['status'] === 'busy',
        sinceMs: asMoment(record['statusUpdatedAt']) ?? 0,
      });
    }
  }
  return processes;
}

function isAlive(pid: unknown): boolean {
  if (typeof pid !== 'number' || pid <= 0) return false;
  try {
    return process.kill(pid, 0);
  } catch (error) {
    // It runs with more rights than this program.
    return errorCode(error) === 'EPERM';
  }
}
