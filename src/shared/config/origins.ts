import type { BilingualText } from '../i18n/texts.js';

// The addresses of the calendar web app. A build for a real deployment puts its own host names here; the reserved
// top-level domain keeps anybody from owning an address that is allowed by default.
const RELEASE_ORIGIN = 'https://calendar.orvane.example';
const RELEASE_CANDIDATE_ORIGIN = 'https://calendar-rc.orvane.example';
const PREVIEW_ORIGIN = 'https://calendar-preview.orvane.example';

/** The calendar's test environment, where sandbox tenants live. */
export const TEST_ENVIRONMENT_ORIGIN = 'https://calendar-dev.orvane.example';

/** The calendar's public sites, in the order in which the pairing area offers them. */
export const PRODUCTION_ORIGINS: readonly string[] = [RELEASE_ORIGIN, RELEASE_CANDIDATE_ORIGIN, PREVIEW_ORIGIN];

/** Local builds of the calendar, on the ports registered with its sign-in service. */
export const LOCAL_DEVELOPMENT_ORIGINS: readonly string[] = [
  'https://localhost:44312',
  'https://localhost:44313',
  'https://localhost:44314',
  'https://localhost:44315',
  'https://localhost:44316',
];

export const DEVELOPMENT_ORIGINS: readonly string[] = [TEST_ENVIRONMENT_ORIGIN, ...LOCAL_DEVELOPMENT_ORIGINS];

export const DEFAULT_ALLOWED_ORIGINS: readonly string[] = [...PRODUCTION_ORIGINS, ...DEVELOPMENT_ORIGINS];

/** The defaults from before the release-candidate and preview sites were added. */
export const PREVIOUS_ALLOWED_ORIGIN_DEFAULTS: readonly (readonly string[])[] = [
  [RELEASE_ORIGIN, ...DEVELOPMENT_ORIGINS],
  [RELEASE_ORIGIN],
];

/** What an installed build wrote before it allowed the test environment. */
export const PREVIOUS_PACKAGED_ORIGIN_DEFAULTS: readonly (readonly string[])[] = [PRODUCTION_ORIGINS];

export interface OriginEnvironment {
  readonly label: BilingualText | null;
  readonly isTestEnvironment: boolean;
}

export const ORIGIN_ENVIRONMENTS: ReadonlyMap<string, OriginEnvironment> = new Map([
  [RELEASE_ORIGIN, { label: null, isTestEnvironment: false }],
  [RELEASE_CANDIDATE_ORIGIN, { label: { de: 'RC', en: 'RC' }, isTestEnvironment: false }],
  [PREVIEW_ORIGIN, { label: { de: 'Preview', en: 'Preview' }, isTestEnvironment: false }],
  [
    TEST_ENVIRONMENT_ORIGIN,
    { label: { de: 'Dev · Testumgebung', en: 'Dev · test environment' }, isTestEnvironment: true },
  ],
]);

/** How the pairing views label an origin. */
export function originEnvironment(origin: string): OriginEnvironment {
  return ORIGIN_ENVIRONMENTS.get(origin) ?? { label: null, isTestEnvironment: false };
}

/** The calendar's public sites always stay allowed; every other origin is the user's to remove. */
export function isRemovableOrigin(origin: string): boolean {
  return !PRODUCTION_ORIGINS.includes(origin);
}

/** The calendar's web site. A build for a real deployment puts its own address here. */
export const WEBSITE_HOST = 'www.orvane.example';
