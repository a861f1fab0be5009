import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Icon } from '../../shell/contract.js';
import { brandMarkIco } from './ico.js';
import { brandMarkPng } from './png.js';

const ICON_FILE_NAME = 'brand-mark.ico';
const MENU_ICON_FILE_NAME = 'brand-mark.png';
/** Every system draws its tray at 16 logical pixels. */
const TRAY_ICON_SIZE = 16;
const WINDOW_ICON_SIZE = 32;
const MENU_ICON_SIZE = 256;

export function trayIcon(userDataPath: string, platform: NodeJS.Platform): Icon {
  if (platform === 'darwin') return { ...bitmaps(TRAY_ICON_SIZE, true), template: true };
  return withIconFile(bitmaps(TRAY_ICON_SIZE), userDataPath, platform);
}

/** For Windows and Linux; on macOS windows wear the icon of the application bundle. */
export function windowIcon(userDataPath: string, platform: NodeJS.Platform): Icon {
  return withIconFile(bitmaps(WINDOW_ICON_SIZE), userDataPath, platform);
}

/** The icon file, written where it is missing or shows an older mark; null off Windows or when it can't be had. */
export function windowIconPath(userDataPath: string, platform: NodeJS.Platform): string | null {
  if (platform !== 'win32') return null;
  const file = path.join(userDataPath, ICON_FILE_NAME);
  const drawn = brandMarkIco();
  try {
    if (!readIfThere(file)?.equals(drawn)) writeFileSync(file, drawn);
    return file;
  } catch {
    // The bitmaps serve as well, only less sharp at odd display scalings.
    return null;
  }
}

/** The picture file that Linux desktops show beside the program's name. Drawn once: at this size it takes a while. */
export function menuIconPath(userDataPath: string): string {
  const file = path.join(userDataPath, MENU_ICON_FILE_NAME);
  if (!existsSync(file)) writeFileSync(file, brandMarkPng(MENU_ICON_SIZE));
  return file;
}

function withIconFile(icon: Icon, userDataPath: string, platform: NodeJS.Platform): Icon {
  const icoPath = windowIconPath(userDataPath, platform);
  return icoPath === null ? icon : { ...icon, icoPath };
}

function bitmaps(size: number, monochrome = false): Icon {
  return { png: ([1, 2] as const).map((scale) => ({ scale, bytes: brandMarkPng(size * scale, { monochrome }) })) };
}

function readIfThere(file: string): Buffer | null {
  try {
    return readFileSync(file);
  } catch {
    return null;
  }
}
