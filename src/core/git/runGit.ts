/**
 * Runs git in a work tree and answers what it printed; the arguments stand for themselves, no shell reads them. Rejects
 * with a `GitUnavailableError` when the machine has no git, else with what git complained about.
 *
 * Every runner puts `GIT_OPTIONS` in front of the arguments, adds `GIT_ENVIRONMENT` and keeps the two limits.
 */
export type RunGit = (args: readonly string[], workTree: string) => Promise<string>;

export const GIT_TIMEOUT_MS = 30_000;
export const GIT_MAX_BUFFER = 16 * 1024 * 1024;

/** A repository may come from an unpacked archive. Its own configuration must neither start a program nor garble texts. */
export const GIT_OPTIONS = ['-c', 'log.showSignature=false', '-c', 'i18n.logOutputEncoding=UTF-8'] as const;

export const GIT_ENVIRONMENT = {
  // A partial clone would fetch what it lacks, through a program and from an address that its configuration names.
  GIT_ALLOW_PROTOCOL: 'none',
  GIT_TERMINAL_PROMPT: '0',
  GIT_OPTIONAL_LOCKS: '0',
  // These would lead git away from the work tree.
  GIT_DIR: undefined,
  GIT_WORK_TREE: undefined,
  GIT_INDEX_FILE: undefined,
} as const;

export class GitUnavailableError extends Error {
  override readonly name = 'GitUnavailableError';
  readonly code = 'git_unavailable';

  constructor(message = 'the git executable was not found on PATH') {
    super(message);
  }
}

/** Git was ended after `GIT_TIMEOUT_MS`, or the look at a repository took too long as a whole. */
export class GitTimeoutError extends Error {
  override readonly name = 'GitTimeoutError';
}

/** What a runner rejects with when git ran and failed. */
export function gitCallError(args: readonly string[], workTree: string, reason: string, timedOut = false): Error {
  const message = `git ${args[0] ?? ''} failed in ${workTree}: ${reason}`;
  return timedOut ? new GitTimeoutError(message) : new Error(message);
}
