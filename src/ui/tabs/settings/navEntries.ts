import { AGENT_FOLDERS } from '../../../shared/agents/agentFolders.js';
import type { RemoteHost } from '../../../shared/config/remoteHosts.js';
import type { TrackerConfig } from '../../../shared/config/schema.js';
import { formatDuration } from '../../../shared/i18n/formatters.js';
import { t, tf } from '../../../shared/i18n/texts.js';
import type { RemoteHostStatus } from '../../../shared/model/trackerStatus.js';
import { formatAccelerator } from '../../../shared/notes/accelerator.js';
import { DAYS } from '../../shared/retentionText.js';
import { alwaysOn, type SourceState, switchWord } from './card.js';
import { languageLabel, THEME_LABELS, TITLE_MODE_LABELS } from './choices.js';
import type { Environment } from './frame.js';
import type { Section } from './sections.js';

/** One line of the navigation. */
export interface NavEntry {
  readonly section: Section;
  readonly on: SourceState;
  readonly summary: string;
}

export const NOT_SAVED_YET = { de: 'noch nicht gespeichert', en: 'not saved yet' };

export function localEntries(config: TrackerConfig, { platform }: Environment): NavEntry[] {
  const { userActive, windows, files, microphone, wifi, claude, codex, copilot, git } = config;
  const titles = windows.recordTitles
    ? { de: 'mit Titeln', en: 'with titles' }
    : { de: 'ohne Titel', en: 'without titles' };
  const networks =
    wifi.recordNearby && platform !== 'darwin'
      ? { de: 'nur Namen, mit umliegenden', en: 'names only, with nearby ones' }
      : { de: 'nur Namen', en: 'names only' };
  const threshold = formatDuration(userActive.idleThresholdSec * 1000);
  return [
    entry('presence', 'always', alwaysOn(), `${t({ de: 'Pause ab', en: 'break after' })} ${threshold}`),
    source('windows', windows, t(titles), tf(EXCLUSIONS, windows.exclusions.length)),
    source('files', files, folderCount(files.includeFolders)),
    source('mic', microphone, t({ de: 'welche App, nie Audio', en: 'which app, never audio' })),
    source('wifi', wifi, ...(wifi.enabled ? [t(networks)] : [])),
    source('claude', claude, `${t({ de: 'Name', en: 'name' })}: ${t(TITLE_MODE_LABELS[claude.titles])}`),
    source('codex', codex, t({ de: 'CLI und Desktop', en: 'CLI and desktop' })),
    source('copilot', copilot, t({ de: 'CLI, App und VS Code', en: 'CLI, app and VS Code' })),
    source('git', git, folderCount(git.roots)),
  ];
}

export function hostEntries(host: RemoteHost, status: RemoteHostStatus | undefined): NavEntry[] {
  const { git, claude, codex, copilot, files, sessions } = host;
  return [
    entry('connection', host.enabled, status?.text ?? t(NOT_SAVED_YET), `ssh ${host.sshAlias}`),
    source('git', git, folderCount(git.roots)),
    source('claude', claude, claude.projectsDir ?? AGENT_FOLDERS.claude),
    source('codex', codex, codex.sessionsDir ?? AGENT_FOLDERS.codex),
    source('copilot', copilot, copilot.sessionStateDir ?? AGENT_FOLDERS.copilot),
    source('files', files, folderCount(files.includeFolders)),
    source('sessions', sessions, t({ de: 'Terminals', en: 'terminals' })),
  ];
}

export function globalEntries(config: TrackerConfig, environment: Environment, brainSummary: string): NavEntry[] {
  const { ui, retentionDays, notes, colours, telemetry } = config;
  const autostart = `${t({ de: 'Autostart', en: 'autostart' })} ${switchWord(environment.autostart.enabled)}`;
  const shortcut = formatAccelerator(notes.shortcut, environment.platform);
  const usageData = telemetry.asked
    ? `${t({ de: 'Nutzungsdaten', en: 'usage data' })} ${switchWord(telemetry.enabled)}`
    : t({ de: 'Nutzungsdaten: noch offen', en: 'usage data: not decided yet' });
  return [
    entry('g:appearance', null, languageLabel(ui.language, environment), t(THEME_LABELS[ui.theme])),
    entry('g:general', null, tf(DAYS, retentionDays), autostart),
    entry('g:notes', shortcut !== '', shortcut || t({ de: 'Tastenkombination aus', en: 'key combination off' })),
    entry('g:colours', null, tf(PINS, Object.keys(colours.byContext).length)),
    entry('g:privacy', telemetry.enabled, usageData),
    entry('g:brain', null, brainSummary),
  ];
}

function entry(section: Section, on: SourceState, ...facts: readonly string[]): NavEntry {
  return { section, on, summary: facts.join(' · ') };
}

function source(section: Section, { enabled }: { readonly enabled: boolean }, ...facts: readonly string[]): NavEntry {
  return entry(section, enabled, switchWord(enabled), ...facts);
}

function folderCount({ length }: readonly string[]): string {
  return length === 0 ? t({ de: 'noch kein Ordner', en: 'no folder yet' }) : tf(FOLDERS, length);
}

const FOLDERS = {
  de: (count: number) => `${count} Ordner`,
  en: (count: number) => (count === 1 ? '1 folder' : `${count} folders`),
};

const EXCLUSIONS = {
  de: (count: number) => `${count} Ausnahmen`,
  en: (count: number) => (count === 1 ? '1 exclusion' : `${count} exclusions`),
};

const PINS = {
  de: (count: number) => (count === 0 ? 'alle abgeleitet' : `${count} festgelegt`),
  en: (count: number) => (count === 0 ? 'all derived' : `${count} pinned`),
};
