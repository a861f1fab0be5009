import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { LINUX_APPLICATION_ID } from '../../shared/config/distribution.js';
import type { StartCommand } from '../../shell/contract.js';
import { desktopFile, escaped } from './desktopFile.js';

/** Where Linux desktops look for the user's own programs. */
export function applicationsFolder(environment = process.env, home = os.homedir()): string {
  const configured = environment['XDG_DATA_HOME'] ?? '';
  return path.join(path.isAbsolute(configured) ? configured : path.join(home, '.local', 'share'), 'applications');
}

export function hasMenuEntry(folder: string): boolean {
  return existsSync(entryFile(folder));
}

/**
 * Lists the program among those of the desktop, which gives its windows their name and icon and grants it shortcuts only
 * then. An entry that leads here already is left as it is: the user may have changed the rest.
 */
export function writeMenuEntry(folder: string, command: StartCommand, icon: string): void {
  const file = entryFile(folder);
  const entry = desktopFile(command, 'Records your working day on this computer.', [
    'Comment[de]=Zeichnet deinen Arbeitstag auf diesem Rechner auf.',
    `Icon=${escaped(icon)}`,
    // The class of the browser's windows that are ours.
    'StartupWMClass=orvane-novlet',
    'Categories=Utility;',
  ]);
  if (existsSync(file) && placesIn(readFileSync(file, 'utf8')) === placesIn(entry)) return;
  mkdirSync(folder, { recursive: true });
  writeFileSync(file, entry);
}

function entryFile(folder: string): string {
  return path.join(folder, `${LINUX_APPLICATION_ID}.desktop`);
}

function placesIn(entry: string): string | undefined {
  return entry.match(/^(Exec|Icon)=.*$/gm)?.join('\n');
}
