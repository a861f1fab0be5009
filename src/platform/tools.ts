import { type ExecFileException, execFile } from 'node:child_process';
import { accessSync, constants, statSync } from 'node:fs';
import path from 'node:path';
import { firstLine } from '../shared/base/text.js';

export interface ToolLimits {
  /** The tool is killed after this time. */
  readonly timeoutMs: number;
  /** More output than this, on either stream, fails the run. */
  readonly maxBytes: number;
  readonly cwd?: string;
  /** On top of the environment of this process; undefined takes a variable away. */
  readonly env?: Readonly<Record<string, string | undefined>>;
}

export interface ToolOutput {
  readonly stdout: Buffer;
  readonly stderr: Buffer;
}

/** Why a run failed. `missing`: there is no such program. `start`: it is there and could not be started. */
export type ToolFailure = 'missing' | 'start' | 'timeout' | 'output' | 'exit';

/** A run that failed. The message is the tool's name and the first line of what went wrong. */
export class ToolError extends Error {
  constructor(
    readonly tool: string,
    readonly failure: ToolFailure,
    readonly reason: string,
    readonly output: ToolOutput = { stdout: Buffer.alloc(0), stderr: Buffer.alloc(0) },
  ) {
    super(`${tool}: ${reason}`);
  }
}

/** Whatever language the desktop speaks, the tools answer in English: their answers are parsed. */
const UNTRANSLATED = { LC_ALL: 'C.UTF-8', LANGUAGE: '' };

/**
 * Runs a program without a shell and without a window. It is given by its absolute path, or by its name, which is
 * never looked for in the working folder. Rejects with a `ToolError`.
 */
export async function runTool(tool: string, args: readonly string[], limits: ToolLimits): Promise<ToolOutput> {
  const file = path.isAbsolute(tool) ? tool : findTool(tool);
  const name = path.basename(tool);
  if (file === null) throw new ToolError(name, 'missing', 'the program is not installed');
  return new Promise((resolve, reject) => {
    const options = {
      encoding: 'buffer',
      timeout: limits.timeoutMs,
      killSignal: 'SIGKILL',
      maxBuffer: limits.maxBytes,
      windowsHide: true,
      env: { ...process.env, ...UNTRANSLATED, ...limits.env },
      ...(limits.cwd !== undefined && { cwd: limits.cwd }),
    } as const;
    const child = execFile(file, args, options, (error, stdout, stderr) => {
      const output = { stdout, stderr };
      if (error) reject(toolError(name, file, error, output, limits.timeoutMs));
      else resolve(output);
    });
    child.stdin?.end();
  });
}

/** The tool's answer as text. */
export async function readTool(tool: string, args: readonly string[], limits: ToolLimits): Promise<string> {
  return (await runTool(tool, args, limits)).stdout.toString('utf8');
}

const foundTools = new Map<string, string>();

/** The absolute path of an installed program, or null. Looked up once, as long as the program stays there. */
export function findTool(name: string): string | null {
  const folders = toolFolders();
  const key = [name, ...folders].join('\0');
  const known = foundTools.get(key);
  if (known !== undefined && isProgram(known)) return known;
  const file = process.platform === 'win32' && path.extname(name) === '' ? `${name}.exe` : name;
  const found = folders.map((folder) => path.join(folder, file)).find(isProgram);
  if (found === undefined) return null;
  foundTools.set(key, found);
  return found;
}

/** On Windows the system's own folder comes first, so that no other program can stand in for a system tool. */
function toolFolders(): string[] {
  const { SystemRoot = 'C:\\Windows', PATH = '' } = process.env;
  const system = process.platform === 'win32' ? [path.join(SystemRoot, 'System32')] : [];
  const listed = PATH.split(path.delimiter);
  // A relative entry would mean a folder below the working folder.
  return [...system, ...listed].filter((folder) => path.isAbsolute(folder));
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile();
  } catch {
    return false;
  }
}

function toolError(
  name: string,
  file: string,
  error: ExecFileException,
  output: ToolOutput,
  timeoutMs: number,
): ToolError {
  if (error.code === 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER') {
    return new ToolError(name, 'output', 'the answer is too long', output);
  }
  if (error.killed) return new ToolError(name, 'timeout', `no answer within ${timeoutMs} ms`, output);
  if (typeof error.code === 'string') {
    return new ToolError(name, isProgram(file) ? 'start' : 'missing', firstLine(error.message), output);
  }
  const ending = error.signal ? `ended by ${error.signal}` : `exited with code ${error.code}`;
  return new ToolError(name, 'exit', firstLine(output.stderr.toString('utf8')) || ending, output);
}
