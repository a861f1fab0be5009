import type { AGENT_FOLDERS } from '../../../../shared/agents/agentFolders.js';
import type { RemoteHost } from '../../../../shared/config/remoteHosts.js';
import { bound, type Setting } from '../fields.js';

// Where the folders that the cards edit stand in a host.

export type Agent = keyof typeof AGENT_FOLDERS;

/** The roots of the repositories, or the watched folders. */
export type FolderKind = 'root' | 'files';

/** What a new row holds, which names no folder yet. */
export const NEW_FOLDER = '~/';

export function foldersOf(host: RemoteHost, kind: FolderKind): string[] {
  return kind === 'root' ? host.git.roots : host.files.includeFolders;
}

export function foldersPath(hostPath: string, kind: FolderKind): string {
  return `${hostPath}.${kind === 'root' ? 'git.roots' : 'files.includeFolders'}`;
}

/** Null stands for the usual folder. The path lies below that of the host. */
export function agentFolder(host: RemoteHost, agent: Agent): Pick<Setting<string | null>, 'path' | 'value' | 'write'> {
  switch (agent) {
    case 'claude':
      return bound(agent, host.claude, 'projectsDir');
    case 'codex':
      return bound(agent, host.codex, 'sessionsDir');
    case 'copilot':
      return bound(agent, host.copilot, 'sessionStateDir');
  }
}
