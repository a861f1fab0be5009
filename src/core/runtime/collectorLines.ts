import type { TrackerConfig } from '../../shared/config/schema.js';
import { formatCount, formatDateDigits } from '../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../shared/i18n/texts.js';
import type { CollectorStatus } from '../../shared/model/trackerStatus.js';
import type { BackupFile } from '../store/backups.js';
import { type AgentId, type Collectors, configuredAgentFolder, type Microphone, type Wifi } from './collectors.js';
import type { LocalApi } from './localApi.js';

// What the collector list says of each source while nothing is wrong with it.

/** A line of the list without its id. */
export type Line = Omit<CollectorStatus, 'id'>;

export const OK: Line = { status: 'ok' };
export const DISABLED: Line = { status: 'disabled' };

const NO_SOURCE = { de: 'auf diesem System keine Quelle', en: 'no source on this system' };
const NO_FOLDER = { de: 'noch kein Ordner gewählt', en: 'no folder chosen yet' };

export function line(status: CollectorStatus['status'], detail: BilingualText): Line {
  return { status, detail: t(detail) };
}

export function userActiveLine(seconds: number): Line {
  return line('ok', { de: `inaktiv nach ${seconds} s ohne Eingabe`, en: `idle after ${seconds} s without input` });
}

export function sessionLockedLine(system: NodeJS.Platform): Line {
  if (system !== 'linux') return OK;
  return line('untested', {
    de: 'Unter Linux meldet die Desktop-Umgebung keine Sperre.',
    en: 'The desktop shell reports no lock on Linux.',
  });
}

export function microphoneLine(isOn: boolean, microphone: Microphone | null): Line {
  if (!isOn) return DISABLED;
  if (microphone === null) return line('unsupported', NO_SOURCE);
  const status = microphone.provider.status();
  const names = microphone.tracker.capturing.map(
    ({ processName }) => processName || t({ de: 'unbekannt', en: 'unknown' }),
  );
  if (names.length === 0) return status;
  const apps = names.join(', ');
  return line(status.status, { de: `in Verwendung durch ${apps}`, en: `in use by ${apps}` });
}

/** Never names a network: the API serves this line too. */
export function wifiLine(isOn: boolean, wifi: Wifi | null): Line {
  if (!isOn) return DISABLED;
  if (wifi === null) return line('unsupported', NO_SOURCE);
  const status = wifi.provider.status();
  if (status.status !== 'ok' && status.detail !== undefined) return status;
  const connection = wifi.tracker.isConnected
    ? { de: 'verbunden', en: 'connected' }
    : { de: 'nicht verbunden', en: 'not connected' };
  const reach = networksInReach(wifi);
  return line(status.status, { de: `${connection.de}, ${reach.de}`, en: `${connection.en}, ${reach.en}` });
}

function networksInReach({ recordsNearby, tracker }: Wifi): BilingualText {
  if (!recordsNearby) {
    return { de: 'umliegende Netze werden nicht aufgezeichnet', en: 'networks in reach not recorded' };
  }
  const count = tracker.lastScanCount;
  if (count === null) return { de: 'noch keine Suche', en: 'no scan yet' };
  if (count === 1) return { de: '1 Netz bei der letzten Suche', en: '1 network in the last scan' };
  return { de: `${count} Netze bei der letzten Suche`, en: `${count} networks in the last scan` };
}

export function filesLine({ enabled, includeFolders }: TrackerConfig['files'], watcher: Collectors['watcher']): Line {
  if (!enabled) return DISABLED;
  if (includeFolders.length === 0) return line('disabled', NO_FOLDER);
  const status = watcher.status();
  const [watched, skipped] = [status.watching.length, status.skipped.length];
  return line('ok', {
    de: `${watched} Ordner beobachtet${skipped > 0 ? `, ${skipped} übersprungen` : ''}`,
    en: `${watched} ${watched === 1 ? 'folder' : 'folders'} watched${skipped > 0 ? `, ${skipped} skipped` : ''}`,
  });
}

export function gitLine({ roots }: TrackerConfig['git'], git: Collectors['git']): Line {
  if (git === null) return DISABLED;
  if (roots.length === 0) return line('disabled', NO_FOLDER);
  const count = git.repos.length;
  return line('ok', {
    de: `${count} ${count === 1 ? 'Repository' : 'Repositorys'}`,
    en: `${count} ${count === 1 ? 'repository' : 'repositories'}`,
  });
}

export function agentLine(config: TrackerConfig, id: AgentId, agents: Collectors['agents']): Line {
  if (!agents.some((agent) => agent.id === id)) return DISABLED;
  const folder = configuredAgentFolder(config, id);
  return folder === null ? OK : { status: 'ok', detail: folder };
}

export function apiLine(api: LocalApi): Line {
  if (!api.isEnabled) return DISABLED;
  if (api.port !== null) return { status: 'ok', detail: `127.0.0.1:${api.port}` };
  return { status: 'error', detail: api.error ?? t({ de: 'nicht gestartet', en: 'not started' }) };
}

export function storeLine(rowCount: number, backup: BackupFile | null): Line {
  const rows = formatCount(rowCount);
  if (backup === null)
    return line('ok', { de: `${rows} Zeilen, noch keine Sicherung`, en: `${rows} rows, no backup yet` });
  const day = formatDateDigits(backup.atMs);
  return line('ok', { de: `${rows} Zeilen, letzte Sicherung ${day}`, en: `${rows} rows, latest backup ${day}` });
}
