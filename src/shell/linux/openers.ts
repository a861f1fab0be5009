import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';

/** Some desktops run the chosen program inside the opener: one that still runs after this time has opened it. */
const SETTLED_MS = 5_000;

const PROBLEMS: Readonly<Record<number, string>> = {
  2: 'the file does not exist',
  3: 'no program for it was found',
  4: 'the program for it failed',
};

/** Opens an address with the user's program for it; rejects with the reason. */
export async function openUrl(url: string): Promise<void> {
  // Parsing also keeps the text from being read as an option.
  const problem = await open(new URL(url).href);
  if (problem !== '') throw new Error(problem);
}

/** Opens a file or folder; answers an empty text, or what went wrong. */
export async function openPath(path: string): Promise<string> {
  if (!path.startsWith('/')) return 'the path is not absolute';
  return existsSync(path) ? open(path) : `${path} does not exist`;
}

function open(target: string): Promise<string> {
  return new Promise((resolve) => {
    // On its own, so that what it starts outlives this process and never hears its Ctrl+C.
    const opener = spawn('xdg-open', [target], { detached: true, stdio: 'ignore' });
    const settled = setTimeout(() => settle(''), SETTLED_MS);
    const settle = (problem: string): void => {
      clearTimeout(settled);
      opener.unref();
      resolve(problem);
    };
    opener.on('error', (error) => settle(`xdg-open cannot be started: ${error.message}`));
    opener.on('exit', (code) => settle(code === 0 ? '' : (PROBLEMS[code ?? -1] ?? `xdg-open ended with ${code}`)));
  });
}
