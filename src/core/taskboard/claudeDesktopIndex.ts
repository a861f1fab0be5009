import path from 'node:path';
import { asText, parseJsonRecord } from '../agents/parseHelpers.js';
import { type FsPort, readTextStart } from '../fs/fsPort.js';
import { type FileVersion, isSameVersion } from './history/historyReader.js';
import { asMoment } from './history/sessionHistory.js';
import type { FolderEntry, Lister } from './lister.js';

const DESKTOP_INDEX_TTL_MS = 15_000;
const INDEX_FOLDER = 'claude-code-sessions';
/** A file of the index has some kilobytes. */
const INDEX_FILE_MAX_BYTES = 16 * 1024 * 1024;

/** What Claude's desktop app knows of a session. */
export interface DesktopSessionInfo {
  readonly cliSessionId: string;
  readonly desktopId: string;
  readonly title: string;
  readonly cwd: string;
  readonly model: string;
  readonly archived: boolean;
  readonly lastActivityAt: number;
}

interface IndexFile {
  readonly version: FileVersion;
  readonly info: DesktopSessionInfo;
}

/** The desktop app keeps one JSON file for each session that it knows. */
export class ClaudeDesktopIndex {
  #files = new Map<string, IndexFile>();
  #last: { readonly atMs: number; readonly sessions: ReadonlyMap<string, DesktopSessionInfo> } | null = null;

  /** Without `roots`, those of this machine. */
  constructor(
    private readonly fs: FsPort,
    private readonly lister: Lister,
    private readonly roots?: readonly string[],
  ) {}

  /** By the id that Claude Code gives the session. Never fails. */
  async sessions(nowMs: number): Promise<ReadonlyMap<string, DesktopSessionInfo>> {
    if (this.#last && Math.abs(nowMs - this.#last.atMs) < DESKTOP_INDEX_TTL_MS) return this.#last.sessions;
    const roots = this.roots ?? [...claudeDesktopIndexRoots(), ...(await this.#installationRoots())];
    const versions = new Map<string, FileVersion | null>();
    for (const root of roots) await this.#findFiles(root, versions);
    const files = new Map<string, IndexFile>();
    for (const [file, version] of versions) {
      const known = this.#files.get(file);
      // A file that is being written keeps what it said: an archived session must not flash up meanwhile.
      const current =
        version && !isSameVersion(version, known?.version) ? ((await this.#read(file, version)) ?? known) : known;
      if (current) files.set(file, current);
    }
    this.#files = files;
    const sessions = new Map([...files.values()].map(({ info }) => [info.cliSessionId, info]));
    this.#last = { atMs: nowMs, sessions };
    return sessions;
  }

  async #read(file: string, version: FileVersion): Promise<IndexFile | null> {
    const record = parseJsonRecord(await readTextStart(this.fs, file, INDEX_FILE_MAX_BYTES));
    if (!record) return null;
    const info = {
      cliSessionId: asText(record['cliSessionId']),
      desktopId: asText(record['sessionId']),
      title: asText(record['title']),
      cwd: asText(record['cwd']),
      model: asText(record['model']),
      archived: record['isArchived'] === true,
      lastActivityAt: asMoment(record['lastActivityAt']) ?? 0,
    };
    return { version, info };
  }

  /** Null for a file that cannot be looked at. */
  async #findFiles(folder: string, versions: Map<string, FileVersion | null>): Promise<void> {
    for (const entry of await this.#entries(folder)) {
      const inside = path.join(folder, entry.name);
      if (entry.kind === 'folder') await this.#findFiles(inside, versions);
      else if (entry.name !== 'scheduled-tasks.json') versions.set(inside, entry.kind === 'file' ? entry : null);
    }
  }

  /** On Windows the app from the store, and newer versions, have a folder for each installation. */
  async #installationRoots(): Promise<string[]> {
    const local = process.env['LOCALAPPDATA'];
    if (!local) return [];
    const below = async (parent: string, pattern: RegExp, ...rest: string[]) =>
      (await this.#entries(path.join(local, parent)))
        .filter(({ name, kind }) => kind === 'folder' && pattern.test(name))
        .map(({ name }) => path.join(local, parent, name, ...rest, INDEX_FOLDER));
    return [
      ...(await below('Packages', /^Claude_/i, 'LocalCache', 'Roaming', 'Claude')),
      ...(await below('Claude-Data', /./)),
    ];
  }

  /** Most of the places where the app could be do not exist. */
  #entries(folder: string): Promise<readonly FolderEntry[]> {
    return this.lister.entries(folder, '.json').catch(() => []);
  }
}

export function claudeDesktopIndexRoots(env = process.env, home = env['HOME'] ?? env['USERPROFILE'] ?? ''): string[] {
  const below = (folder: string | undefined, ...rest: string[]) =>
    folder ? [path.join(folder, ...rest, INDEX_FOLDER)] : [];
  return [
    ...new Set([
      ...below(env['CLAUDE_DESKTOP_DATA']),
      ...below(env['APPDATA'], 'Claude'),
      ...below(home, 'Library', 'Application Support', 'Claude'),
      ...below(env['LOCALAPPDATA'], 'Claude'),
    ]),
  ];
}
