import { readFile, readlink } from 'node:fs/promises';
import path from 'node:path';
import type { ActiveWindowInfo } from '../../core/providers/ports.js';
import { X11Display, type X11Extension } from '../../shell/linux/x11Display.js';
import type { WindowQuery } from './windowQuery.js';

/** Asks for the process id as the display knows it, not as the window claims it. */
const LOCAL_CLIENT_PID = 2;

interface Connection {
  readonly display: X11Display;
  readonly resources: X11Extension | null;
}

/** Reads the window in front from the X display, over one connection that is kept. */
export function createX11WindowQuery(): WindowQuery {
  if (!process.env['DISPLAY']) throw new Error('there is no X display');
  let connection: Connection | null = null;
  return async () => {
    if (!connection?.display.open) connection = await connect();
    const window = await activeWindow(connection.display);
    if (window === null) return null;
    try {
      return await readWindow(connection, window);
    } catch (error) {
      // It closed while it was being read: another one is in front now.
      const next = await activeWindow(connection.display);
      if (next === window) throw error;
      return next === null ? null : readWindow(connection, next);
    }
  };
}

async function connect(): Promise<Connection> {
  const display = await X11Display.connect();
  if (!display) throw new Error('the X display does not answer');
  display.setup.client.stream.unref();
  return { display, resources: await display.extension('res') };
}

async function activeWindow(display: X11Display): Promise<number | null> {
  const [window] = await display.numbers(display.root, '_NET_ACTIVE_WINDOW');
  return window || null;
}

async function readWindow({ display, resources }: Connection, window: number): Promise<ActiveWindowInfo> {
  const [title, processId] = await Promise.all([display.title(window), ownerOf(display, resources, window)]);
  if (processId === null) return { processId, processName: '', path: '', title };
  const executable = await executableOf(processId);
  const processName = executable === '' ? await commandOf(processId) : path.basename(executable);
  return { processId, processName, path: executable, title };
}

async function ownerOf(display: X11Display, resources: X11Extension | null, window: number): Promise<number | null> {
  // A sandboxed program claims the id it has inside its sandbox, which outside belongs to somebody else.
  const ids = await resources
    ?.request<{ value: number[] }[]>('QueryClientIds', [{ client: window, mask: LOCAL_CLIENT_PID }])
    .catch(() => undefined);
  return ids?.[0]?.value[0] ?? (await display.processOf(window));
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
