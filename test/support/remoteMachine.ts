import { appendFileSync, mkdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { TestContext } from 'node:test';
import type { ExecLimits, ShellResponse } from '../../src/core/remote/connection.js';
import { RemoteShell, type RemoteShellOptions } from '../../src/platform/ssh/remoteShell.js';
import { tempFolder } from './tempFolder.js';

/** A connection that remembers what it was asked. */
export class WatchedShell extends RemoteShell {
  readonly scripts: string[] = [];

  override exec(script: string, limits?: ExecLimits): Promise<ShellResponse> {
    this.scripts.push(script);
    return super.exec(script, limits);
  }
}

/** Another machine: a home folder and tools of its own, behind an `ssh` that only starts a shell. */
export class RemoteMachine {
  readonly home: string;
  /** Comes first in the search path over there. */
  readonly tools: string;
  readonly sshPath: string;
  readonly #shells: RemoteShell[] = [];

  constructor(readonly folder: string) {
    this.home = path.join(folder, 'home');
    this.tools = path.join(folder, 'tools');
    this.sshPath = path.join(folder, 'ssh');
    mkdirSync(this.home);
    mkdirSync(this.tools);
    this.client(this.login);
  }

  /** One that ends with the test. */
  static of(t: TestContext): RemoteMachine {
    t.after(() => machine.close());
    const machine = new RemoteMachine(tempFolder(t));
    return machine;
  }

  /** What the client does when all is well. */
  get login(): string {
    return `cd '${this.home}'; HOME='${this.home}' PATH='${this.tools}':"$PATH" exec sh`;
  }

  /** What the client does from its next start on. */
  client(script: string): void {
    writeProgram(this.sshPath, script);
  }

  tool(name: string, script: string): void {
    writeProgram(path.join(this.tools, name), script);
  }

  shell(options: Partial<RemoteShellOptions> = {}): WatchedShell {
    const shell = new WatchedShell({ alias: 'lab', sshPath: this.sshPath, ...options });
    this.#shells.push(shell);
    return shell;
  }

  /** Adds to a file below the home folder; answers its path. */
  append(relativePath: string, content: string | Buffer = 'x', mtimeMs?: number): string {
    const file = path.join(this.home, relativePath);
    mkdirSync(path.dirname(file), { recursive: true });
    appendFileSync(file, content);
    if (mtimeMs !== undefined) utimesSync(file, mtimeMs / 1000, mtimeMs / 1000);
    return file;
  }

  /** Lets the clock over there stand still at this time. */
  setTime(nowMs: number): void {
    this.tool(
      'date',
      `case "$1" in +%s%N) echo ${nowMs}000000;; +%s) echo ${Math.floor(nowMs / 1000)};; *) echo +0000;; esac`,
    );
  }

  /** One prompt and its answer, which costs ten tokens of output. */
  talk(sessionId: string, atMs: number, text = 'hello'): string {
    const common = { sessionId, cwd: '/srv/app', timestamp: new Date(atMs).toISOString() };
    const message = { id: `m${atMs}`, model: 'model', stop_reason: 'end_turn', usage: { output_tokens: 10 } };
    const lines = [
      { ...common, type: 'user', message: { role: 'user', content: text } },
      { ...common, type: 'assistant', timestamp: new Date(atMs + 1000).toISOString(), message },
    ];
    return this.append(
      `.claude/projects/app/${sessionId}.jsonl`,
      lines.map((line) => `${JSON.stringify(line)}\n`).join(''),
    );
  }

  close(): void {
    for (const shell of this.#shells) shell.close();
  }
}

export function writeProgram(file: string, script: string): void {
  // A shell may still be reading the former one.
  rmSync(file, { force: true });
  writeFileSync(file, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
}
