import { stat } from 'node:fs/promises';
import type { AsyncSubscription, BackendType, Event } from '@parcel/watcher';
import type { FileChangeEvent, FileWatcher, WatcherStatus } from '../../core/providers/ports.js';
import { createSerialQueue } from '../../shared/base/serialQueue.js';
import type { Clock } from '../../shared/model/clock.js';

/** Left to choose by itself, the library would first look for a service of its own. */
const BACKENDS: Partial<Record<NodeJS.Platform, BackendType>> = {
  win32: 'windows',
  darwin: 'fs-events',
  linux: 'inotify',
};

/**
 * The library keeps one native watch for all subscriptions to a folder, and ends it in the background. A subscription
 * that began meanwhile would stay silent, so in the whole process one change waits for the other.
 */
const inTurn = createSerialQueue();

type Listener = (events: readonly FileChangeEvent[]) => void;

/** What one call of `watch` reports; a later call gets its own. */
interface Watch {
  readonly backend: BackendType | undefined;
  watching: string[];
  readonly skipped: { readonly root: string; readonly reason: string }[];
  error?: string;
}

/** Watches whole folder trees, with one native handle per tree. */
export class NativeFileWatcher implements FileWatcher {
  #latest: Watch | null = null;

  constructor(private readonly clock: Clock) {}

  status(): WatcherStatus {
    if (!this.#latest) return { watching: [], skipped: [] };
    const { backend, watching, skipped, error } = this.#latest;
    return {
      ...(backend !== undefined && { backend }),
      watching: [...watching],
      skipped: [...skipped],
      ...(error !== undefined && { error }),
    };
  }

  async watch(
    roots: readonly string[],
    ignoreGlobs: readonly string[],
    listener: Listener,
  ): Promise<() => Promise<void>> {
    const backend = BACKENDS[process.platform];
    const watch: Watch = { backend, watching: [], skipped: [] };
    this.#latest = watch;

    // Loaded only now: a missing binary costs the file changes and nothing else.
    let library: typeof import('@parcel/watcher');
    try {
      library = await import('@parcel/watcher');
    } catch (error) {
      const reason = `the file watcher could not be loaded: ${String(error)}`;
      watch.error = reason;
      watch.skipped.push(...roots.map((root) => ({ root, reason })));
      return async () => undefined;
    }

    const options = {
      // The library knows a negated class only by its other sign.
      ...(ignoreGlobs.length > 0 && { ignore: ignoreGlobs.map((glob) => glob.replace(/(?<!\\)\[!/g, '[^')) }),
      ...(backend !== undefined && { backend }),
    };
    let subscriptions: AsyncSubscription[] = [];
    for (const root of roots) {
      if (!(await isFolder(root))) {
        watch.skipped.push({ root, reason: 'the folder does not exist' });
        continue;
      }
      try {
        const deliver = (error: Error | null, events: Event[]) => this.#deliver(watch, root, listener, error, events);
        subscriptions.push(await inTurn(() => library.subscribe(root, deliver, options)));
        watch.watching.push(root);
      } catch (error) {
        watch.skipped.push({ root, reason: String(error) });
      }
    }
    return async () => {
      const released = subscriptions;
      subscriptions = [];
      // A release fails only for a subscription that is already gone.
      await inTurn(() => Promise.allSettled(released.map((subscription) => subscription.unsubscribe())));
      watch.watching = [];
    };
  }

  #deliver(watch: Watch, root: string, listener: Listener, error: Error | null, events: readonly Event[]): void {
    if (error) {
      const reason = String(error);
      const isKnown = watch.skipped.some((each) => each.root === root && each.reason === reason);
      if (!isKnown) watch.skipped.push({ root, reason });
      return;
    }
    const atMs = Math.round(this.clock.now());
    const changes = events
      .filter(({ path }) => path !== '')
      .map(({ path, type }): FileChangeEvent => ({ path, kind: type, atMs, root }));
    if (changes.length === 0) return;
    try {
      listener(changes);
    } catch {
      // The listener reports its own failures; later batches must still arrive.
    }
  }
}

async function isFolder(path: string): Promise<boolean> {
  try {
    return (await stat(path)).isDirectory();
  } catch {
    return false;
  }
}
