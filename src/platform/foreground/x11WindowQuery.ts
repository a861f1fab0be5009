import { readFile, readlink } from 'node:fs/promises';
import path from 'node:path';
import type { WindowQuery } from './windowQuery.js';

/** What the desktop shell knows of the X display. */
export interface Display {
  frontWindow(): Promise<{ readonly title: string; readonly processId: number | null } | null>;
}

/** Reads the window in front from the display, and the program behind it from the system. */
export function createX11WindowQuery(display: Display): WindowQuery {
  if (!process.env['DISPLAY']) throw new Error('there is no X display');
  return async () => {
    const window = await display.frontWindow();
    if (window === null) return null;
    const { processId, title } = window;
    if (processId === null) return { processId, processName: '', path: '', title };
    const executable = await executableOf(processId);
    const processName = executable === '' ? await commandOf(processId) : path.basename(executable);
    return { processId, processName, path: executable, title };
  };
}

async function executableOf(processId: number): Promise<string> {
  try {
    // The system marks a program that was replaced by an update while it runs.
    return (await readlink(`/proc/${processId}/exe`)).replace(/ \(deleted\)$/, '');
  } catch {
    // Another user's process, or one that has just ended.
    return '';
  }
}

/** The short name that every user may read. */
async function commandOf(processId: number): Promise<string> {
  return (await readFile(`/proc/${processId}/comm`, 'utf8').catch(() => '')).trim();
}
