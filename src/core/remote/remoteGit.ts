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
import { shJoin, shQuote } from './scripts/quoting.js';

export const REMOTE_GIT_TIMEOUT_MS = GIT_TIMEOUT_MS;
export const REMOTE_GIT_MAX_BYTES = GIT_MAX_BUFFER;

const COMMAND_NOT_FOUND = 127;
const ENDED_BY_TIMEOUT = 124;

/**
 * The machine ends a slow git itself, before the request runs out of time: that would cost the connection, at the same
 * repository in every poll, and none behind it would ever be read.
 */
const LONGEST_GIT_SEC = REMOTE_GIT_TIMEOUT_MS / 1000 - 5;
const WITH_DEADLINE = `$(command -v timeout >/dev/null && echo timeout ${LONGEST_GIT_SEC})`;

export function buildGitScript(args: readonly string[], workTree: string): string {
  return `git -C ${shQuote(workTree)} ${shJoin([...GIT_OPTIONS, ...args])}`;
}

/** Runs the git of a remote machine. The connection has set its environment. */
export function createRemoteRunGit(executor: RemoteExecutor): RunGit {
  return async (args, workTree) => {
    const limits = { timeoutMs: REMOTE_GIT_TIMEOUT_MS, maxBytes: REMOTE_GIT_MAX_BYTES };
    const script = `${WITH_DEADLINE} ${buildGitScript(args, workTree)}`;
    const { exitCode, stdout, stderr } = await executor.exec(script, limits);
    switch (exitCode) {
      case 0:
        return stdout.toString('utf8');
      case COMMAND_NOT_FOUND:
        throw new GitUnavailableError('the git executable was not found on the remote machine');
      case ENDED_BY_TIMEOUT:
        throw gitCallError(args, workTree, `no answer within ${LONGEST_GIT_SEC * 1000} ms`, true);
      default:
        throw gitCallError(args, workTree, firstLine(stderr));
    }
  };
}
