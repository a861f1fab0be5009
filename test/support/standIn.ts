import { chmodSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { TestContext } from 'node:test';
import { tempFolder } from './tempFolder.js';

export interface ToolFolder {
  readonly path: string;
  /** Puts a program there that runs this shell script, in place of an earlier one of that name. */
  write(name: string, script: string): string;
  /** Puts a program there that prints this text; `calls` lists the arguments of each run. */
  answer(name: string, text: string | Buffer, exitCode?: number): string;
  calls(name: string): string[];
}

/** Stand-ins for the system's tools, which programs started in this test find before the real ones. */
export function toolFolder(t: TestContext): ToolFolder {
  const folder = tempFolder(t);
  const before = process.env['PATH'];
  process.env['PATH'] = `${folder}${path.delimiter}${before}`;
  t.after(() => {
    process.env['PATH'] = before;
  });
  const file = (name: string) => path.join(folder, name);
  const write = (name: string, script: string) => {
    writeFileSync(file(name), `#!/bin/sh\n${script}\n`);
    chmodSync(file(name), 0o755);
    return file(name);
  };
  return {
    path: folder,
    write,
    answer(name, text, exitCode = 0) {
      writeFileSync(file(`${name}.answer`), text);
      return write(name, `echo "$*" >> '${file(`${name}.calls`)}'\ncat '${file(`${name}.answer`)}'\nexit ${exitCode}`);
    },
    calls: (name) =>
      readFileSync(file(`${name}.calls`), 'utf8')
        .split('\n')
        .slice(0, -1),
  };
}
