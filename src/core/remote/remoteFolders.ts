import { posix } from 'node:path';
import { trimEndOf } from '../../shared/base/text.js';
import type { RemoteHost } from '../../shared/config/remoteHosts.js';
import type { SignalStore } from '../store/contract.js';
import { REMOTE_KV } from './remoteState.js';
import { remoteKvPrefix } from './scopedStore.js';

/** The tracked folders of a remote host for the day view. */
export function remoteTrackedFolders(base: Pick<SignalStore, 'kvGet'>, host: RemoteHost): string[] {
  if (!host.files.enabled) {
    return [];
  }
  const home = base.kvGet(remoteKvPrefix(host.id) + REMOTE_KV.home);
  return expandedIncludeFolders(host.files.includeFolders, typeof home === 'string' ? home : '');
}

/** The folders with their home folder in place of `~`, each once. One whose home folder is not known is left out. */
export function expandedIncludeFolders(folders: readonly string[], home: string): string[] {
  const expanded = folders
    .map((folder) => withoutEndSlashes(expandHome(folder.trim(), home)))
    .filter((folder) => folder !== '' && !folder.startsWith('~'));
  return [...new Set(expanded)];
}

/** Puts the home folder of a remote machine in the place of a leading `~`; an empty one changes nothing. */
export function expandHome(path: string, home: string): string {
  if (home === '' || !/^~(\/|$)/.test(path)) {
    return path;
  }
  const folder = withoutEndSlashes(home);
  return path === '~' ? folder : posix.join(folder, path.slice(2));
}

/** The root keeps its own. */
export function withoutEndSlashes(folder: string): string {
  return trimEndOf(folder, '/') || folder.slice(0, 1);
}
