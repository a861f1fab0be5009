import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';

/** A folder of its own for one test, gone afterwards. */
export function tempFolder(t: { after(cleanUp: () => void): void }): string {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'orvane-test-'));
  t.after(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}
