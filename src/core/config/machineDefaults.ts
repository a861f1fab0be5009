import { join } from 'node:path';
import type { TrackerConfig } from '../../shared/config/schema.js';

/** What the defaults of a configuration depend on. */
export interface MachineEnvironment {
  readonly homeDir: string;
  readonly codexHome?: string | undefined;
  readonly copilotHome?: string | undefined;
  directoryExists(path: string): boolean;
}

/** A copy of the configuration in which the folders left to the machine have their paths. */
export function applyPrototypeDefaults(config: TrackerConfig, machine: MachineEnvironment): TrackerConfig {
  const { git } = config;
  const roots = git.roots.length > 0 ? [...git.roots] : usualRepositoryFolder(machine);
  return { ...withAgentFolders(config, machine), git: { ...git, roots } };
}

/** A copy of the configuration in which every agent has a folder: its usual one, unless another is set. */
export function withAgentFolders(config: TrackerConfig, machine: MachineEnvironment): TrackerConfig {
  const { claude, codex, copilot } = config;
  const { homeDir } = machine;
  return {
    ...config,
    claude: { ...claude, projectsDir: claude.projectsDir ?? join(homeDir, '.claude', 'projects') },
    codex: {
      ...codex,
      sessionsDir: codex.sessionsDir ?? join(machine.codexHome?.trim() || join(homeDir, '.codex'), 'sessions'),
    },
    copilot: {
      ...copilot,
      sessionStateDir:
        copilot.sessionStateDir ?? join(machine.copilotHome?.trim() || join(homeDir, '.copilot'), 'session-state'),
    },
  };
}

function usualRepositoryFolder(machine: MachineEnvironment): string[] {
  const folder = join(machine.homeDir, 'source', 'repos');
  return machine.directoryExists(folder) ? [folder] : [];
}
