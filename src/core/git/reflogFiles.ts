import { normalizePath } from '../../shared/attribution/paths.js';
import type { FsPort, FsStat } from '../fs/fsPort.js';
import type { RepoIdentity } from './repoIdentity.js';
import type { RunGit } from './runGit.js';
import { listSharedReflogs, REMOTE_REFLOG_MAX_FILES, type SharedReflog } from './sharedReflogs.js';

const FIELD = '\u001f';
const LOG = ['log', '-g', '--ignore-missing', '--date=raw', '--format=%gD%x1f%H%x1f%P%x1f%gn <%ge>%x1f%gs'] as const;

const STASH = 'refs/stash';
const REMOTES = 'refs/remotes/';
/**
 * Without the fetches, of which a clone may have tens of thousands, and without the HEAD of a remote, for which git may
 * repeat the lines of its branch.
 */
const SHARED = [
  ...['update by push', 'WIP on ', 'On '].map((message) => `--grep-reflog=${message}`),
  STASH,
  '--exclude=*/HEAD',
  '--remotes',
];

/** The reflogs that one call of git tells. */
interface ToldReflogs {
  readonly workTree: string;
  readonly revisions: readonly string[];
  /** The file that git writes anew with every change of a ref. */
  readonly tablesPath: string;
  /** What that file was like before the last call; empty before the first. */
  version: string;
  byRef: ReadonlyMap<string, ReflogText>;
}

interface ReflogText {
  readonly bytes: Buffer;
  readonly writtenMs: number;
}

/**
 * The reflogs of all repositories as files. In the reftable format there are none: git is asked, and its answer stands
 * under the path that the file would have.
 */
export class ReflogFiles implements Pick<FsPort, 'stat' | 'read'> {
  readonly #fs: FsPort;
  readonly #runGit: RunGit;
  /** The clones in the reftable format. */
  readonly #clones = new Set<string>();
  /** By path. */
  readonly #told = new Map<string, { readonly ref: string; readonly reflogs: ToldReflogs }>();

  constructor(fs: FsPort, runGit: RunGit) {
    this.#fs = fs;
    this.#runGit = runGit;
  }

  /** Lists the reflogs that all worktrees of a clone have in common. Only then `headOf` knows their format. */
  async listShared({ workTree, commonDir }: RepoIdentity): Promise<readonly SharedReflog[]> {
    const reflogs = this.#reflogsOf(this.#pathOf(commonDir, STASH), commonDir, workTree, SHARED);
    if ((await this.#fs.stat(reflogs.tablesPath).catch(() => null)) === null) {
      this.#clones.delete(normalizePath(commonDir));
      const shared = await listSharedReflogs(commonDir, this.#fs);
      // Git can change the format of a repository, in both directions.
      for (const { path } of shared) this.#told.delete(path);
      return shared;
    }
    this.#clones.add(normalizePath(commonDir));
    // The next poll asks again, and reports it.
    await this.#update(reflogs).catch(() => {});
    const remotes = [...reflogs.byRef.keys()].filter((ref) => ref.startsWith(REMOTES));
    return [STASH, ...remotes.slice(0, REMOTE_REFLOG_MAX_FILES)].map((ref) => {
      const path = this.#pathOf(commonDir, ref);
      this.#told.set(path, { ref, reflogs });
      return { path, ...(ref !== STASH && { remoteBranch: ref.slice(REMOTES.length) }) };
    });
  }

  /** The path of the reflog of HEAD. */
  headOf({ workTree, gitDir, commonDir }: RepoIdentity): string {
    const path = this.#pathOf(gitDir, 'HEAD');
    if (this.#clones.has(normalizePath(commonDir))) {
      this.#told.set(path, { ref: 'HEAD', reflogs: this.#reflogsOf(path, gitDir, workTree, ['HEAD']) });
    } else this.#told.delete(path);
    return path;
  }

  /** The file that changes with a reflog. */
  fileOf(path: string): string {
    return this.#told.get(path)?.reflogs.tablesPath ?? path;
  }

  async stat(path: string): Promise<FsStat | null> {
    const told = this.#told.get(path);
    if (!told) return this.#fs.stat(path);
    // Every poll looks at the stash before the remote branches, and git tells them together.
    if (!told.ref.startsWith(REMOTES)) await this.#update(told.reflogs);
    const text = told.reflogs.byRef.get(told.ref);
    return text ? { size: text.bytes.length, mtimeMs: text.writtenMs, isFile: true, isDirectory: false } : null;
  }

  async read(path: string, offset: number, length: number): Promise<Buffer> {
    const told = this.#told.get(path);
    if (!told) return this.#fs.read(path, offset, length);
    return (told.reflogs.byRef.get(told.ref)?.bytes ?? Buffer.alloc(0)).subarray(offset, offset + length);
  }

  #pathOf(gitDir: string, ref: string): string {
    return this.#fs.path.join(gitDir, 'logs', ...ref.split('/'));
  }

  /** Those at hand, unless the work tree was moved. */
  #reflogsOf(path: string, gitDir: string, workTree: string, revisions: readonly string[]): ToldReflogs {
    const known = this.#told.get(path)?.reflogs;
    if (known?.workTree === workTree) return known;
    const tablesPath = this.#fs.path.join(gitDir, 'reftable', 'tables.list');
    return { workTree, revisions, tablesPath, version: '', byRef: new Map() };
  }

  async #update(reflogs: ToldReflogs): Promise<void> {
    const { workTree, revisions, tablesPath } = reflogs;
    const tables = await this.#fs.stat(tablesPath);
    const version = tables ? `${tables.size} ${tables.mtimeMs}` : '';
    if (version === reflogs.version) return;
    reflogs.byRef = reflogTexts(tables ? await this.#runGit([...LOG, ...revisions], workTree) : '');
    reflogs.version = version;
  }
}

/** The answer of git as the files that it would have written, by ref. */
function reflogTexts(answer: string): Map<string, ReflogText> {
  // Git tells the latest line first, a file has it last.
  const byRef = Map.groupBy(answer.split('\n').reverse().flatMap(parseLine), ({ ref }) => ref);
  return new Map(
    [...byRef].map(([ref, lines]) => {
      const texts = lines.map(({ sha, origin, rest }, at) => `${lines[at - 1]?.sha ?? origin} ${sha} ${rest}\n`);
      return [ref, { bytes: Buffer.from(texts.join('')), writtenMs: lines.at(-1)?.writtenMs ?? 0 }];
    }),
  );
}

function parseLine(line: string) {
  const [selector = '', sha = '', parents = '', who = '', ...message] = line.split(FIELD);
  const [, ref, seconds, zone] = /^(.+)@\{(\d+) (.+)\}$/.exec(selector) ?? [];
  if (!ref) return [];
  // Git does not tell where the ref was before its first line. That it was elsewhere, or nowhere, is what counts.
  const origin = parents.split(' ')[0] || '0'.repeat(sha.length);
  const rest = `${who} ${seconds} ${zone}\t${message.join(FIELD)}`;
  return [{ ref, sha, origin, rest, writtenMs: Number(seconds) * 1000 }];
}
