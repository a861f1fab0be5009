import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { errorText } from '../../shared/base/text.js';
import type { AutostartState } from '../../shared/bridge/status.js';
import { t } from '../../shared/i18n/texts.js';
import type { ShellLoginItem, StartCommand } from '../../shell/contract.js';
import { parseDevProfile } from '../commandLine.js';
import { desktopFile, wordsOfExec } from './desktopFile.js';

export const LINUX_DESKTOP_FILE_NAME = 'orvane-novlet.desktop';
/** What earlier builds wrote. It counts as on until the next write removes it. */
export const LEGACY_LINUX_DESKTOP_FILE_NAME = 'orvane-zemrik.desktop';

/** What is started with the session, and on which system. */
export interface AutostartSetup {
  readonly platform: NodeJS.Platform;
  readonly packaged: boolean;
  readonly command: StartCommand;
  readonly loginItem: ShellLoginItem;
  /** Where Linux keeps the entries of a session. */
  readonly folder: string;
}

export function autostartFolder(environment = process.env, home = os.homedir()): string {
  const configured = environment['XDG_CONFIG_HOME'] ?? '';
  return path.join(configured.trim() === '' ? path.join(home, '.config') : configured, 'autostart');
}

/** Never throws: what went wrong is the hint. */
export function readAutostart(setup: AutostartSetup): AutostartState {
  return setup.platform === 'linux' ? readDesktopEntry(setup.folder) : readLoginItem(setup);
}

/** Answers what is really in place afterwards. Never throws. */
export function writeAutostart(setup: AutostartSetup, enabled: boolean): AutostartState {
  return setup.platform === 'linux' ? writeDesktopEntry(setup, enabled) : writeLoginItem(setup, enabled);
}

/**
 * Whether the session would start this profile's program from a place where it no longer is. Only Linux needs the
 * question: a login item counts as off as soon as its command is not the one of this start.
 */
export function isAutostartLost({ platform, folder, command }: AutostartSetup): boolean {
  if (platform !== 'linux') return false;
  const words = wordsOfExec(activeEntry(folder));
  const isOurs = isDeepStrictEqual(parseDevProfile(words), parseDevProfile(command.args));
  return isOurs && words.some((word) => path.isAbsolute(word) && !existsSync(word));
}

function readLoginItem({ packaged, command, loginItem }: AutostartSetup): AutostartState {
  if (!packaged) {
    const runtime = path.win32.basename(command.executable);
    return unsupported(
      t({
        de: `Nur in der installierten Version verfügbar. In einem Entwicklungslauf würde der Autostart auf ${runtime} zeigen.`,
        en: `Only available in the installed version. In a development run the autostart would point to ${runtime}.`,
      }),
    );
  }
  try {
    return { supported: true, enabled: loginItem.get(command), hint: '' };
  } catch (error) {
    const failure = t({ de: 'Autostart konnte nicht gelesen werden', en: 'The autostart could not be read' });
    return unsupported(`${failure}: ${errorText(error)}`);
  }
}

function unsupported(hint: string): AutostartState {
  return { supported: false, enabled: false, hint };
}

function writeLoginItem(setup: AutostartSetup, enabled: boolean): AutostartState {
  const before = readLoginItem(setup);
  if (!before.supported) return before;
  try {
    setup.loginItem.set(enabled, setup.command);
    return readLoginItem(setup);
  } catch (error) {
    const hint = `${t({ de: 'Autostart fehlgeschlagen', en: 'Autostart failed' })}: ${errorText(error)}`;
    return { supported: true, enabled: readLoginItem(setup).enabled, hint };
  }
}

function readDesktopEntry(folder: string): AutostartState {
  const file = path.join(folder, LINUX_DESKTOP_FILE_NAME);
  return {
    supported: true,
    enabled: activeEntry(folder) !== '',
    hint: t({
      de: `Unter Linux wird dafür ${file} geschrieben. Diese Variante ist nicht geprüft.`,
      en: `On Linux, ${file} is written for this. This variant is untested.`,
    }),
  };
}

/** How the settings of a desktop switch an entry off without removing it. */
const SWITCHED_OFF = /^(Hidden *= *true|X-GNOME-Autostart-enabled *= *false) *$/m;

/** What the session goes by; empty when it starts nothing. */
function activeEntry(folder: string): string {
  const entries = [LINUX_DESKTOP_FILE_NAME, LEGACY_LINUX_DESKTOP_FILE_NAME].map((name) => {
    try {
      return readFileSync(path.join(folder, name), 'utf8');
    } catch {
      // What we cannot read, the session cannot either.
      return '';
    }
  });
  return entries.find((entry) => entry !== '' && !SWITCHED_OFF.test(entry)) ?? '';
}

function writeDesktopEntry({ folder, command }: AutostartSetup, enabled: boolean): AutostartState {
  const file = path.join(folder, LINUX_DESKTOP_FILE_NAME);
  try {
    if (enabled) {
      mkdirSync(folder, { recursive: true });
      writeFileSync(file, desktopFile(command, COMMENT, SWITCHED_ON), { mode: 0o644 });
    } else {
      rmSync(file, { force: true });
    }
    rmSync(path.join(folder, LEGACY_LINUX_DESKTOP_FILE_NAME), { force: true });
    return readDesktopEntry(folder);
  } catch (error) {
    const failure = t({ de: `${file} konnte nicht geschrieben werden`, en: `${file} could not be written` });
    return { ...readDesktopEntry(folder), hint: `${failure}: ${errorText(error)}` };
  }
}

const COMMENT = 'Zeichnet Arbeitssignale lokal auf und stellt sie dem Orvane-Kalender bereit.';
const SWITCHED_ON = ['X-GNOME-Autostart-enabled=true', 'NoDisplay=false'];
