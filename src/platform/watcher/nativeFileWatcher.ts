import type { BackendType } from '@parcel/watcher';
import type { FileChangeEvent, FileWatcher, WatcherStatus } from '../../core/providers/ports.js';
import type { Clock } from '../../shared/model/clock.js';
import { FolderWatch, type Subscribe } from './folderWatch.js';
import { TreeThread } from './treeThread.js';

/** Left to choose by itself, the library would first look for a service of its own. */
const BACKENDS: Partial<Record<NodeJS.Platform, BackendType>> = {
  win32: 'windows',
  darwin: 'fs-events',
  linux: 'inotify',
};

/** How soon a folder that was restored or mounted anew is watched again. */
const LOOK_AGAIN_MS = 30_000;

type Listener = (events: readonly FileChangeEvent[]) => void;

interface TreeWatcher {
  readonly subscribe: Subscribe;
  close(): void;
}

/** Watches whole folder trees. */
export class NativeFileWatcher implements FileWatcher {
  /** Of the latest call of `watch`. */
  #status: () => WatcherStatus = () => ({ watching: [], skipped: [] });

  constructor(
    private readonly clock: Clock,
    private readonly lookAgainMs = LOOK_AGAIN_MS,
  ) {}

  status(): WatcherStatus {
    return this.#status();
  }

  async watch(
    roots: readonly string[],
    ignoreGlobs: readonly string[],
    listener: Listener,
  ): Promise<() => Promise<void>> {
    const backend = BACKENDS[process.platform];
    const chosen = backend === undefined ? {} : { backend };

    // Loaded only now: a missing binary costs the file changes and nothing else.
    let trees: TreeWatcher;
    try {
      // Of the folders that are new in a tree, the library watches only the first level on Linux.
      trees = process.platform === 'linux' ? new TreeThread(ignoreGlobs) : await libraryTrees(ignoreGlobs, chosen);
    } catch (failure) {
      const error = `the file watcher could not be loaded: ${String(failure)}`;
      this.#status = () => ({
        ...chosen,
        watching: [],
        skipped: roots.map((root) => ({ root, reason: error })),
        error,
      });
      return async () => undefined;
    }

    const subscribe: Subscribe = (folder, treeListener) => trees.subscribe(folder, treeListener);
    const folders = roots.map((root) => new FolderWatch(root, subscribe, this.clock, listener));
    this.#status = () => ({
      ...chosen,
      watching: folders.filter(({ isWatching }) => isWatching).map(({ root }) => root),
      skipped: folders.flatMap(({ root, problem }) => (problem === null ? [] : [{ root, reason: problem }])),
    });
    const look = () => Promise.all(folders.map((folder) => folder.look()));
    await look();
    const timer = setInterval(look, this.lookAgainMs).unref();
    return async () => {
      clearInterval(timer);
      await Promise.all(folders.map((folder) => folder.close()));
      trees.close();
    };
  }
}

/** With one native handle per tree. */
async function libraryTrees(ignoreGlobs: readonly string[], chosen: { backend?: BackendType }): Promise<TreeWatcher> {
  const library = await import('@parcel/watcher');
  // The library knows a negated class only by its other sign.
  const ignore = ignoreGlobs.map((glob) => glob.replace(/(?<!\\)\[!/g, '[^'));
  const options = { ...chosen, ...(ignore.length > 0 && { ignore }) };
  return {
    subscribe: (folder, { changed, ended }) =>
      library.subscribe(
        folder,
        (error, events) => {
          if (error) ended(String(error));
          else changed(events.map(({ path, type }) => ({ path, kind: type })));
        },
        options,
      ),
    close: () => undefined,
  };
}
