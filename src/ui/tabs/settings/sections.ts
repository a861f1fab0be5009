import type { RemoteHost } from '../../../shared/config/remoteHosts.js';
import { type BilingualText, t } from '../../../shared/i18n/texts.js';
import { LOCAL_SOURCE } from '../../../shared/model/signals.js';

// The areas of the settings, each list in the order of the navigation.

export const LOCAL_SECTIONS = [
  'presence',
  'windows',
  'files',
  'mic',
  'wifi',
  'claude',
  'codex',
  'copilot',
  'git',
] as const;
export const REMOTE_SECTIONS = ['connection', 'git', 'claude', 'codex', 'copilot', 'files', 'sessions'] as const;
export const GLOBAL_SECTIONS = ['g:appearance', 'g:general', 'g:notes', 'g:colours', 'g:privacy', 'g:brain'] as const;

export type LocalSection = (typeof LOCAL_SECTIONS)[number];
export type RemoteSection = (typeof REMOTE_SECTIONS)[number];
export type GlobalSection = (typeof GLOBAL_SECTIONS)[number];
export type Section = LocalSection | RemoteSection | GlobalSection;

/** The key of this computer; a remote host goes by its id. */
export const LOCAL = LOCAL_SOURCE;

/** An area of a machine. Those for all machines stand under this computer. */
export interface Place {
  readonly machine: string;
  readonly section: Section;
}

const SECTION_NAMES: Readonly<Record<Section, BilingualText>> = {
  presence: { de: 'Anwesenheit', en: 'Presence' },
  windows: { de: 'Fenster', en: 'Windows' },
  files: { de: 'Dateien', en: 'Files' },
  mic: { de: 'Mikrofon', en: 'Microphone' },
  wifi: { de: 'WLAN', en: 'Wi-Fi' },
  claude: { de: 'Claude Code', en: 'Claude Code' },
  codex: { de: 'Codex', en: 'Codex' },
  copilot: { de: 'Copilot', en: 'Copilot' },
  git: { de: 'Git', en: 'Git' },
  connection: { de: 'Verbindung', en: 'Connection' },
  sessions: { de: 'SSH-Anmeldungen', en: 'SSH logins' },
  'g:appearance': { de: 'Darstellung', en: 'Appearance' },
  'g:general': { de: 'Aufbewahrung und Start', en: 'Retention and start' },
  'g:notes': { de: 'Notizen', en: 'Notes' },
  'g:colours': { de: 'Farben', en: 'Colours' },
  'g:privacy': { de: 'Datenschutz', en: 'Privacy' },
  'g:brain': { de: 'KI', en: 'AI' },
};

export function sectionName(section: Section): string {
  return t(SECTION_NAMES[section]);
}

export function sectionsOf(machine: string): typeof LOCAL_SECTIONS | typeof REMOTE_SECTIONS {
  return machine === LOCAL ? LOCAL_SECTIONS : REMOTE_SECTIONS;
}

export function isAmong<Key extends Section>(sections: readonly Key[], key: string | undefined): key is Key {
  return sections.some((section) => section === key);
}

export function hostName({ label, sshAlias }: RemoteHost): string {
  return label || sshAlias;
}
