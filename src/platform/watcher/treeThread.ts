import { MessageChannel, type MessagePort, Worker } from 'node:worker_threads';
import type { Subscription, TreeChange, TreeListener } from './folderWatch.js';

const ENDED = 'the thread that watches the folders ended';

/** A tree to watch; it is watched until the port closes. */
export interface TreeWish {
  readonly folder: string;
  readonly excludeGlobs: readonly string[];
  readonly port: MessagePort;
}

export type TreeMessage =
  | { readonly state: 'watched' }
  | { readonly state: 'failed'; readonly reason: string }
  | { readonly state: 'incomplete'; readonly problem: string | null }
  | { readonly state: 'changed'; readonly changes: readonly TreeChange[] };

/** Watches trees in a thread of its own, which begins with the first of them. */
export class TreeThread {
  #worker: Worker | null = null;

  constructor(private readonly excludeGlobs: readonly string[]) {}

  subscribe(folder: string, listener: TreeListener): Promise<Subscription> {
    const { port1: port, port2 } = new MessageChannel();
    const wish: TreeWish = { folder, excludeGlobs: this.excludeGlobs, port: port2 };
    this.#start().postMessage(wish, [port2]);
    return new Promise((resolve, reject) => {
      let isReleased = false;
      const unsubscribe = async () => {
        isReleased = true;
        port.close();
      };
      port.on('message', (message: TreeMessage) => {
        if (message.state === 'changed') listener.changed(message.changes);
        else if (message.state === 'incomplete') listener.incomplete(message.problem);
        else if (message.state === 'watched') resolve({ unsubscribe });
        else {
          void unsubscribe();
          reject(new Error(message.reason));
        }
      });
      port.on('close', () => {
        reject(new Error(ENDED));
        if (!isReleased) listener.ended(ENDED);
      });
    });
  }

  close(): void {
    void this.#worker?.terminate();
    this.#worker = null;
  }

  #start(): Worker {
    if (this.#worker) return this.#worker;
    const worker = new Worker(new URL('./treeWorker.js', import.meta.url), { execArgv: [] });
    // Its trees hear of the end by their ports, and the next one begins another thread.
    const forget = () => {
      if (this.#worker === worker) this.#worker = null;
    };
    worker.on('error', forget).on('exit', forget);
    this.#worker = worker;
    return worker;
  }
}
