import path from 'node:path';
import { lastPathSegment } from '../../shared/attribution/paths.js';
import { type FsPort, isMissing } from '../fs/fsPort.js';
import type { DesktopSessionInfo } from './claudeDesktopIndex.js';
import type { FileVersion } from './history/historyReader.js';
import { APP_SCHEMES, fileVersions, type ListedSession, type Listing, UUID } from './listing.js';

const TRANSCRIPT_SUFFIX = '.jsonl';
const CLAUDE_DESKTOP_ID = /^local_[\da-f-]{36}$/i;

type DesktopSessions = ReadonlyMap<string, DesktopSessionInfo>;

/** The transcripts that changed since `cutoffMs`, without those of subagents. Rejects when the folder cannot be listed. */
export async function listClaude(
  fs: FsPort,
  projectsDir: string,
  cutoffMs: number,
  desktop: DesktopSessions,
): Promise<Listing> {
  const sessions: ListedSession[] = [];
  const gaps: string[] = [];
  for (const project of await fs.readdir(projectsDir)) {
    if (!project.isDirectory) continue;
    const folder = path.join(projectsDir, project.name);
    const entries = await fs.readdir(folder).catch((error) => {
      if (!isMissing(error)) gaps.push(folder);
      return [];
    });
    const files = entries
      .filter(({ name, isFile }) => isFile && name.endsWith(TRANSCRIPT_SUFFIX))
      // Reading a large archive only to drop it would be most of the cost.
      .filter(({ name }) => !desktop.get(name.slice(0, -TRANSCRIPT_SUFFIX.length))?.archived)
      .map(({ name }) => folder + path.sep + name);
    for (const [file, version] of await fileVersions(files)) {
      if (version === null) gaps.push(file);
      else if (version.mtimeMs >= cutoffMs) sessions.push(listedTranscript(file, version, desktop));
    }
  }
  return { sessions, gaps };
}

function listedTranscript(file: string, version: FileVersion, desktop: DesktopSessions): ListedSession {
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
      const cwd = known?.cwd || history.cwd;
      const url =
        known && CLAUDE_DESKTOP_ID.test(known.desktopId)
          ? `${APP_SCHEMES.claude}://code/continue?session=${known.desktopId}`
          : null;
      return {
        url,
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
