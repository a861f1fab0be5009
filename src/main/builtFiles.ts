import path from 'node:path';
import { fileURLToPath } from 'node:url';

/** The built program: pages and bridge scripts lie beside the main process's own modules. */
export const BUILT = path.resolve(path.dirname(fileURLToPath(import.meta.url)), '..');

export const PAGES_FOLDER = path.join(BUILT, 'ui');

export function bridgeFile(window: 'tracker' | 'note' | 'pairing'): string {
  return path.join(BUILT, 'bridge', `${window}Bridge.js`);
}
