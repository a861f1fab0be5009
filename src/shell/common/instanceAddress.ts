import { createHash } from 'node:crypto';
import { closeSync, constants, openSync, rmSync, statSync } from 'node:fs';
import path from 'node:path';

const SOCKET_FILE = 'instance.sock';

/** Where the program that holds a folder listens for later starts. */
export interface InstanceAddress {
  readonly name: string;
  close(): void;
}

export function openInstanceAddress(folder: string): InstanceAddress {
  if (process.platform === 'win32') {
    const id = createHash('sha256').update(path.resolve(folder).toLowerCase()).digest('hex').slice(0, 32);
    return { name: `\\\\.\\pipe\\orvane-novlet-${id}`, close: () => {} };
  }
  if (process.platform !== 'linux') return { name: path.join(folder, SOCKET_FILE), close: () => {} };
  // The system takes at most 107 bytes as the name of a socket; through its handle a folder may lie as deep as it likes.
  const handle = openSync(folder, constants.O_RDONLY | constants.O_DIRECTORY);
  return { name: `/proc/self/fd/${handle}/${SOCKET_FILE}`, close: () => closeSync(handle) };
}

/** Removes the socket of a holder that crashed. */
export function clearInstanceAddress(folder: string): void {
  rmSync(path.join(folder, SOCKET_FILE), { force: true });
}

/** Whether other users could talk to the holder. A pipe of Windows takes nothing from them. */
export function isOpenToOthers(folder: string): boolean {
  return process.platform !== 'win32' && (statSync(folder).mode & 0o077) !== 0;
}
