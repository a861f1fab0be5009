declare const DECLARED: unique symbol;

/**
 * A key of the key-value area, or with a dot at its end the prefix of many. `kvSet` takes no other text, so that no
 * owner can store anything without saying what a recovery does with it.
 */
export type KvKey = string & { readonly [DECLARED]: true };

/** Filled while the modules load: owners declare their keys as constants. */
const kept = new Set<string>();

const HOST_SCOPE = /^remote\.[a-z0-9][a-z0-9-]*\./;

/** Declares a key that outlives a recovery: what the user decided, and what no source can tell again. */
export function keptKey(name: string): KvKey {
  kept.add(name);
  return name as KvKey;
}

/** Declares a key that a recovery drops. A position in a file, say: without its rows it would hide the data behind it. */
export function droppedKey(name: string): KvKey {
  return name as KvKey;
}

/** One of the keys with a declared prefix. */
export function keyBelow(prefix: KvKey, rest: string): KvKey {
  return (prefix + rest) as KvKey;
}

/** For a key as it is stored, of this machine or in the scope of a remote host. */
export function outlivesRecovery(storedKey: string): boolean {
  const key = storedKey.replace(HOST_SCOPE, '');
  return [...kept].some((name) => (name.endsWith('.') ? key.startsWith(name) : key === name));
}
