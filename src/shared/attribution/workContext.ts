/** `unklar` is never made by the catalog; consumers add it for time that nothing could be said about. */
export type WorkContextKind = 'workspace' | 'meeting' | 'mail' | 'app' | 'unklar';

/** Something a user books time on: a workspace, a meeting, e-mail, an application. */
export interface WorkContext {
  /** Stable identity, the same on every day. */
  readonly key: string;
  /** Name taken from the recorded data. */
  readonly label: string;
  readonly kind: WorkContextKind;
  /** Names that may stand in a window title for this context, longest first. */
  readonly aliases: readonly string[];
  /** Folders whose contents belong to this context, as recorded. */
  readonly roots: readonly string[];
  /** False for a known repository that nothing of the range touched. */
  readonly evidence: boolean;
}

/**
 * Two repositories whose folders are both called "web" are common. Where a name alone has to decide, the one that was
 * worked in wins over the one that only lies on the disk.
 */
export function evidenceFirst<T extends { readonly evidence: boolean }>(contexts: readonly T[]): T[] {
  return [...contexts.filter(({ evidence }) => evidence), ...contexts.filter(({ evidence }) => !evidence)];
}

/** The order of the kinds in every list of contexts. */
export const KIND_ORDER: Readonly<Record<WorkContextKind, number>> = {
  workspace: 0,
  meeting: 1,
  mail: 2,
  app: 3,
  unklar: 4,
};

/** Key of the context of every slice or minute that nothing could be said about. */
export const UNCLEAR_KEY = 'unklar';
export const UNCLEAR_LABEL = 'unklar';

/** Prefix of a repository's key; its fold key follows. */
export const REPO_KEY_PREFIX = 'repo:';

/** Prefix of the key of a workspace that is no known repository; its name in lower case follows. */
export const WORKSPACE_KEY_PREFIX = 'arbeitsbereich:';

const FORMER_WORKSPACE_KEY_PREFIX = 'projekt:';

/** Moves a key that a user's file kept from the time when workspaces had another prefix. */
export function migrateWorkspaceKey(key: string): string {
  return key.startsWith(FORMER_WORKSPACE_KEY_PREFIX)
    ? WORKSPACE_KEY_PREFIX + key.slice(FORMER_WORKSPACE_KEY_PREFIX.length)
    : key;
}

/** The longest label, in UTF-16 units. Keys are never cut. */
export const CONTEXT_LABEL_MAX = 38;

/** The label trimmed, with an ellipsis in place of what is too long. */
export function shortenLabel(label: string): string {
  const text = label.trim();
  if (text.length <= CONTEXT_LABEL_MAX) return text;
  // The cut may fall into the middle of an emoji.
  const kept = text.slice(0, CONTEXT_LABEL_MAX - 1).replace(/[\uD800-\uDBFF]$/, '');
  return `${kept.trimEnd()}…`;
}
