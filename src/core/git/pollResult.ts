/** What a poll did. */
export interface GitPollResult {
  repos: number;
  /** Repositories seen for the first time. */
  backfilled: number;
  reflogLines: number;
  commits: number;
  checkouts: number;
  events: number;
  /** Rows of older versions that were removed, moved to another work tree or completed. */
  deduplicated: number;
  reattributed: number;
  enriched: number;
  readonly errors: { readonly workTree: string; readonly message: string }[];
}

export function emptyPollResult(): GitPollResult {
  return {
    repos: 0,
    backfilled: 0,
    reflogLines: 0,
    commits: 0,
    checkouts: 0,
    events: 0,
    deduplicated: 0,
    reattributed: 0,
    enriched: 0,
    errors: [],
  };
}
