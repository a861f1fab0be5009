import { firstLine } from '../../shared/base/text.js';
import {
  GIT_MAX_BUFFER,
  GIT_OPTIONS,
  GIT_TIMEOUT_MS,
  GitUnavailableError,
  gitCallError,
  type RunGit,
} from '../git/runGit.js';
import type { RemoteExecutor } from './connection.js';
import { execWithDeadline, TooSlowError } from './deadline.js';
import { shJoin, shQuote } from './scripts/quoting.js';

export const REMOTE_GIT_TIMEOUT_MS = GIT_TIMEOUT_MS;
export const REMOTE_GIT_MAX_BYTES = GIT_MAX_BUFFER;

const COMMAND_NOT_FOUND = 127;

export function buildGitScript(args: readonly string[], workTree: string): string {
  return `git -C ${shQuote(workTree)} ${shJoin([...GIT_OPTIONS, ...args])}`;
}

/** Runs the git of a remote machine. The connection has set its environment. */
export function createRemoteRunGit(executor: RemoteExecutor): RunGit {
  return async (args, workTree) => {
    const limits = { timeoutMs: REMOTE_GIT_TIMEOUT_MS, maxBytes: REMOTE_GIT_MAX_BYTES };
    const call = execWithDeadline(executor, 'git', buildGitScript(args, workTree), limits);
    const { exitCode, stdout, stderr } = await call.catch((error: unknown) => {
      if (!(error instanceof TooSlowError)) throw error;
      throw gitCallError(args, workTree, `no answer within ${error.afterMs} ms`, true);
    });
    switch (exitCode) {
      case 0:
        return stdout.toString('utf8');
      case COMMAND_NOT_FOUND:
        throw new GitUnavailableError('the git executable was not found on the remote machine');
      default:
        throw gitCallError(args, workTree, firstLine(stderr));
    }
  };
}
