import type { Absent } from '../attribution/attrSignal.js';
import type { ContextCatalog } from '../attribution/contextCatalog.js';
import { remembered } from '../attribution/remembered.js';
import { REPO_KEY_PREFIX, type WorkContext } from '../attribution/workContext.js';

/** The contexts of a catalog, with each that is named like another plus a suffix, "shop_hotfix", counted as that one. */
export interface ContextFolding {
  /** The key that a context key counts for. */
  fold(key: string): string;
  label(key: string): string;
  /** The folded key of the context that holds a path; empty for none. */
  keyForPath(path: string | Absent): string;
}

export function contextFolding(catalog: ContextCatalog): ContextFolding {
  const contextByLabel = new Map<string, WorkContext>();
  for (const context of catalog.contexts) {
    const known = contextByLabel.get(context.label);
    if (!known || rankOf(context) < rankOf(known)) contextByLabel.set(context.label, context);
  }
  const label = (key: string) => catalog.byKey.get(key)?.label ?? key;
  const fold = remembered((key: string) => {
    const underscore = label(key).indexOf('_');
    return (underscore === -1 ? undefined : contextByLabel.get(label(key).slice(0, underscore))?.key) ?? key;
  });
  return { fold, label, keyForPath: (path) => fold(catalog.keyForPath(path)) };
}

/** Which of several contexts with one label others fold into: a repository, else one with folders. */
function rankOf({ key, roots }: WorkContext): number {
  if (key.startsWith(REPO_KEY_PREFIX)) return 0;
  return roots.length > 0 ? 1 : 2;
}
