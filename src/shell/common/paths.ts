import { chmodSync, existsSync, readFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import type { PathKind, ShellPaths, StartCommand } from '../contract.js';

export class ProgramPaths implements ShellPaths {
  readonly packaged: boolean;
  readonly version: string;
  readonly #appFolder = folderOfPackage(path.dirname(fileURLToPath(import.meta.url)));
  #name = '';
  #userData: string | null = null;

  /** `appDataFolder`: where this system's programs keep their data. */
  constructor(private readonly appDataFolder: () => string) {
    const { version } = JSON.parse(readFileSync(path.join(this.#appFolder, 'package.json'), 'utf8')) as {
      version: string;
    };
    this.version = version;
    this.packaged = !existsSync(path.join(this.#appFolder, 'src'));
  }

  /** What the program calls itself towards the system; empty before `setIdentity`. */
  get name(): string {
    return this.#name;
  }

  /** The same for people: "orvane-novlet" as "Orvane Novlet". */
  get displayName(): string {
    return this.#name.replace(/(^|-)(\w)/g, (_, dash: string, letter: string) => (dash && ' ') + letter.toUpperCase());
  }

  setIdentity(name: string): void {
    this.#name = name;
  }

  startCommand(): StartCommand {
    // Node.js has made the path of the entry script absolute.
    return { executable: process.execPath, args: process.argv.slice(1, 2) };
  }

  setUserData(folder: string): void {
    this.#userData = path.resolve(folder);
    try {
      // What a day was spent on is nobody else's business.
      chmodSync(this.#userData, 0o700);
    } catch {
      // Some mounted file systems know no modes; the folder is then as private as the mount.
    }
  }

  path(kind: PathKind): string {
    switch (kind) {
      case 'appData':
        return this.appDataFolder();
      case 'userData':
        if (this.#userData === null) throw new Error('the user data folder is not set yet');
        return this.#userData;
      case 'temp':
        return os.tmpdir();
      case 'app':
      case 'resources':
        return this.#appFolder;
      case 'exe':
        return process.execPath;
    }
  }
}

/** The translated files lie at different depths in a build and in a test run; the package file is the fixed point. */
function folderOfPackage(folder: string): string {
  let candidate = folder;
  while (!existsSync(path.join(candidate, 'package.json'))) {
    const parent = path.dirname(candidate);
    if (parent === candidate) throw new Error(`no package.json above ${folder}`);
    candidate = parent;
  }
  return candidate;
}
