import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import path from 'node:path';
import { findTool } from '../tools.js';

const CLIENT_OPTIONS = [
  // Fails instead of asking for a password, a passphrase or a host key.
  'BatchMode=yes',
  'ConnectTimeout=10',
  'ServerAliveInterval=30',
  'ServerAliveCountMax=3',
  // What the user set up for their own terminals must not hang on a connection that stands all day: their ports, their
  // keys, their display, their commands, and a shared connection that would end with ours.
  'ClearAllForwardings=yes',
  'ForwardAgent=no',
  'ForwardX11=no',
  'PermitLocalCommand=no',
  'RemoteCommand=none',
  'ControlPath=none',
];

/** On Windows the system's own client goes first: another one knows neither its agent nor its configuration. */
export function sshExecutable(platform = process.platform, env = process.env, exists = existsSync): string {
  if (platform !== 'win32') return 'ssh';
  const windows = env['SystemRoot'] ?? env['SYSTEMROOT'] ?? 'C:\\Windows';
  const own = path.win32.join(windows, 'System32', 'OpenSSH', 'ssh.exe');
  return exists(own) ? own : 'ssh';
}

export function sshArguments(alias: string): string[] {
  return ['-T', ...CLIENT_OPTIONS.flatMap((option) => ['-o', option]), '--', alias, 'sh'];
}

/** Never looks for the client in the working folder. Throws `ENOENT` when the search path has none. */
export function spawnClient(command: string, args: readonly string[]): ChildProcessWithoutNullStreams {
  const file = path.isAbsolute(command) ? command : findTool(command);
  if (file === null) throw Object.assign(new Error(`${command} is not installed`), { code: 'ENOENT' });
  // A working folder that is gone would read as a missing client.
  const cwd = existsSync(homedir()) ? homedir() : path.dirname(file);
  return spawn(file, args, { cwd, windowsHide: true });
}
