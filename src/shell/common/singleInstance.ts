import { truncateSync } from 'node:fs';
import { createServer, type Server, type Socket } from 'node:net';
import path from 'node:path';
import Database from 'better-sqlite3';
import { blockingSleep } from '../../shared/base/blockingSleep.js';
import type { Json, LockAnswer, Off, ShellInstance } from '../contract.js';
import { clearInstanceAddress, type InstanceAddress, isOpenToOthers, openInstanceAddress } from './instanceAddress.js';
import { SyncWorker } from './syncWorker.js';

const LOCK_FILE = 'instance.lock';
/** What SQLite says of a lock file that is not the empty one it should be. */
const DAMAGED = ['SQLITE_NOTADB', 'SQLITE_CORRUPT'];
const LARGEST_MESSAGE = 65_536;
/** On a busy machine the thread that tells the holder takes seconds to begin. */
const REACH_MS = 10_000;
/** Between two looks at a lock whose holder does not listen: it is starting or ending right now. */
const HANDOVER_STEP_MS = 50;

/**
 * One running program per user data folder. The lock is SQLite's file lock, the only one Node can take without native
 * code of our own: two can never have it, and the system frees it however its holder ended. Beside it the holder
 * listens on a socket for the starts that came after it, which also keeps its process running.
 */
export class SingleInstance implements ShellInstance {
  readonly #listeners = new Set<(data: Json | undefined) => void>();
  #early: (Json | undefined)[] = [];
  #lock: Database.Database | null = null;
  #server: Server | null = null;
  #address: InstanceAddress | null = null;
  readonly #messenger = new SyncWorker(new URL('./tellInstance.js', import.meta.url));

  constructor(
    private readonly userDataFolder: () => string,
    private readonly log: (message: string) => void,
  ) {}

  tryLock(data?: Json, reachMs = REACH_MS): LockAnswer {
    if (this.#lock) return 'locked';
    const folder = this.userDataFolder();
    const giveUpMs = performance.now() + reachMs;
    for (;;) {
      this.#lock = takeLock(path.join(folder, LOCK_FILE));
      if (this.#lock) {
        this.#listen(folder);
        return 'locked';
      }
      if (this.#tellHolder(folder, data, giveUpMs - performance.now())) return 'running';
      if (performance.now() >= giveUpMs) return 'unreached';
      blockingSleep(HANDOVER_STEP_MS);
    }
  }

  onSecondStart(run: (data: Json | undefined) => void): Off {
    this.#listeners.add(run);
    for (const data of this.#early.splice(0)) run(data);
    return () => this.#listeners.delete(run);
  }

  close(): void {
    this.#messenger.close();
    this.#server?.close();
    this.#address?.close();
    this.#lock?.close();
    this.#server = this.#address = this.#lock = null;
  }

  #tellHolder(folder: string, data: Json | undefined, timeoutMs: number): boolean {
    const address = openInstanceAddress(folder);
    try {
      const message = { socket: address.name, text: JSON.stringify({ data }) };
      return this.#messenger.ask<boolean>(message, timeoutMs) ?? false;
    } finally {
      address.close();
    }
  }

  #listen(folder: string): void {
    // Whoever may enter the folder may talk to us, so it has to be its owner's alone.
    if (isOpenToOthers(folder)) {
      this.log('other users can enter the data folder: a second start will not reach this one');
      return;
    }
    // Left by an instance that crashed; the lock says that it is gone.
    clearInstanceAddress(folder);
    this.#address = openInstanceAddress(folder);
    this.#server = createServer({ allowHalfOpen: false }, (socket) => this.#receive(socket));
    this.#server.on('error', (error) => this.log(`a second start will not reach this one: ${error.message}`));
    this.#server.listen(this.#address.name);
  }

  #receive(socket: Socket): void {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('error', () => {});
    socket.on('data', (chunk: string) => {
      text += chunk;
      if (text.length > LARGEST_MESSAGE) socket.destroy();
    });
    socket.on('end', () => {
      let data: Json | undefined;
      try {
        ({ data } = JSON.parse(text) as { data?: Json });
      } catch {
        return;
      }
      if (this.#listeners.size === 0) this.#early.push(data);
      for (const run of [...this.#listeners]) run(data);
    });
  }
}

function takeLock(file: string): Database.Database | null {
  try {
    return lockFile(file);
  } catch (error) {
    if (!DAMAGED.includes((error as { code?: string }).code ?? '')) throw error;
    // Emptied, not replaced: two starts that both found it damaged still meet at one file.
    truncateSync(file);
    return lockFile(file);
  }
}

function lockFile(file: string): Database.Database | null {
  const lock = new Database(file, { timeout: 0 });
  try {
    lock.exec('BEGIN EXCLUSIVE');
    return lock;
  } catch (error) {
    lock.close();
    if ((error as { code?: string }).code === 'SQLITE_BUSY') return null;
    throw error;
  }
}
