import { join } from 'node:path';
import type { TrackerConfig } from '../../shared/config/schema.js';
import { isPlainObject } from '../../shared/model/validation.js';

const HOME_SIGN = /^~($|[\\/])/;

/** What the defaults of a configuration depend on. */
export interface MachineEnvironment {
  readonly homeDir: string;
  readonly codexHome?: string | undefined;
  readonly copilotHome?: string | undefined;
  directoryExists(path: string): boolean;
}

/**
 * A copy of the configuration with what the machine suggests in place of what the file, as parsed JSON, leaves out: an
 * empty list in it is the user's choice. Unlike an agent's usual folder, the suggestion is shown and saved.
 */
export function applyPrototypeDefaults(
  config: TrackerConfig,
  file: unknown,
  machine: MachineEnvironment,
): TrackerConfig {
  const { git } = config;
  const section = isPlainObject(file) ? file['git'] : undefined;
  const hasRoots = isPlainObject(section) && Object.hasOwn(section, 'roots');
  return { ...config, git: { ...git, roots: hasRoots ? [...git.roots] : usualRepositoryFolder(machine) } };
}

/**
 * A copy of the configuration for those who read this machine's folders: every agent has one, and none begins with `~`.
 * It is never saved, so that the settings follow the home folder and the agents' variables.
 */
export function withMachineFolders(config: TrackerConfig, machine: MachineEnvironment): TrackerConfig {
  const { claude, codex, copilot, files, git } = config;
  const inFull = (folder: string) => (HOME_SIGN.test(folder) ? join(machine.homeDir, folder.slice(2)) : folder);
  const codexHome = machine.codexHome?.trim() || '~/.codex';
  const copilotHome = machine.copilotHome?.trim() || '~/.copilot';
  const levels = Object.entries(files.folderLevels).map(([folder, level]) => [inFull(folder), level]);
  return {
    ...config,
    files: { ...files, includeFolders: files.includeFolders.map(inFull), folderLevels: Object.fromEntries(levels) },
    git: { ...git, roots: git.roots.map(inFull) },
    claude: { ...claude, projectsDir: inFull(claude.projectsDir ?? '~/.claude/projects') },
    codex: { ...codex, sessionsDir: inFull(codex.sessionsDir ?? join(codexHome, 'sessions')) },
    copilot: { ...copilot, sessionStateDir: inFull(copilot.sessionStateDir ?? join(copilotHome, 'session-state')) },
  };
}

function usualRepositoryFolder(machine: MachineEnvironment): string[] {
  const folder = join(machine.homeDir, 'source', 'repos');
  return machine.directoryExists(folder) ? [folder] : [];
}
