/** Which data folder a run from the sources uses. */
export type DevProfile =
  | { readonly kind: 'none' }
  | { readonly kind: 'name'; readonly name: string }
  | { readonly kind: 'invalid'; readonly message: string };

export const NO_DEV_PROFILE: DevProfile = { kind: 'none' };

/** Marks a start with the user's session, which shows no window. */
export const AUTOSTART_FLAG = '--autostart';

const PROFILE_FLAG = '--profile';
const PROFILE_NAME = /^[a-z0-9][a-z0-9-]{0,39}$/;

const DEFAULT_SELFTEST_SECONDS = 25;

export function parseDevProfile(argv: readonly string[]): DevProfile {
  const at = argv.indexOf(PROFILE_FLAG);
  if (at === -1) return NO_DEV_PROFILE;
  const value = argv[at + 1] ?? '';
  const name = value.trim().toLowerCase();
  if (PROFILE_NAME.test(name)) return { kind: 'name', name };
  return {
    kind: 'invalid',
    message:
      `--profile ${JSON.stringify(value)}: a profile name is letters, digits and dashes, at most 40, ` +
      'for example --profile new. Nothing was started.',
  };
}

/** What another start needs to use the same data folder. */
export function profileFlags(profile: DevProfile): string[] {
  return profile.kind === 'name' ? [PROFILE_FLAG, profile.name] : [];
}

export function devUserDataFolder(devFolder: string, profile: DevProfile): string {
  return profile.kind === 'name' ? `${devFolder}-${profile.name}` : devFolder;
}

/** How long the self test records: always less than its watchdog allows. */
export function selftestSeconds(argv: readonly string[]): number {
  const at = argv.indexOf('--seconds');
  const seconds = Number.parseInt(at === -1 ? '' : (argv[at + 1] ?? ''), 10);
  return Number.isNaN(seconds) ? DEFAULT_SELFTEST_SECONDS : Math.min(45, Math.max(3, seconds));
}

/** The file that also gets the result line, for callers whom standard output doesn't reach. */
export function resultFilePath(argv: readonly string[]): string | null {
  const at = argv.indexOf('--out');
  const file = at === -1 ? undefined : argv[at + 1];
  return file === undefined || file.startsWith('--') || file.trim() === '' ? null : file;
}
