import { normalizePath } from './paths.js';

/** Folders with their owners, to find whom a path belongs to. */
export class RootOwners<Owner> {
  readonly #owners = new Map<string, Owner>();
  #longest = 0;

  /** The first owner of a folder keeps it. */
  add(root: string, owner: Owner): void {
    const normalized = normalizePath(root);
    if (normalized === '' || this.#owners.has(normalized)) return;
    this.#owners.set(normalized, owner);
    this.#longest = Math.max(this.#longest, normalized.length);
  }

  /** The owner of the deepest folder that is or holds the path. */
  ownerOf(path: string): Owner | undefined {
    const normalized = normalizePath(path);
    // No folder is longer than the longest root: of an endless path only the beginning matters.
    let end = normalized.length <= this.#longest ? normalized.length : normalized.lastIndexOf('/', this.#longest);
    for (; end > 0; end = normalized.lastIndexOf('/', end - 1)) {
      const owner = this.#owners.get(normalized.slice(0, end));
      if (owner !== undefined) return owner;
    }
    return undefined;
  }
}
