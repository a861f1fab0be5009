import { parentPort } from 'node:worker_threads';
import { compileExcludeGlobs } from '../../core/files/excludeGlobs.js';
import type { TreeMessage, TreeWish } from './treeThread.js';
import { TreeWatch } from './treeWatch.js';

parentPort?.on('message', ({ folder, excludeGlobs, port }: TreeWish) => {
  const send = (message: TreeMessage) => port.postMessage(message);
  try {
    const tree = new TreeWatch(folder, compileExcludeGlobs(excludeGlobs), {
      changed: (changes) => send({ state: 'changed', changes }),
      incomplete: (problem) => send({ state: 'incomplete', problem }),
    });
    port.on('close', () => tree.close());
    send({ state: 'watched' });
  } catch (error) {
    send({ state: 'failed', reason: error instanceof Error ? error.message : String(error) });
  }
});
