import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { GIT_ENVIRONMENT, GIT_MAX_BUFFER } from '../../../core/git/runGit.js';
import { readTool, ToolError } from '../../../platform/tools.js';
import { failureText } from '../checkMode.js';

const REPOSITORY_NAME = 'selftest-repo';
const GIT_STEP_LIMIT_MS = 20_000;

export interface RepositoryOutcome {
  readonly available: boolean;
  readonly detail: string;
}

/** Makes a repository with one commit and one switch of the branch. Never rejects: a machine may have no git. */
export async function prepareRepository(reposDir: string): Promise<RepositoryOutcome> {
  const workTree = path.join(reposDir, REPOSITORY_NAME);
  const emptyConfig = path.join(reposDir, 'empty.gitconfig');
  const git = (...args: string[]) => runGit(args, workTree, emptyConfig);
  try {
    mkdirSync(workTree, { recursive: true });
    writeFileSync(emptyConfig, '');
    await git('init', '--initial-branch=main');
    await git('config', 'user.email', 'selftest@novlet.invalid');
    await git('config', 'user.name', 'Zemrik Selftest');
    await git('config', 'commit.gpgsign', 'false');
    writeFileSync(path.join(workTree, 'readme.md'), '# selftest\n');
    await git('add', 'readme.md');
    await git('commit', '-m', 'selftest: first commit');
    await git('checkout', '-b', 'feat-6014');
    return { available: true, detail: `one commit and one branch switch in ${REPOSITORY_NAME}` };
  } catch (error) {
    return { available: false, detail: failureText(error) };
  }
}

/**
 * Runs a git that knows nothing of the user. Started from a hook, this process has variables that lead to the real
 * repository, and the user's configuration would bring hooks of its own.
 */
async function runGit(args: readonly string[], cwd: string, configFile: string): Promise<string> {
  const inherited = Object.keys(process.env).filter((name) => /^GIT_/i.test(name));
  const env = {
    ...Object.fromEntries(inherited.map((name) => [name, undefined])),
    ...GIT_ENVIRONMENT,
    GIT_CONFIG_NOSYSTEM: '1',
    GIT_CONFIG_GLOBAL: configFile,
  };
  try {
    const limits = { cwd, env, timeoutMs: GIT_STEP_LIMIT_MS, maxBytes: GIT_MAX_BUFFER };
    return await readTool('git', ['-c', 'core.fsmonitor=false', ...args], limits);
  } catch (error) {
    throw error instanceof ToolError ? new Error(`git ${args[0]}: ${error.reason}`) : error;
  }
}
