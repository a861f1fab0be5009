import { execFile, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { promisify } from 'node:util';
import { t } from '../../shared/i18n/texts.js';
import { OPEN_PROBLEMS } from '../openProblems.js';

/** Some desktops run the chosen program inside the opener: one that still runs after this time has opened it. */
const SETTLED_MS = 5_000;

/** Exit codes of the opener. */
const FILE_MISSING = 2;
const NO_PROGRAM = 3;

const NO_OPENER = {
  de: 'Auf diesem Rechner fehlt das Paket xdg-utils.',
  en: 'The package xdg-utils is missing on this computer.',
};

/** Opens an address with the user's program for it; rejects with the reason. */
export async function openUrl(url: string): Promise<void> {
  // Parsing also keeps the text from being read as an option.
  const { href, protocol } = new URL(url);
  const isWeb = protocol === 'http:' || protocol === 'https:';
  if (!isWeb && (await isUnhandled(protocol.slice(0, -1)))) throw new Error(OPEN_PROBLEMS.noProgram);
  const problem = await open(href, isWeb ? OPEN_PROBLEMS.noBrowser : OPEN_PROBLEMS.noProgram);
  if (problem !== '') throw new Error(problem);
}

/** Opens a file or folder; answers an empty text, or what went wrong. */
export async function openPath(path: string): Promise<string> {
  return path.startsWith('/') && existsSync(path) ? open(path, OPEN_PROBLEMS.noProgram) : OPEN_PROBLEMS.missing;
}

/** `xdg-open` hands a scheme that no program has registered to the web browser, and calls that a success. */
async function isUnhandled(scheme: string): Promise<boolean> {
  try {
    const question = ['query', 'default', `x-scheme-handler/${scheme}`];
    const { stdout } = await promisify(execFile)('xdg-mime', question, { timeout: SETTLED_MS });
    return stdout.trim() === '';
  } catch {
    // Nobody says no, so it is worth the try.
    return false;
  }
}

function open(target: string, noProgram: string): Promise<string> {
  return new Promise((resolve) => {
    // On its own, so that what it starts outlives this process and never hears its Ctrl+C.
    const opener = spawn('xdg-open', [target], { detached: true, stdio: 'ignore' });
    const settled = setTimeout(() => settle(''), SETTLED_MS);
    const settle = (problem: string): void => {
      clearTimeout(settled);
      opener.unref();
      resolve(problem);
    };
    opener.on('error', () => settle(t(NO_OPENER)));
    opener.on('exit', (code) => {
      if (code === 0) settle('');
      else if (code === NO_PROGRAM) settle(noProgram);
      else settle(code === FILE_MISSING ? OPEN_PROBLEMS.missing : OPEN_PROBLEMS.failed);
    });
  });
}
