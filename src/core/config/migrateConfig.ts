import { migrateWorkspaceKey } from '../../shared/attribution/workContext.js';
import {
  DEFAULT_EXCLUSIONS,
  type ExclusionRule,
  LEGACY_TRACKER_TITLE_REGEXES,
  PREVIOUS_EXCLUSIONS,
  TRACKER_WINDOW_EXCLUSION,
} from '../../shared/config/exclusions.js';
import {
  DEFAULT_ALLOWED_ORIGINS,
  LOCAL_DEVELOPMENT_ORIGINS,
  PREVIOUS_ALLOWED_ORIGIN_DEFAULTS,
  PREVIOUS_PACKAGED_ORIGIN_DEFAULTS,
  PRODUCTION_ORIGINS,
  TEST_ENVIRONMENT_ORIGIN,
} from '../../shared/config/origins.js';
import { DEFAULT_FILE_EXCLUDE_GLOBS, PREVIOUS_FILE_EXCLUDE_GLOB_DEFAULTS } from '../../shared/config/remoteHosts.js';
import { LEGACY_WORKSPACE_ONLY_TITLE_MODE, type TrackerConfig } from '../../shared/config/schema.js';
import { isPlainObject } from '../../shared/model/validation.js';

export interface MigrationOptions {
  /** The parsed JSON of the file: the configuration cannot tell any more what the file left out. */
  readonly raw: unknown;
  /** True in an installed build. */
  readonly packaged?: boolean;
  /** The origins that hold a token. */
  readonly pairedOrigins?: readonly string[];
}

/**
 * Brings a configuration that an earlier version wrote up to date, with one note for the log per change. A list moves
 * to a newer default only while it still equals an earlier one; once the user has edited it, it is left alone.
 */
export function migrateConfig(
  config: TrackerConfig,
  { raw, packaged = false, pairedOrigins = [] }: MigrationOptions,
): { config: TrackerConfig; migrated: string[] } {
  const next = structuredClone(config);
  const file = isPlainObject(raw) ? raw : null;
  const migrated = [
    ...noteAddedSections(file),
    ...addExcludeGlobs(next),
    ...addExclusions(next),
    ...renameTrackerWindow(next),
    ...noteRenamedTitleMode(file),
    ...renameWorkspaceColours(next),
    ...addProductionOrigins(next),
    ...offerTestEnvironment(next, file),
  ];
  if (!packaged) {
    return { config: next, migrated };
  }
  const { config: restricted, removed } = restrictToProductionOrigins(next, pairedOrigins);
  if (removed.length > 0) {
    migrated.push(`api.allowedOrigins: removed the local development origins ${removed.join(', ')}`);
  }
  return { config: restricted, migrated };
}

/**
 * Takes the local development origins out of an untouched default list, as an installed build needs none of them. One
 * that a calendar is already paired through stays.
 */
export function restrictToProductionOrigins(
  config: TrackerConfig,
  pairedOrigins: readonly string[],
): { config: TrackerConfig; removed: string[] } {
  const { allowedOrigins } = config.api;
  if (!sameEntries(allowedOrigins, DEFAULT_ALLOWED_ORIGINS)) {
    return { config, removed: [] };
  }
  const removed = allowedOrigins.filter(
    (origin) => LOCAL_DEVELOPMENT_ORIGINS.includes(origin) && !pairedOrigins.includes(origin),
  );
  const kept = allowedOrigins.filter((origin) => !removed.includes(origin));
  return { config: { ...config, api: { ...config.api, allowedOrigins: kept } }, removed };
}

type RawFile = Readonly<Record<string, unknown>> | null;

/** The schema has filled these in already; the notes make the loader write them into the file. */
function noteAddedSections(file: RawFile): string[] {
  if (file === null) {
    return [];
  }
  const notes: string[] = [];
  if (!Object.hasOwn(file, 'microphone')) {
    notes.push('microphone: added the section (enabled, pollIntervalMs)');
  }
  if (!Object.hasOwn(file, 'telemetry')) {
    notes.push('telemetry: added the section (enabled: false, asked: false)');
  }
  const files = section(file, 'files');
  if (files !== null && !Object.hasOwn(files, 'folderLevels')) {
    notes.push('files.folderLevels: added the empty map (every tracked folder at level 0)');
  }
  return notes;
}

function addExcludeGlobs({ files }: TrackerConfig): string[] {
  if (!isUntouched(files.excludeGlobs, PREVIOUS_FILE_EXCLUDE_GLOB_DEFAULTS)) {
    return [];
  }
  const missing = DEFAULT_FILE_EXCLUDE_GLOBS.filter((glob) => !files.excludeGlobs.includes(glob));
  files.excludeGlobs.push(...missing);
  return missing.map((glob) => `files.excludeGlobs: added ${glob}`);
}

function addExclusions({ windows }: TrackerConfig): string[] {
  const has = (rule: ExclusionRule) => windows.exclusions.some((other) => sameRule(rule, other));
  if (windows.exclusions.length !== PREVIOUS_EXCLUSIONS.length || !PREVIOUS_EXCLUSIONS.every(has)) {
    return [];
  }
  const missing = DEFAULT_EXCLUSIONS.filter((rule) => !has(rule));
  windows.exclusions.push(...structuredClone(missing));
  return missing.map((rule) => `windows.exclusions: added ${rule.label ?? JSON.stringify(rule.match)}`);
}

function renameTrackerWindow({ windows }: TrackerConfig): string[] {
  const rule = windows.exclusions.find(({ match }) => LEGACY_TRACKER_TITLE_REGEXES.includes(match.titleRegex ?? ''));
  const { titleRegex } = TRACKER_WINDOW_EXCLUSION.match;
  if (rule === undefined || titleRegex === undefined) {
    return [];
  }
  rule.match.titleRegex = titleRegex;
  return ['windows.exclusions: the rule for the tracker window matches the new name "Orvane Novlet" too'];
}

function noteRenamedTitleMode(file: RawFile): string[] {
  return section(file, 'claude')?.['titles'] === LEGACY_WORKSPACE_ONLY_TITLE_MODE
    ? ['claude.titles: projectOnly is now called workspaceOnly']
    : [];
}

function renameWorkspaceColours({ colours }: TrackerConfig): string[] {
  const notes: string[] = [];
  const pins = Object.entries(colours.byContext).flatMap(([key, pin]) => {
    const newKey = migrateWorkspaceKey(key);
    if (newKey === key) {
      return [[key, pin] as const];
    }
    notes.push(`colours.byContext: ${key} is now ${newKey}`);
    // A pin under the new key is the more recent choice.
    return Object.hasOwn(colours.byContext, newKey) ? [] : [[newKey, pin] as const];
  });
  colours.byContext = Object.fromEntries(pins);
  return notes;
}

function addProductionOrigins({ api }: TrackerConfig): string[] {
  const missing = PRODUCTION_ORIGINS.filter((origin) => !api.allowedOrigins.includes(origin));
  if (missing.length === 0 || !isUntouched(api.allowedOrigins, PREVIOUS_ALLOWED_ORIGIN_DEFAULTS)) {
    return [];
  }
  const others = api.allowedOrigins.filter((origin) => !PRODUCTION_ORIGINS.includes(origin));
  api.allowedOrigins = [...PRODUCTION_ORIGINS, ...others];
  return [`api.allowedOrigins: added ${missing.join(', ')}`];
}

/** Happens once: from then on a list without the test environment is the user's choice. */
function offerTestEnvironment({ api }: TrackerConfig, file: RawFile): string[] {
  const rawApi = section(file, 'api');
  if (rawApi === null || !Object.hasOwn(rawApi, 'allowedOrigins') || Object.hasOwn(rawApi, 'testEnvironmentOffered')) {
    return [];
  }
  const notes: string[] = [];
  if (isUntouched(api.allowedOrigins, PREVIOUS_PACKAGED_ORIGIN_DEFAULTS)) {
    api.allowedOrigins.push(TEST_ENVIRONMENT_ORIGIN);
    notes.push(`api.allowedOrigins: added ${TEST_ENVIRONMENT_ORIGIN}`);
  }
  api.testEnvironmentOffered = true;
  notes.push('api.testEnvironmentOffered: added (a removed test environment is not added again)');
  return notes;
}

function section(file: RawFile, name: string): RawFile {
  const value = file?.[name];
  return isPlainObject(value) ? value : null;
}

function isUntouched(list: readonly string[], earlierDefaults: readonly (readonly string[])[]): boolean {
  return earlierDefaults.some((earlier) => sameEntries(list, earlier));
}

/** Whether a list still holds what a default holds, in any order. */
function sameEntries(list: readonly string[], earlier: readonly string[]): boolean {
  return list.length === earlier.length && earlier.every((entry) => list.includes(entry));
}

/** Labels do not matter: they are texts for the settings. */
function sameRule(a: ExclusionRule, b: ExclusionRule): boolean {
  const keys = ['name', 'pathGlob', 'bundleId', 'titleRegex'] as const;
  return a.mode === b.mode && keys.every((key) => (a.match[key] ?? '') === (b.match[key] ?? ''));
}
