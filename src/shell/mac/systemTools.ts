import { execFile, execFileSync } from 'node:child_process';

const TIMEOUT_MS = 10_000;

export interface ToolCall {
  /** For standard input. Unlike an argument, no other user can read it in the process list. */
  readonly input?: string;
  /** The tool may wait for the user, and so has no deadline. */
  readonly asksUser?: boolean;
}

/** A tool that failed. The message leaves out what it was given. */
export class SystemToolError extends Error {
  constructor(
    tool: string,
    readonly exitCode: number | null,
    readonly complaint: string,
  ) {
    super(`${tool}: ${complaint || 'no answer'}`);
  }
}

/** The programs that every Mac has. They do all that does not need the helper. */
export class SystemTools {
  constructor(private readonly searchPath = '/usr/bin:/usr/sbin') {}

  /** What the tool prints; rejects with a `SystemToolError`. */
  run(tool: string, args: readonly string[], call: ToolCall = {}): Promise<string> {
    return new Promise((resolve, reject) => {
      const child = execFile(tool, args, this.#options(call), (error, stdout, stderr) => {
        if (error) reject(new SystemToolError(tool, typeof error.code === 'number' ? error.code : null, stderr.trim()));
        else resolve(stdout);
      });
      // A tool that ends without reading says so through its exit.
      child.stdin?.on('error', () => {}).end(call.input);
    });
  }

  /** Stands still until the tool has ended; null when it failed. */
  runNow(tool: string, args: readonly string[], call: ToolCall = {}): string | null {
    try {
      return execFileSync(tool, args, { ...this.#options(call), input: call.input ?? '', stdio: 'pipe' });
    } catch {
      return null;
    }
  }

  #options({ asksUser }: ToolCall) {
    const env = { ...process.env, PATH: this.searchPath };
    return { env, encoding: 'utf8', timeout: asksUser ? 0 : TIMEOUT_MS } as const;
  }
}
