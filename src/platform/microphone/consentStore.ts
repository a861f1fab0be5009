import type { CapturingApp } from '../../core/providers/ports.js';
import { imageNameOf, packagedProcessName, withoutExe } from './processNames.js';

/** Where Windows notes for the current user which application uses the microphone. */
export const MICROPHONE_CONSENT_KEY =
  'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\CapabilityAccessManager\\ConsentStore\\microphone';

/** An application that ended without noting its stop would otherwise seem to record for ever. */
const MAX_START_AGE_MS = 12 * 60 * 60 * 1000;

// Windows counts times in steps of 100 ns since 1601. They exceed what a number can hold exactly.
const FILETIME_EPOCH_DIFFERENCE = 116_444_736_000_000_000n;
const FILETIME_PER_MS = 10_000n;

const STORE_MARKER = '\\consentstore\\microphone\\';
const DESKTOP_PROGRAMS = 'nonpackaged';

/** What the store keeps of one application that ever used the microphone. */
export interface ConsentEntry {
  /** The executable of a desktop program; null for a packaged application. */
  readonly path: string | null;
  /** Null for a desktop program. */
  readonly packageFamilyName: string | null;
  readonly startFileTime: bigint;
  /** 0 while the microphone is in use. */
  readonly stopFileTime: bigint;
}

/** Reads what the registry tool prints of the store and everything below it. */
export function parseConsentStore(text: string): ConsentEntry[] {
  const entries: ConsentEntry[] = [];
  let times = new Map<string, bigint>();
  let identity: Pick<ConsentEntry, 'path' | 'packageFamilyName'> | null = null;
  const finish = () => {
    // A key without times only ever got the permission.
    if (!identity || times.size === 0) return;
    const time = (name: string) => times.get(name) ?? 0n;
    entries.push({ ...identity, startFileTime: time('LastUsedTimeStart'), stopFileTime: time('LastUsedTimeStop') });
  };
  for (const line of text.split(/\r?\n/)) {
    if (line.trim() === '') continue;
    if (/^\S/.test(line)) {
      finish();
      times = new Map();
      identity = identityOf(line.trim());
      continue;
    }
    const [, name, value] = /^\s+(LastUsedTimeStart|LastUsedTimeStop)\s+REG_[A-Z_]+\s+(.*)$/.exec(line) ?? [];
    if (name !== undefined && value !== undefined) times.set(name, parseRegQword(value));
  }
  finish();
  return entries;
}

/** A number as the registry tool prints it; 0 for anything else. */
export function parseRegQword(text: string): bigint {
  const trimmed = text.trim().toLowerCase();
  return /^(?:0x[0-9a-f]+|\d+)$/.test(trimmed) ? BigInt(trimmed) : 0n;
}

/** The applications that hold the microphone according to the store, as far as it can still be true. */
export function capturingCandidates(entries: readonly ConsentEntry[], nowMs: number): ConsentEntry[] {
  return entries.filter(
    ({ startFileTime, stopFileTime }) => stopFileTime === 0n && isFresh(fileTimeToMs(startFileTime), nowMs),
  );
}

/** Drops the desktop programs that no longer run. A packaged application has no process name to look for. */
export function filterStaleCandidates(
  entries: readonly ConsentEntry[],
  runningImages: ReadonlySet<string>,
): CapturingApp[] {
  return entries.flatMap(({ path, packageFamilyName }): CapturingApp[] => {
    if (path !== null) {
      const image = imageNameOf(path);
      return runningImages.has(image) ? [{ processName: withoutExe(image), path }] : [];
    }
    const packageId = packageFamilyName ?? '';
    const processName = packagedProcessName(packageId);
    return processName === '' ? [] : [{ processName, packageId }];
  });
}

function fileTimeToMs(fileTime: bigint): number {
  return fileTime <= FILETIME_EPOCH_DIFFERENCE ? 0 : Number((fileTime - FILETIME_EPOCH_DIFFERENCE) / FILETIME_PER_MS);
}

/** A start in the future is a clock change, and as unusable as one from last year. */
function isFresh(startMs: number, nowMs: number): boolean {
  return startMs !== 0 && Math.abs(nowMs - startMs) <= MAX_START_AGE_MS;
}

/** Whose key a line names; null for the store itself and for the folder of the desktop programs. */
function identityOf(key: string): Pick<ConsentEntry, 'path' | 'packageFamilyName'> | null {
  const marker = key.toLowerCase().indexOf(STORE_MARKER);
  const name = marker < 0 ? '' : key.slice(marker + STORE_MARKER.length);
  if (name === '' || name.toLowerCase() === DESKTOP_PROGRAMS) return null;
  if (!name.toLowerCase().startsWith(`${DESKTOP_PROGRAMS}\\`)) return { path: null, packageFamilyName: name };
  // A key name cannot hold a backslash.
  return { path: name.slice(DESKTOP_PROGRAMS.length + 1).replaceAll('#', '\\'), packageFamilyName: null };
}
