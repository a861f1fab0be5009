import { posix as path } from 'node:path';
import { MAC_BUNDLE_ID } from '../../shared/config/distribution.js';

export const MAC_APP_BUNDLE_NAME = 'Orvane Novlet.app';
/** A bundle without it never updates. */
export const VELOPACK_UPDATER = 'Contents/MacOS/UpdateMac';
export const MDFIND_QUERY = `kMDItemCFBundleIdentifier == '${MAC_BUNDLE_ID}'`;

/** The file system as the search sees it. */
export interface LegacyCopyProbe {
  exists(path: string): boolean;
  /** Throws when the path cannot be resolved. */
  realpath(path: string): string;
  /** Null when the file cannot be read. */
  readText(path: string): string | null;
}

export interface LegacyCopySearch {
  readonly candidates: readonly string[];
  readonly ownBundle: string;
  readonly home: string;
  readonly probe: LegacyCopyProbe;
}

/** The real paths of the copies that came from the earlier disk image, each once. Never the running one. */
export function findLegacyMacCopies({ candidates, ownBundle, home, probe }: LegacyCopySearch): string[] {
  const own = realPathOf(ownBundle, probe) ?? ownBundle;
  const bundles = candidates
    .filter((candidate) => candidate.endsWith('.app') && probe.exists(candidate))
    .map((candidate) => realPathOf(candidate, probe))
    .filter((bundle) => bundle !== null);
  return [...new Set(bundles)].filter(
    (bundle) =>
      bundle !== own &&
      isInstallationPlace(bundle, home) &&
      bundleIdentifier(probe.readText(path.join(bundle, 'Contents/Info.plist')) ?? '') === MAC_BUNDLE_ID &&
      !probe.exists(path.join(bundle, VELOPACK_UPDATER)),
  );
}

/** Where to look when Spotlight is off or has not seen a copy yet. */
export function fixedCandidates(home: string): string[] {
  return ['/', home].map((root) => path.join(root, 'Applications', MAC_APP_BUNDLE_NAME));
}

export function parseMdfindOutput(output: string): string[] {
  return output
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line.endsWith('.app'));
}

/** The executable lies in `<bundle>/Contents/MacOS`. */
export function bundleOfExecutable(executable: string): string {
  return path.resolve(path.dirname(executable), '..', '..');
}

/** Null also for a binary property list, which no build of ours ever had. */
export function bundleIdentifier(infoPlist: string): string | null {
  return /<key>CFBundleIdentifier<\/key>\s*<string>([^<]*)<\/string>/.exec(infoPlist)?.[1]?.trim() ?? null;
}

function realPathOf(file: string, probe: LegacyCopyProbe): string | null {
  try {
    return probe.realpath(file);
  } catch {
    return null;
  }
}

/** Not a mounted disk image, the Bin, or a folder that installers unpack into. */
function isInstallationPlace(bundle: string, home: string): boolean {
  const passing = [
    '/Volumes',
    path.join(home, '.Trash'),
    path.join(home, 'Library/Caches'),
    '/tmp',
    '/private/tmp',
    '/private/var/folders',
  ];
  return !passing.some((folder) => bundle.startsWith(`${folder}/`));
}
