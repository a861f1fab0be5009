import { accessSync, constants, realpathSync, statSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import NAMES from './browserNames.json' with { type: 'json' };

const WINDOWS_PLACES = ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe'];

const MAC_PLACES = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
];

/** All snaps are links to one program, which goes by the name of the link. */
const SNAP = /\/snap\/bin\/([^/.]+)/;

/** The installed browsers that can draw the windows, the preferred one first; `NOVLET_BROWSER` names one in their place. */
export function findBrowsers(env: NodeJS.ProcessEnv = process.env, platform = process.platform): string[] {
  const named = env['NOVLET_BROWSER'];
  if (named) return [named];
  const found = placesOf(env, platform).filter(isProgram);
  // One browser often has several names.
  const files = found.map((place) => (SNAP.test(place) ? place : realpathSync(place)));
  return found.filter((_, index) => files.indexOf(files[index] ?? '') === index);
}

/** Where a browser keeps its profile that may not write into the data folder: a snap is kept out of hidden folders. */
export function profileOfSnap(program: string, userData: string): string | null {
  const name = SNAP.exec(program)?.[1];
  if (name === undefined || !userData.includes('/.')) return null;
  return path.join(os.homedir(), 'snap', name, 'common', path.basename(userData));
}

function placesOf(env: NodeJS.ProcessEnv, platform: NodeJS.Platform): string[] {
  if (platform === 'win32') {
    const roots = [env['ProgramFiles'], env['ProgramFiles(x86)'], env['LOCALAPPDATA']].filter(
      (root) => root !== undefined,
    );
    return WINDOWS_PLACES.flatMap((place) => roots.map((root) => path.join(root, place)));
  }
  const folders = (env['PATH'] ?? '').split(path.delimiter).filter((folder) => folder !== '');
  const onPath = NAMES.flatMap((name) => folders.map((folder) => path.join(folder, name)));
  return platform === 'darwin' ? [...MAC_PLACES, ...onPath] : onPath;
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile();
  } catch {
    return false;
  }
}
