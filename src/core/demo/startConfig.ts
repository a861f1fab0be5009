import { RemoteHostSchema } from '../../shared/config/remoteHosts.js';
import { DEFAULT_API_PORT, type TrackerConfig } from '../../shared/config/schema.js';
import type { Language } from '../../shared/i18n/texts.js';
import { DEFAULT_NOTE_SHORTCUT } from '../../shared/notes/accelerator.js';
import type { DemoRemoteHost } from './data/format.js';

/** Just past the ten ports that a real tracker tries: the calendar that is paired with it must never reach a demo. */
export const DEMO_API_PORT = 41_347;
export const DEMO_REMOTE_INCLUDE_FOLDERS: readonly string[] = ['~/src'];

/** The window speaks the language of the data, and a presentation never opens on the question about usage data. */
export function demoStartConfig(config: TrackerConfig, language: Language | null): TrackerConfig {
  const { api, notes, telemetry, ui } = config;
  return {
    ...config,
    ui: { ...ui, language: language ?? ui.language },
    api: { ...api, port: api.port === DEFAULT_API_PORT ? DEMO_API_PORT : api.port },
    // The usual keys stay with the real tracker: a note that the demo took would be gone at its next start.
    notes: { ...notes, shortcut: notes.shortcut === DEFAULT_NOTE_SHORTCUT ? '' : notes.shortcut },
    telemetry: { ...telemetry, asked: true },
  };
}

/** The day view reads the names and folders of hosts from the configuration. The demo never connects to one. */
export function withDemoRemoteHosts(config: TrackerConfig, demoHosts: readonly DemoRemoteHost[]): TrackerConfig {
  const hosts = [...config.remote.hosts];
  for (const { id, sshAlias, label } of demoHosts) {
    if (hosts.some((host) => host.id === id)) continue;
    const files = { enabled: true, includeFolders: DEMO_REMOTE_INCLUDE_FOLDERS };
    hosts.push(RemoteHostSchema.parse({ id, sshAlias, label, files }));
  }
  return hosts.length === config.remote.hosts.length ? config : { ...config, remote: { ...config.remote, hosts } };
}
