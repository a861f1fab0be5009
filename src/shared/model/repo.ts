/** A checkout that the git collectors know, on this machine or a remote host. */
export interface RepoInfo {
  /** Folder of the checkout as recorded; a POSIX path on a remote host. */
  readonly workTree: string;
  /** Shared by every worktree and clone of one repository, also across machines. */
  readonly key: string;
  /** Whether this is the main checkout and not a linked worktree. */
  readonly isMain: boolean;
}
