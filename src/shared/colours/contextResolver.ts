import { evidenceFirst, WORKSPACE_KEY_PREFIX, type WorkContext } from '../attribution/workContext.js';
import { createPathMatcher, type PathMatcher } from './pathMatcher.js';

/** Which context of a day a thing belongs to. */
export interface ContextResolver {
  /** The key of the context whose roots own a path. */
  readonly forPath: PathMatcher;
  /** The catalog key of a window's context, which knows a workspace by its name alone. */
  forWindowContext(key: string): string | null;
  /** Empty for an unknown key. */
  labelOf(key: string): string;
}

export function createContextResolver(contexts: readonly WorkContext[]): ContextResolver {
  const labels = new Map(contexts.map(({ key, label }) => [key, label]));
  const keyByName = new Map<string, string>();
  for (const { key, label, aliases } of evidenceFirst(contexts)) {
    for (const name of [label, ...aliases].map((text) => text.trim().toLowerCase())) {
      if (name !== '' && !keyByName.has(name)) keyByName.set(name, key);
    }
  }
  return {
    forPath: createPathMatcher(contexts.map(({ key, roots }) => ({ key, paths: roots }))),
    forWindowContext(key) {
      if (labels.has(key)) return key;
      if (!key.startsWith(WORKSPACE_KEY_PREFIX)) return null;
      return keyByName.get(key.slice(WORKSPACE_KEY_PREFIX.length).trim().toLowerCase()) ?? null;
    },
    labelOf: (key) => labels.get(key) ?? '',
  };
}
