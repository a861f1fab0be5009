import { existsSync, readFileSync, realpathSync } from 'node:fs';
import os from 'node:os';
import {
  bundleOfExecutable,
  findLegacyMacCopies,
  fixedCandidates,
  type LegacyCopyProbe,
  MDFIND_QUERY,
  parseMdfindOutput,
} from '../../core/update/legacyMacCopies.js';
import { readTool } from '../../platform/tools.js';
import { errorText } from '../../shared/base/text.js';
import type { LegacyCopiesAnswer } from '../../shared/bridge/data.js';
import { t } from '../../shared/i18n/texts.js';

/** Spotlight answers in well under a second. */
export const MDFIND_TIMEOUT_MS = 10_000;
const MDFIND_MAX_BYTES = 1024 * 1024;

export interface LegacyCopiesPorts {
  readonly find: () => Promise<readonly string[]>;
  readonly trashItem: (path: string) => Promise<void>;
}

/** Copies of the earlier disk image on this Mac. They share data folder and lock with this one, and never update. */
export class LegacyMacCopies {
  #lastLook: Promise<readonly string[]> | null = null;

  constructor(
    private readonly enabled: boolean,
    private readonly deps: LegacyCopiesPorts,
  ) {}

  /** Looks once per start, and only when somebody asks. */
  list(): Promise<readonly string[]> {
    return this.#lastLook ?? this.#look();
  }

  /** Moves only what a fresh look finds: the window cannot name another path, and it may have stood open for hours. */
  async trash(file: string): Promise<LegacyCopiesAnswer> {
    const copies = await this.#look();
    if (!copies.includes(file)) return { copies, error: t(NO_LONGER_THERE) };
    try {
      await this.deps.trashItem(file);
    } catch (error) {
      return { copies, error: `${t(NOT_MOVED)}: ${errorText(error)}` };
    }
    return { copies: await this.#look(), error: '' };
  }

  #look(): Promise<readonly string[]> {
    this.#lastLook = this.enabled ? this.deps.find() : Promise.resolve([]);
    return this.#lastLook;
  }
}

const NO_LONGER_THERE = { de: 'Diese Kopie ist nicht mehr da.', en: 'This copy is no longer there.' };
const NOT_MOVED = {
  de: 'Die Kopie konnte nicht in den Papierkorb gelegt werden',
  en: 'The copy could not be moved to the Trash',
};

/** The old copies beside the bundle that this executable lives in. */
export async function findCopiesOnThisMac(executable: string, home = os.homedir()): Promise<string[]> {
  const limits = { timeoutMs: MDFIND_TIMEOUT_MS, maxBytes: MDFIND_MAX_BYTES };
  // Spotlight may be switched off; the usual folders are looked at all the same.
  const indexed = await readTool('mdfind', [MDFIND_QUERY], limits).then(parseMdfindOutput, () => []);
  const candidates = [...indexed, ...fixedCandidates(home)];
  return findLegacyMacCopies({ candidates, ownBundle: bundleOfExecutable(executable), home, probe: DISK });
}

const DISK: LegacyCopyProbe = {
  exists: existsSync,
  // The system's own also settles upper and lower case, which the disk of a Mac does not tell apart.
  realpath: (path) => realpathSync.native(path),
  readText: (path) => {
    try {
      return readFileSync(path, 'utf8');
    } catch {
      return null;
    }
  },
};
