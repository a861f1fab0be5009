import { appFamily, executableName, normalizeAppName } from './appFamily.js';
import type { Absent } from './attrSignal.js';

/** An application that says nothing about the work done in it. */
export type CarrierKind = 'browser' | 'agent' | 'tracker' | 'terminal' | 'explorer';

export interface AppWindow {
  readonly processName?: string | Absent;
  readonly windowTitle?: string | Absent;
  /** Path of the executable. */
  readonly fileName?: string | Absent;
}

/** Windows reports the friendly product name, the other systems the executable's. */
export const TERMINAL_NAMES: ReadonlySet<string> = new Set([
  'windowsterminal',
  'windows-terminal',
  'windowsterminalpreview',
  'wt',
  'openconsole',
  'conhost',
  'cmd',
  'powershell',
  'pwsh',
  'windows powershell',
  'mintty',
  'bash',
  'git bash',
  'alacritty',
  'wezterm-gui',
  'hyper',
  'kitty',
  'terminal',
  'iterm2',
]);

const EXPLORER_NAMES: ReadonlySet<string> = new Set([
  'explorer',
  'windows explorer',
  'finder',
  'nautilus',
  'dolphin',
  'thunar',
]);

/** This program and the builds before it, which recorded older days; for a window without any title. */
const TRACKER_NAMES: ReadonlySet<string> = new Set([
  'orvane-novlet',
  'orvane novlet',
  'orvane-pendrel',
  'orvane pendrel',
  'orvane-zemrik',
  'orvane zemrik (test)',
]);

/**
 * A development run has a generic process name, so the title tells this program's own window. The default exclusion
 * rule drops the same titles; the program stays out of the contexts also when the user removed that rule.
 */
const TRACKER_TITLE = /^orvane (?:novlet|pendrel|zemrik)/i;

/** What makes a window a carrier, or null for an application that speaks for itself. */
export function carrierKind({ processName, windowTitle, fileName }: AppWindow): CarrierKind | null {
  const family = appFamily(processName, fileName);
  if (family === 'browser' || family === 'agent') return family;
  const names = [normalizeAppName(processName), executableName(fileName)];
  if (TRACKER_TITLE.test((windowTitle ?? '').trim()) || names.some((name) => TRACKER_NAMES.has(name))) return 'tracker';
  if (names.some((name) => TERMINAL_NAMES.has(name))) return 'terminal';
  if (names.some((name) => EXPLORER_NAMES.has(name))) return 'explorer';
  return null;
}

export function isCarrier(window: AppWindow): boolean {
  return carrierKind(window) !== null;
}
