import type { Absent } from './attrSignal.js';
import { lastPathSegment } from './paths.js';

export type AppFamily = 'vs' | 'vscode' | 'teams' | 'outlook' | 'browser' | 'agent' | 'other';

/** Its executable, its product names and its packages, the current one and two older ones. */
export const TEAMS_NAMES: readonly string[] = [
  'ms-teams',
  'teams',
  'microsoft teams',
  'msteams',
  'microsoftteams',
  'microsoft.teams',
];

/**
 * The names that identify a family. One application has several: the foreground window is reported by its friendly
 * name on Windows and by its executable elsewhere, and the microphone knows a packaged application only by its package.
 */
const FAMILY_BY_NAME: ReadonlyMap<string, AppFamily> = new Map<string, AppFamily>([
  ['devenv', 'vs'],
  ['microsoft visual studio', 'vs'],
  ['code', 'vscode'],
  ['code - insiders', 'vscode'],
  ['visual studio code', 'vscode'],
  ['visual studio code - insiders', 'vscode'],
  ...TEAMS_NAMES.map((name) => [name, 'teams'] as const),
  ['outlook', 'outlook'],
  ['olk', 'outlook'],
  ['microsoft outlook', 'outlook'],
  ['chrome', 'browser'],
  ['google chrome', 'browser'],
  ['msedge', 'browser'],
  ['microsoft edge', 'browser'],
  ['firefox', 'browser'],
  ['mozilla firefox', 'browser'],
  ['claude', 'agent'],
]);

/** The product names with which the window titles of each family end. */
export const PRODUCT_SUFFIXES: Readonly<Record<AppFamily, readonly string[]>> = {
  vs: ['microsoft visual studio', 'visual studio'],
  vscode: ['visual studio code', 'visual studio code - insiders', 'code - oss', 'vscodium'],
  teams: ['microsoft teams', 'teams'],
  outlook: ['microsoft outlook', 'outlook'],
  browser: ['google chrome', 'microsoft edge', 'mozilla firefox', 'chrome', 'edge', 'firefox'],
  agent: ['claude'],
  other: [],
};

/** The publisher id at the end of a package family name. */
const PACKAGE_PUBLISHER_ID = /_[a-z0-9]{13}$/;

export function appFamily(
  processName: string | Absent,
  fileName?: string | Absent,
  packageId?: string | Absent,
): AppFamily {
  const packaged = packagedNames(processName, packageId);
  for (const name of [normalizeAppName(processName), executableName(fileName), ...packaged]) {
    const family = FAMILY_BY_NAME.get(name);
    if (family !== undefined) return family;
  }
  // A last resort for a publisher that nobody listed. The name of a classic application is never guessed at.
  return packaged.some((name) => packagedNameMentions(name, 'teams')) ? 'teams' : 'other';
}

/** Trimmed, lower case, without ".exe": the form in which application names are compared. */
export function normalizeAppName(name: string | Absent): string {
  const text = (name ?? '').trim().toLowerCase();
  return text.endsWith('.exe') ? text.slice(0, -'.exe'.length) : text;
}

/** The normalised name of the executable at the end of a path. */
export function executableName(fileName: string | Absent): string {
  return normalizeAppName(lastPathSegment(fileName));
}

/** A package family name without its publisher id. */
export function packagedBaseName(name: string | Absent): string {
  return normalizeAppName(name).replace(PACKAGE_PUBLISHER_ID, '');
}

/** The names that provably come from a package family name. */
export function packagedNames(processName: string | Absent, packageId?: string | Absent): string[] {
  const processBase = packagedBaseName(processName);
  const packageBase = packagedBaseName(packageId);
  if (packageBase !== '') {
    return processBase === '' || processBase === packageBase ? [packageBase] : [packageBase, processBase];
  }
  // Without a package id only a publisher id in the process name itself gives a package away.
  return processBase === '' || processBase === normalizeAppName(processName) ? [] : [processBase];
}

/**
 * Whether a packaged name carries a product at the end of one of its words. Publishers put something in front
 * ("msteams"), but a longer word is another product ("teamspeak").
 */
export function packagedNameMentions(name: string, product: string): boolean {
  const text = normalizeAppName(name);
  const wanted = product.trim().toLowerCase();
  if (wanted === '') return false;
  for (let at = text.indexOf(wanted); at !== -1; at = text.indexOf(wanted, at + 1)) {
    if (!/[a-z]/.test(text[at + wanted.length] ?? '')) return true;
  }
  return false;
}

/** Every product and family name, lower case, each once. */
export function appNameWords(): string[] {
  return [...new Set([...Object.values(PRODUCT_SUFFIXES).flat(), ...FAMILY_BY_NAME.keys()])];
}
