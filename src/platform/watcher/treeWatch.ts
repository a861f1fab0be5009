import { type FSWatcher, lstatSync, readdirSync, type Stats, watch } from 'node:fs';
import type { TreeChange, TreeListener } from './folderWatch.js';

/** How long changes are gathered, so that one save of a file is one change. */
const GATHER_MS = 100;
/** The system drops what it cannot queue, 16,384 events as a rule, and a dropped one may have told of a folder. */
const NEARLY_LOST_EVENTS = 10_000;
/** Somebody may free watches by closing another program. */
const RETRY_MS = 60_000;
/** A folder younger than this was made here with all that is in it; an older one was only moved. */
const NEW_FOLDER_MS = 5_000;

interface Folder {
  readonly path: string;
  readonly stats: FolderStats;
  readonly watcher: FSWatcher;
  readonly folders: Map<string, Folder>;
}

/** The time of birth is 0 where the file system keeps none. */
type FolderStats = Pick<Stats, 'dev' | 'ino' | 'birthtimeMs' | 'ctimeMs'>;

interface Change {
  /** How often something came to this path or went from it. */
  moves: number;
  isNew: boolean;
}

/**
 * Watches each folder of a tree by itself, which is all that Linux offers, and follows the folders that come, go and
 * move. Everything here waits for the disk, so it belongs into a thread of its own.
 */
export class TreeWatch {
  #root: Folder;
  #changes = new Map<string, Change>();
  #events = 0;
  #wasFlooded = false;
  #report: NodeJS.Timeout | null = null;
  #retry: NodeJS.Timeout | null = null;
  /** False while the tree as it was at the beginning is read: nothing in it is new. */
  #isStarted = false;
  #problem: string | null = null;

  /** Throws when the folder, or so large a tree, cannot be watched. */
  constructor(
    path: string,
    private readonly isExcluded: (relativePath: string) => boolean,
    private readonly listener: Omit<TreeListener, 'ended'>,
  ) {
    const root = this.#open(path);
    if (root === null) throw new Error('the folder does not exist');
    this.#root = root;
    this.#fill(root, false);
    if (this.#problem !== null) {
      this.close();
      throw new Error(this.#problem);
    }
    this.#isStarted = true;
  }

  close(): void {
    for (const timer of [this.#report, this.#retry]) if (timer) clearTimeout(timer);
    close(this.#root);
  }

  /** Null when there is no folder (any more), or one that the user may not read. */
  #open(path: string): Folder | null {
    const found = look(path);
    if (!found?.isDirectory()) return null;
    const { dev, ino, birthtimeMs, ctimeMs } = found;
    try {
      // With the dot, what happens to the folder itself comes under a name that nothing in it can have.
      const watcher = watch(`${path}/.`, (event, name) => this.#notice(folder, event, name));
      const folder: Folder = { path, stats: { dev, ino, birthtimeMs, ctimeMs }, watcher, folders: new Map() };
      return folder;
    } catch (error) {
      if (isOutOfWatches(error)) this.#miss();
      return null;
    }
  }

  /** Goes on without the folder, and looks for it later. */
  #miss(): void {
    this.#retry ??= setTimeout(() => {
      this.#retry = null;
      this.#problem = null;
      this.#fill(this.#root, false);
      if (this.#problem === null) this.listener.incomplete(null);
    }, RETRY_MS);
    if (this.#problem !== null) return;
    this.#problem = 'the system watches no more folders (fs.inotify.max_user_watches)';
    if (this.#isStarted) this.listener.incomplete(this.#problem);
  }

  /** Watches the folders below that are not watched yet. */
  #fill(folder: Folder, isNew: boolean): void {
    for (const entry of list(folder.path)) {
      const path = `${folder.path}/${entry.name}`;
      if (this.isExcluded(this.#relative(path))) continue;
      // Without a time of birth, a folder that was moved looks new. What came along in it does not.
      if (isNew && (folder.stats.birthtimeMs > 0 || isYoung(look(path)))) this.#changeOf(path).isNew = true;
      if (!entry.isDirectory()) continue;
      const known = folder.folders.get(entry.name);
      if (known) this.#fill(known, false);
      else this.#enter(folder, entry.name);
    }
  }

  #enter(parent: Folder, name: string): void {
    const folder = this.#open(`${parent.path}/${name}`);
    if (folder === null) return;
    parent.folders.set(name, folder);
    this.#fill(folder, this.#isStarted && isYoung(folder.stats));
  }

  #notice(folder: Folder, event: string, name: string | null): void {
    this.#events += 1;
    if (name === '.') this.#noticeItself(folder);
    if (name === null || name === '.') return;
    const path = `${folder.path}/${name}`;
    if (!this.#changes.has(path) && this.isExcluded(this.#relative(path))) return;
    const change = this.#changeOf(path);
    if (event !== 'rename') return;
    const known = folder.folders.get(name);
    const stats = look(path);
    // The changed attributes of a folder come under the same event as its coming and going.
    const seemsSame = known !== undefined && isSame(known.stats, stats);
    if (seemsSame && known.stats.birthtimeMs > 0) return;
    if (!seemsSame) change.moves += 1;
    folder.folders.delete(name);
    if (stats?.isDirectory()) this.#enter(folder, name);
    // Last: if it is the same folder after all, the system goes on with its watch and drops nothing.
    if (known) close(known);
  }

  /** Only the outermost folder has no parent that tells of it. */
  #noticeItself(folder: Folder): void {
    if (folder !== this.#root) return;
    const seemsSame = isSame(folder.stats, look(folder.path));
    if (seemsSame && folder.stats.birthtimeMs > 0) return;
    const next = seemsSame ? this.#open(folder.path) : null;
    if (next === null) this.listener.changed([{ path: folder.path, kind: 'delete' }]);
    else {
      this.#root = next;
      this.#fill(next, isYoung(next.stats));
    }
    close(folder);
  }

  #changeOf(path: string): Change {
    this.#report ??= setTimeout(() => this.#tell(), GATHER_MS);
    const change = this.#changes.get(path) ?? { moves: 0, isNew: false };
    this.#changes.set(path, change);
    return change;
  }

  #tell(): void {
    this.#report = null;
    const isFlooded = this.#events > NEARLY_LOST_EVENTS;
    this.#events = 0;
    // Only once it is quiet again: meanwhile, reading a large tree would cost even more events.
    if (isFlooded) this.#report = setTimeout(() => this.#tell(), GATHER_MS);
    else if (this.#wasFlooded) this.#fill(this.#root, false);
    this.#wasFlooded = isFlooded;
    const changes = [...this.#changes].flatMap(([path, change]) => {
      const kind = kindOf(change, path);
      return kind === null ? [] : [{ path, kind }];
    });
    this.#changes = new Map();
    if (changes.length > 0) this.listener.changed(changes);
  }

  #relative(path: string): string {
    return path.slice(this.#root.path.length + 1);
  }
}

/** What became of a path since the last report. Null for what came and went meanwhile. */
function kindOf({ moves, isNew }: Change, path: string): TreeChange['kind'] | null {
  const hasTurned = moves % 2 === 1;
  if (look(path)) return isNew || hasTurned ? 'create' : 'update';
  return hasTurned && !isNew ? 'delete' : null;
}

function close(folder: Folder): void {
  folder.watcher.close();
  for (const inner of folder.folders.values()) close(inner);
}

function look(path: string): Stats | null {
  try {
    return lstatSync(path);
  } catch {
    // Gone, or out of reach: for this watch there is nothing.
    return null;
  }
}

function list(path: string) {
  try {
    return readdirSync(path, { withFileTypes: true });
  } catch {
    return [];
  }
}

/** The file system gives the number of a deleted folder to the next one, but not its time of birth, if it keeps any. */
function isSame(known: FolderStats, found: FolderStats | null): boolean {
  return found?.dev === known.dev && found.ino === known.ino && found.birthtimeMs === known.birthtimeMs;
}

function isYoung(found: FolderStats | null): boolean {
  return found !== null && Date.now() - (found.birthtimeMs || found.ctimeMs) < NEW_FOLDER_MS;
}

function isOutOfWatches(error: unknown): boolean {
  const code = (error as NodeJS.ErrnoException).code;
  return code === 'ENOSPC' || code === 'EMFILE';
}
