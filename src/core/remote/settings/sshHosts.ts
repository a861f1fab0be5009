import { homedir } from 'node:os';
import { escapeRegExp } from '../../../shared/base/text.js';
import { type FsPort, readTextStart } from '../../fs/fsPort.js';
import { localFs } from '../../fs/localFs.js';
import { concreteHostAliases, parseSshConfig, type SshConfigEntry } from './sshConfig.js';

export const MAX_INCLUDE_DEPTH = 16;
export const MAX_FILES = 64;
const MAX_FILE_BYTES = 4 * 1024 * 1024;

/** The hosts of the user's SSH configuration, in the order in which the client reads them. Never rejects. */
export async function listSshHosts(home = homedir(), fs: FsPort = localFs): Promise<string[]> {
  const taken = new Set<string>();
  const entries: SshConfigEntry[] = [];
  const read = async (file: string, depth: number): Promise<void> => {
    const key = isWindows(fs) ? file.toLowerCase() : file;
    if (depth > MAX_INCLUDE_DEPTH || taken.has(key) || taken.size >= MAX_FILES) return;
    taken.add(key);
    for (const entry of parseSshConfig(await readTextStart(fs, file, MAX_FILE_BYTES))) {
      entries.push(entry);
      for (const pattern of entry.kind === 'include' ? entry.patterns : []) {
        for (const included of await includedFiles(pattern, home, fs)) await read(included, depth + 1);
      }
    }
  };
  await read(fs.path.join(home, '.ssh', 'config'), 0);
  return concreteHostAliases(entries);
}

/** Only the last name of the path may hold wildcards. */
async function includedFiles(pattern: string, home: string, fs: FsPort): Promise<string[]> {
  const file = /^~(?:$|[/\\])/.test(pattern)
    ? fs.path.join(home, pattern.slice(2))
    : fs.path.resolve(home, '.ssh', pattern);
  const { dir, base } = fs.path.parse(file);
  if (!/[*?]/.test(base)) return [file];
  const source = base.replace(/\*+|./gs, (piece) =>
    piece.startsWith('*') ? '.*' : piece === '?' ? '.' : escapeRegExp(piece),
  );
  const wanted = new RegExp(`^${source}$`, isWindows(fs) ? 'is' : 's');
  // A folder that cannot be listed holds no hosts.
  const entries = await fs.readdir(dir).catch(() => []);
  return entries
    .map(({ name }) => name)
    .filter((name) => !name.startsWith('.') && wanted.test(name))
    .sort()
    .map((name) => fs.path.join(dir, name));
}

function isWindows(fs: FsPort): boolean {
  return fs.path.sep === '\\';
}
