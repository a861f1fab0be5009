import { existsSync } from 'node:fs';
import {
  GIT_ENVIRONMENT,
  GIT_MAX_BUFFER,
  GIT_OPTIONS,
  GIT_TIMEOUT_MS,
  GitUnavailableError,
  gitCallError,
  type RunGit,
} from '../../core/git/runGit.js';
import { readTool, ToolError } from '../tools.js';

/** Runs the git of this machine. */
export const defaultRunGit: RunGit = async (args, workTree) => {
  const limits = { cwd: workTree, env: GIT_ENVIRONMENT, timeoutMs: GIT_TIMEOUT_MS, maxBytes: GIT_MAX_BUFFER };
  try {
    return await readTool('git', [...GIT_OPTIONS, ...args], limits);
  } catch (error) {
    if (!(error instanceof ToolError)) throw error;
    if (error.failure === 'missing') throw new GitUnavailableError();
    if (error.failure === 'timeout') throw gitCallError(args, workTree, error.reason, true);
    // The system reports a missing working folder as if it were the program.
    throw gitCallError(args, workTree, existsSync(workTree) ? error.reason : 'the folder does not exist');
  }
};
