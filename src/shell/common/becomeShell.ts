import { existsSync } from 'node:fs';

const SHELL = '/bin/sh';

/** A process that becomes another program loses its threads, and can still end with its code. */
export function becomeShell(exitCode: number): void {
  if (existsSync(SHELL)) process.execve?.(SHELL, [SHELL, '-c', `exit ${exitCode}`], {});
}
