import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';

// Neither the tests nor the git calls of the code under test see the configuration of this machine.
process.env['GIT_CONFIG_GLOBAL'] = path.join(import.meta.dirname, 'no-such-gitconfig');
process.env['GIT_CONFIG_NOSYSTEM'] = '1';

/** A repository that a test works in as its user would. */
export class GitRepo {
  /** Of the next command, for what it writes. */
  nowMs: number;

  constructor(
    readonly path: string,
    nowMs: number,
  ) {
    this.nowMs = nowMs;
  }

  static create(folder: string, nowMs: number, ...options: string[]): GitRepo {
    mkdirSync(folder, { recursive: true });
    const repo = new GitRepo(folder, nowMs);
    repo.git('init', '--quiet', '--initial-branch=main', ...options);
    return repo;
  }

  /** Each command happens a second after the one before. */
  git(...args: string[]): string {
    this.nowMs += 1000;
    const date = `@${Math.floor(this.nowMs / 1000)} +0000`;
    const env = {
      ...process.env,
      GIT_AUTHOR_DATE: date,
      GIT_COMMITTER_DATE: date,
      GIT_AUTHOR_NAME: 'Ada',
      GIT_AUTHOR_EMAIL: 'ada@example.com',
      GIT_COMMITTER_NAME: 'Ada',
      GIT_COMMITTER_EMAIL: 'ada@example.com',
      GIT_EDITOR: 'true',
    };
    return execFileSync('git', args, { cwd: this.path, env, encoding: 'utf8', stdio: 'pipe' }).trim();
  }

  /** Writes the subject into the file and commits it; answers the hash. */
  commit(subject: string, file = 'file.txt', ...options: string[]): string {
    mkdirSync(path.dirname(path.join(this.path, file)), { recursive: true });
    writeFileSync(path.join(this.path, file), `${subject}\n`);
    this.git('add', '--all');
    this.git('commit', '--quiet', '--allow-empty', '-m', subject, ...options);
    return this.git('rev-parse', 'HEAD');
  }
}
