import { once } from 'node:events';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { Worker } from 'node:worker_threads';
import { type Handle, user32 } from '../../win32/library.js';
import { RegistryKey } from '../../win32/registry.js';
import { OPEN_PROBLEMS } from '../openProblems.js';
import type { Errand } from './errandThread.js';

const MessageBoxW = user32('int MessageBoxW(void *owner, str16 text, str16 title, uint32 style)');

const MB_ICONERROR = 0x10;
const MB_SETFOREGROUND = 0x1_0000;
/** No association, half of one, or one with a program that has gone: the target itself is known to be there. */
const LACKS_PROGRAM = [31, 27, 2, 3];

export function errorBox(title: string, text: string): void {
  if (MessageBoxW(null, text, title, MB_ICONERROR | MB_SETFOREGROUND) === 0)
    process.stderr.write(`${title}: ${text}\n`);
}

export function pickFolders(title: string, owner: Handle): Promise<string[]> {
  return run<string[]>({ kind: 'pickFolders', title, owner });
}

/** Opens an address with the user's program for it; rejects with the reason. */
export async function openUrl(url: string): Promise<void> {
  const { href, protocol } = new URL(url);
  const isWeb = protocol === 'http:' || protocol === 'https:';
  // For a scheme that nobody has registered Windows offers its store, and calls that a success.
  if (!isWeb && new RegistryKey(protocol.slice(0, -1), 'classes').bytes('URL Protocol') === null) {
    throw new Error(OPEN_PROBLEMS.noProgram);
  }
  // The address becomes part of a command line, where these two would begin another argument.
  const target = href.replace(/[" ]/g, encodeURIComponent);
  const problem = await open(target, isWeb ? OPEN_PROBLEMS.noBrowser : OPEN_PROBLEMS.noProgram);
  if (problem !== '') throw new Error(problem);
}

/** Opens a file or folder; answers an empty text, or what went wrong. */
export async function openPath(file: string): Promise<string> {
  if (!path.isAbsolute(file) || !existsSync(file)) return OPEN_PROBLEMS.missing;
  return open(path.normalize(file), OPEN_PROBLEMS.noProgram);
}

async function open(target: string, noProgram: string): Promise<string> {
  const error = await run<number>({ kind: 'open', target }).catch(() => null);
  if (error === 0) return '';
  return error !== null && LACKS_PROGRAM.includes(error) ? noProgram : OPEN_PROBLEMS.failed;
}

async function run<T>(errand: Errand): Promise<T> {
  const thread = new Worker(new URL('./errandThread.js', import.meta.url), { workerData: errand, execArgv: [] });
  const [answer] = await once(thread, 'message');
  return answer;
}
