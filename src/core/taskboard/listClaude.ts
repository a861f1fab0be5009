import path from 'node:path';
import { lastPathSegment } from '../../shared/attribution/paths.js';
import { type FsPort, isMissing } from '../fs/fsPort.js';
import type { DesktopSessionInfo } from './claudeDesktopIndex.js';
import { claudeProcesses } from './claudeProcesses.js';
import type { FileVersion } from './history/historyReader.js';
import type { Lister } from './lister.js';
import { APP_SCHEMES, type ListedSession, type Listing, UUID } from './listing.js';

const TRANSCRIPT_SUFFIX = '.jsonl';
const CLAUDE_DESKTOP_ID = /^local_[\da-f-]{36}$/i;

type DesktopSessions = ReadonlyMap<string, DesktopSessionInfo>;

/** The transcripts that changed since `cutoffMs`, without those of subagents. Rejects when the folder cannot be listed. */
export async function listClaude(
  fs: FsPort,
  lister: Lister,
  projectsDir: string,
  cutoffMs: number,
  desktop: DesktopSessions,
): Promise<Listing> {
  const sessions: ListedSession[] = [];
  const gaps = new Map<string, unknown>();
  const transcriptIds = new Set<string>();
  const projects = await lister.entries(projectsDir, TRANSCRIPT_SUFFIX);
  const processes = await claudeProcesses(fs, lister, projectsDir);
  for (const project of projects) {
    if (project.kind !== 'folder') continue;
    const folder = path.join(projectsDir, project.name);
    const entries = await lister.entries(folder, TRANSCRIPT_SUFFIX).catch((error) => {
      if (!isMissing(error)) gaps.set(folder, error);
      return [];
    });
    for (const entry of entries) {
      if (entry.kind === 'folder') continue;
      const baseName = entry.name.slice(0, -TRANSCRIPT_SUFFIX.length);
      transcriptIds.add(baseName);
      if (entry.kind === 'file' && entry.mtimeMs < cutoffMs) continue;
      // Reading a large archive only to drop it would be most of the cost.
      if (desktop.get(baseName)?.archived) continue;
      const file = folder + path.sep + entry.name;
      if (entry.kind === 'file')
        sessions.push({ ...listedTranscript(file, entry, desktop, transcriptIds), living: processes.get(baseName) });
      else gaps.set(file, entry.failure);
    }
  }
  return { sessions, gaps };
}

/** @param transcriptIds of all projects, complete once a session is described */
function listedTranscript(
  file: string,
  version: FileVersion,
  desktop: DesktopSessions,
  transcriptIds: ReadonlySet<string>,
): ListedSession {
  const baseName = path.basename(file, TRANSCRIPT_SUFFIX);
  // A fork begins with lines of its origin, so the name of the file counts before the records.
  const isNamed = UUID.test(baseName);
  return {
    provider: 'claude',
    id: isNamed ? `claude:${baseName}` : null,
    file,
    atMs: version.mtimeMs,
    version,
    describe(history) {
      const sessionId = isNamed ? baseName : history.sessionId;
      const known = desktop.get(sessionId);
      if (known?.archived || !UUID.test(sessionId)) return null;
      const hasMoved = history.continuedIn !== sessionId && transcriptIds.has(history.continuedIn);
      const cwd = known?.cwd || history.cwd;
      const url =
        known && CLAUDE_DESKTOP_ID.test(known.desktopId)
          ? `${APP_SCHEMES.claude}://code/continue?session=${known.desktopId}`
          : null;
      return {
        url,
        successorId: hasMoved ? `claude:${history.continuedIn}` : null,
        facts: {
          id: `claude:${sessionId}`,
          provider: 'claude',
          title: known?.title || history.title,
          project: lastPathSegment(cwd),
          cwd,
          model: known?.model || history.model,
          updatedAt: known?.lastActivityAt ?? 0,
          canOpen: url !== null,
        },
      };
    },
  };
}
