import { open, readdir } from 'node:fs/promises';
import path from 'node:path';
import { listBackups } from './backups.js';
import { listQuarantines } from './recovery.js';

/** The longest text that is found across the end of a chunk. */
const OVERLAP_BYTES = 256;

/**
 * The backups and the folders of damaged databases that hold a text. It reads their bytes: a damaged database cannot be
 * asked, and no copy is changed by the look. Rejects when one cannot be read.
 */
export async function findCopiesWith(text: RegExp, backupsPath: string, userDataPath: string): Promise<string[]> {
  const found: string[] = [];
  for (const backup of listBackups(backupsPath)) {
    if (await holds(backup.path, text)) found.push(backup.path);
  }
  for (const folder of listQuarantines(userDataPath)) {
    const files = (await readdir(folder, { withFileTypes: true })).filter((entry) => entry.isFile());
    const answers = await Promise.all(files.map(({ name }) => holds(path.join(folder, name), text)));
    if (answers.includes(true)) found.push(folder);
  }
  return found;
}

async function holds(filePath: string, text: RegExp): Promise<boolean> {
  const file = await open(filePath);
  try {
    let read = '';
    for await (const chunk of file.createReadStream({ encoding: 'latin1' })) {
      read = read.slice(-OVERLAP_BYTES) + chunk;
      if (text.test(read)) return true;
    }
    return false;
  } finally {
    // Waited for: Windows removes no folder in which a file is open.
    await file.close();
  }
}
