import { posix } from 'node:path';
import { errorText, trimEndOf } from '../../../shared/base/text.js';
import type {
  RemoteAgentFolders,
  RemoteDirListing,
  RemoteTestResult,
  RepoSuggestion,
  RootCheck,
} from '../../../shared/bridge/remote.js';
import { DEFAULT_GIT_IGNORE_DIRS } from '../../../shared/config/remoteHosts.js';
import { type BilingualText, collator, t } from '../../../shared/i18n/texts.js';
import { DEFAULT_MAX_DEPTH } from '../../git/discoverRepos.js';
import { type RemoteConnection, RemoteShellError } from '../connection.js';
import { execWithDeadline, TooSlowError } from '../deadline.js';
import { expandHome, withoutEndSlashes } from '../remoteFolders.js';
import { RemoteFs } from '../remoteFs.js';
import { outermostWorkTrees, parseFindRepos, type RepoListing } from '../scripts/fileAnswers.js';
import { buildFindReposScript, type FindReposOptions } from '../scripts/fileScripts.js';
import { clockSkewMs } from '../scripts/remoteClock.js';
import { connectionFailureChecklist, probeChecklist } from './checklist.js';
import { buildProbeScript, parseProbe } from './probe.js';
import { listSshHosts } from './sshHosts.js';

/** Whoever browses a few folders pays for one login, not for one per click. */
export const IDLE_CLOSE_MS = 60_000;
export const MAX_BROWSER_ENTRIES = 500;

const TEST_TIMEOUT_MS = 30_000;
const PROBE_LIMITS = { timeoutMs: TEST_TIMEOUT_MS, maxBytes: 64 * 1024 };
const FIND_LIMITS = { timeoutMs: 30_000, maxBytes: 1024 * 1024 };

const ROOT_TOO_SLOW: BilingualText = {
  de: 'existiert, die Suche nach Repos dauert aber zu lange',
  en: 'exists, but searching it for repos takes too long',
};
const SUGGESTIONS_TOO_SLOW: BilingualText = {
  de: 'Die Suche unter ~ dauert zu lange. Füge den Ordner mit deinen Repositorys selbst hinzu.',
  en: 'Searching ~ takes too long. Add the folder with your repositories yourself.',
};

/** Finds the repositories in the home folder and in the folders right below it. */
const SUGGESTION_DEPTH = 3;

export interface RemoteSettingsDeps {
  readonly createShell: (alias: string) => RemoteConnection;
  readonly listSshHosts?: () => Promise<readonly string[]>;
  readonly now?: () => number;
}

interface Connection {
  readonly shell: RemoteConnection;
  /** The operations that are under way. */
  users: number;
  idleTimer?: NodeJS.Timeout;
}

/**
 * Does what the settings ask of a remote machine, over connections of its own: a host that is being added does not run
 * yet, and a test must not disturb one that does.
 */
export class RemoteSettingsService {
  readonly #deps: Required<RemoteSettingsDeps>;
  readonly #connections = new Map<string, Connection>();
  /** The aliases whose test reached a machine. */
  readonly #tested = new Set<string>();

  constructor(deps: RemoteSettingsDeps) {
    this.#deps = { listSshHosts, now: Date.now, ...deps };
  }

  async listSshHosts(): Promise<readonly string[]> {
    try {
      return await this.#deps.listSshHosts();
    } catch {
      // An alias can still be typed.
      return [];
    }
  }

  /** The window cannot make the program log in anywhere else. Only the test takes any alias. */
  async isAllowed(alias: string, configured: readonly string[]): Promise<boolean> {
    return configured.includes(alias) || this.#tested.has(alias) || (await this.listSshHosts()).includes(alias);
  }

  /** A connection that fails is a result. */
  test(alias: string, folders: RemoteAgentFolders = {}): Promise<RemoteTestResult> {
    return this.#using(alias, async (connection) => {
      try {
        const result = await this.#probe(await connected(connection), folders);
        this.#tested.add(alias);
        return result;
      } catch (error) {
        this.#close(alias, connection);
        const failure =
          error instanceof RemoteShellError ? error : { kind: 'unknown' as const, message: errorText(error) };
        return { ok: false, checks: connectionFailureChecklist(failure) };
      }
    });
  }

  /** The folders in a folder, hidden ones last. Links are left out. */
  listDir(alias: string, folder: string): Promise<RemoteDirListing> {
    return this.#using(alias, async (connection) => {
      const shell = await connected(connection);
      const { home = '' } = shell;
      const target = withoutEndSlashes(posix.normalize(expandHome(folder, home)));
      const entries = await new RemoteFs(shell, { home: () => home }).readdir(target);
      const { compare } = collator({ sensitivity: 'base' });
      const names = entries
        .filter(({ isDirectory }) => isDirectory)
        .map(({ name }) => name)
        .sort((a, b) => Number(a.startsWith('.')) - Number(b.startsWith('.')) || compare(a, b));
      return {
        path: tildePath(target, home),
        parent: target === '/' ? null : tildePath(posix.dirname(target), home),
        entries: names
          .slice(0, MAX_BROWSER_ENTRIES)
          .map((name) => ({ name, path: tildePath(posix.join(target, name), home) })),
        truncated: names.length > MAX_BROWSER_ENTRIES,
      };
    });
  }

  /** The folders that hold repositories, those with the most first. */
  suggestRepos(alias: string): Promise<RepoSuggestion[]> {
    return this.#using(alias, async (connection) => {
      const shell = await connected(connection);
      const found = await findRepos(shell, '~', { maxDepth: SUGGESTION_DEPTH, ignoreDirs: DEFAULT_GIT_IGNORE_DIRS });
      if (found === null) throw new Error(t(SUGGESTIONS_TOO_SLOW));
      const byFolder = Map.groupBy(found.repos, ({ workTree }) => {
        // A home folder under version control must not suggest the folder of all users.
        return tildePath(workTree, shell.home) === '~' ? '~' : tildePath(posix.dirname(workTree), shell.home);
      });
      return [...byFolder]
        .map(([path, { length }]) => ({ path, repos: length }))
        .sort((a, b) => b.repos - a.repos || collator().compare(a.path, b.path));
    });
  }

  checkRoot(alias: string, root: string, ignoreDirs = DEFAULT_GIT_IGNORE_DIRS): Promise<RootCheck> {
    return this.#using(alias, async (connection) => {
      const shell = await connected(connection);
      const folder = expandHome(root, shell.home ?? '');
      const found = await findRepos(shell, folder, { maxDepth: DEFAULT_MAX_DEPTH + 1, ignoreDirs });
      if (found === null) return { path: root, exists: true, repos: 0, text: t(ROOT_TOO_SLOW) };
      return { path: root, exists: found.status === 'OK', repos: found.repos.length, text: t(rootText(found)) };
    });
  }

  closeAll(): void {
    for (const [alias, connection] of this.#connections) this.#close(alias, connection);
  }

  async #probe(shell: RemoteConnection, folders: RemoteAgentFolders): Promise<RemoteTestResult> {
    const probe = parseProbe((await shell.exec(buildProbeScript(folders), PROBE_LIMITS)).stdout);
    // The script may take long, but reads the time last. What the connection measured may be minutes old.
    const nowMs = this.#deps.now();
    const skewMs = clockSkewMs(nowMs, nowMs, probe.remoteTime) ?? shell.status().clockSkewMs;
    const checks = probeChecklist(probe, skewMs, folders);
    const { home, gitEmail, claudeSessions, codexSessions, copilotSessions } = probe;
    const ok = checks.every(({ status }) => status !== 'error');
    return { ok, checks, home, gitEmail, claudeSessions, codexSessions, copilotSessions };
  }

  async #using<Result>(alias: string, operation: (connection: Connection) => Promise<Result>): Promise<Result> {
    const connection = this.#connections.get(alias) ?? { shell: this.#deps.createShell(alias), users: 0 };
    this.#connections.set(alias, connection);
    clearTimeout(connection.idleTimer);
    connection.users += 1;
    try {
      return await operation(connection);
    } finally {
      connection.users -= 1;
      if (connection.users === 0) {
        connection.idleTimer = setTimeout(() => this.#close(alias, connection), IDLE_CLOSE_MS).unref();
      }
    }
  }

  #close(alias: string, connection: Connection): void {
    clearTimeout(connection.idleTimer);
    connection.shell.close();
    if (this.#connections.get(alias) === connection) this.#connections.delete(alias);
  }
}

/** A path in the home folder, written with `~`. */
export function tildePath(path: string, home: string | undefined): string {
  const base = trimEndOf(home ?? '', '/');
  return base !== '' && (path === base || path.startsWith(`${base}/`)) ? `~${path.slice(base.length)}` : path;
}

/** Somebody is waiting, so no pause after an earlier failure is kept. */
async function connected({ shell }: Connection): Promise<RemoteConnection> {
  if (shell.status().state !== 'connected') {
    shell.resetBackoff();
    await shell.exec('true', { timeoutMs: TEST_TIMEOUT_MS });
  }
  return shell;
}

/** Null when the search takes too long. */
async function findRepos(
  shell: RemoteConnection,
  root: string,
  options: FindReposOptions,
): Promise<RepoListing | null> {
  try {
    const script = buildFindReposScript(root, options);
    const found = parseFindRepos((await execWithDeadline(shell, 'the search', script, FIND_LIMITS)).stdout);
    return { ...found, repos: outermostWorkTrees(found.repos) };
  } catch (error) {
    if (error instanceof TooSlowError) return null;
    throw error;
  }
}

function rootText({ status, repos: { length }, truncated }: RepoListing): BilingualText {
  if (status === 'MISSING') return { de: 'existiert nicht', en: 'does not exist' };
  if (status !== 'OK') return { de: 'ist kein Ordner', en: 'is not a folder' };
  if (length === 0) return { de: 'existiert, keine Repos gefunden', en: 'exists, no repos found' };
  return {
    de: `existiert, ${length}${truncated ? ' oder mehr' : ''} ${length === 1 ? 'Repo' : 'Repos'} gefunden`,
    en: `exists, ${length}${truncated ? ' or more' : ''} ${length === 1 && !truncated ? 'repo' : 'repos'} found`,
  };
}
