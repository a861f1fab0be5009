import { existsSync, readFileSync, renameSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { errorText } from '../../shared/base/text.js';
import { parseConfig, type TrackerConfig } from '../../shared/config/schema.js';
import { isMissing } from '../fs/fsPort.js';
import { writeFileAtomicSync } from '../fs/writeFileAtomic.js';
import { parseTokenFile, TOKEN_FILE_NAME } from '../http/tokenFile.js';
import { applyPrototypeDefaults, type MachineEnvironment } from './machineDefaults.js';
import { migrateConfig, restrictToProductionOrigins } from './migrateConfig.js';

export const CONFIG_FILE_NAME = 'config.json';

/** The error code of an unusable file, which the collector `config` reports. */
export const INVALID_CONFIG_CODE = 'invalid_config';

export interface ConfigLoadOptions {
  readonly filePath: string;
  /** The time of the load, for the name of an unusable file that is moved aside. */
  readonly nowMs: number;
  /** Completes a configuration with what depends on the machine. `file` is the parsed JSON that it was read from. */
  readonly fill?: (config: TrackerConfig, file: unknown) => TrackerConfig;
  /** True in an installed build. */
  readonly packaged?: boolean;
  /** The origins that hold a token. */
  readonly pairedOrigins?: readonly string[];
}

export type ConfigLoadResult =
  | { readonly outcome: 'created'; readonly config: TrackerConfig }
  /** `migrated` has one line per repair that the file needed. */
  | { readonly outcome: 'loaded'; readonly config: TrackerConfig; readonly migrated?: readonly string[] }
  /** The file could not be used, and the defaults are in force. Without a `quarantinePath` it is still in its place. */
  | {
      readonly outcome: 'invalid';
      readonly config: TrackerConfig;
      readonly error: string;
      readonly quarantinePath?: string;
    };

/**
 * Reads the configuration, or creates the file when it is missing. What the file holds can never fail the start, and
 * no text of the user is lost: an unusable file is moved aside before the defaults take its place.
 */
export function loadOrCreateConfig(options: ConfigLoadOptions): ConfigLoadResult {
  const { filePath, fill = (config) => config } = options;
  let text: string;
  try {
    text = readFileSync(filePath, 'utf8');
  } catch (error) {
    const config = freshConfig(options);
    if (isMissing(error)) {
      saveConfigFile(filePath, config);
      return { outcome: 'created', config };
    }
    // A file that is there but cannot be read may be perfectly fine: it stays where it is.
    return { outcome: 'invalid', config, error: errorText(error) };
  }

  let repaired: ReturnType<typeof migrateConfig>;
  try {
    const raw: unknown = JSON.parse(text);
    repaired = migrateConfig(fill(parseConfig(raw), raw), { ...options, raw });
  } catch (error) {
    return startAfresh(options, errorText(error));
  }
  const { config, migrated } = repaired;
  if (migrated.length === 0) {
    return { outcome: 'loaded', config };
  }
  trySaving(filePath, config);
  return { outcome: 'loaded', config, migrated };
}

/** The text of the file: every key with its value, in a form that a person can read and edit. */
export function serializeConfig(config: TrackerConfig): string {
  return `${JSON.stringify(config, null, 2)}\n`;
}

export function saveConfigFile(filePath: string, config: TrackerConfig): void {
  writeFileAtomicSync(filePath, serializeConfig(config));
}

/** The name of an unusable file that is moved aside, free of characters that a file system forbids. */
export function quarantineFileName(atMs: number): string {
  const stamp = new Date(Number.isFinite(atMs) ? atMs : 0).toISOString().replace(/[:.]/g, '-');
  return `config.invalid-${stamp}.json`;
}

export function configFilePath(userDataFolder: string): string {
  return join(userDataFolder, CONFIG_FILE_NAME);
}

/** Loads the configuration of this machine's user. */
export function loadConfig(userDataFolder: string, packaged: boolean): ConfigLoadResult {
  return loadOrCreateConfig({
    filePath: configFilePath(userDataFolder),
    nowMs: Date.now(),
    packaged,
    pairedOrigins: readPairedOrigins(userDataFolder),
    fill: (config, file) => applyPrototypeDefaults(config, file, thisMachine()),
  });
}

export function thisMachine(): MachineEnvironment {
  return {
    homeDir: homedir(),
    codexHome: process.env['CODEX_HOME'],
    copilotHome: process.env['COPILOT_HOME'],
    directoryExists,
  };
}

export function saveConfig(config: TrackerConfig, userDataFolder: string): void {
  saveConfigFile(configFilePath(userDataFolder), config);
}

function freshConfig({ fill = (config) => config, packaged, pairedOrigins = [] }: ConfigLoadOptions): TrackerConfig {
  const config = fill(parseConfig({}), {});
  return packaged ? restrictToProductionOrigins(config, pairedOrigins).config : config;
}

function startAfresh(options: ConfigLoadOptions, error: string): ConfigLoadResult {
  const quarantinePath = moveAside(options.filePath, options.nowMs);
  const config = freshConfig(options);
  if (quarantinePath === null) {
    return { outcome: 'invalid', config, error };
  }
  trySaving(options.filePath, config);
  return { outcome: 'invalid', config, error, quarantinePath };
}

/** Answers the new path, or null when the file had to stay. */
function moveAside(filePath: string, nowMs: number): string | null {
  const target = freePath(join(dirname(filePath), quarantineFileName(nowMs)));
  try {
    renameSync(filePath, target);
    return target;
  } catch {
    // A read-only folder: the user's file stays untouched, and the defaults live in memory only.
    return null;
  }
}

function freePath(path: string): string {
  const numbered = (suffix: number) => path.replace(/\.json$/, `-${suffix}.json`);
  let candidate = path;
  for (let n = 2; existsSync(candidate); n++) {
    if (n > 99) {
      return numbered(Date.now());
    }
    candidate = numbered(n);
  }
  return candidate;
}

function trySaving(filePath: string, config: TrackerConfig): void {
  try {
    saveConfigFile(filePath, config);
  } catch {
    // The values hold in memory, and the next start tries again.
  }
}

function readPairedOrigins(userDataFolder: string): string[] {
  try {
    const records = parseTokenFile(readFileSync(join(userDataFolder, TOKEN_FILE_NAME), 'utf8'));
    return [...new Set(records.map((record) => record.origin))];
  } catch {
    // No calendar was paired yet.
    return [];
  }
}

function directoryExists(path: string): boolean {
  try {
    return statSync(path).isDirectory();
  } catch {
    return false;
  }
}
