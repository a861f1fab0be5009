import type { KnownWorkspace } from './knownWorkspaces.js';
import { normalizePath } from './paths.js';
import { RootOwners } from './rootOwners.js';
import { evidenceFirst, type WorkContext, type WorkContextKind } from './workContext.js';

/** The shortest name that may be looked for in a window title: shorter ones match by accident. */
export const MIN_ALIAS_LENGTH = 3;

/** A name in a window title that leads to a context. */
export interface ContextName extends KnownWorkspace {
  readonly key: string;
}

/** A work context while its catalog is being built. */
interface Candidate {
  readonly key: string;
  readonly label: string;
  readonly kind: WorkContextKind;
  /** As first written, by their lower-case form. */
  readonly aliases: Map<string, string>;
  /** As recorded, by their normalised form. */
  readonly roots: Map<string, string>;
  evidence: boolean;
}

/** The candidates of a catalog in the order of their creation, which decides ties. */
export class ContextCandidates {
  readonly #byKey = new Map<string, Candidate>();
  readonly #owners = new RootOwners<string>();

  /** Adds a context, or evidence for a known one: its first mention gives a context its label and kind. */
  ensure(key: string, label: string, kind: WorkContextKind, evidence = true): void {
    const known = this.#byKey.get(key);
    if (known !== undefined) known.evidence ||= evidence;
    else this.#byKey.set(key, { key, label, kind, aliases: new Map(), roots: new Map(), evidence });
  }

  markEvidence(key: string): void {
    const candidate = this.#byKey.get(key);
    if (candidate !== undefined) candidate.evidence = true;
  }

  addAlias(key: string, name: string): void {
    const alias = name.trim();
    const aliases = this.#byKey.get(key)?.aliases;
    if (alias.length >= MIN_ALIAS_LENGTH && !aliases?.has(alias.toLowerCase()))
      aliases?.set(alias.toLowerCase(), alias);
  }

  addRoot(key: string, folder: string): void {
    const root = folder.trim();
    const roots = this.#byKey.get(key)?.roots;
    if (root === '' || roots?.has(normalizePath(root))) return;
    roots?.set(normalizePath(root), root);
    this.#owners.add(root, key);
  }

  /** The key of the context with the deepest root that holds the path. */
  ownerOf(path: string): string | undefined {
    return this.#owners.ownerOf(path);
  }

  /** The key of the context that bears a name as alias or label. */
  named(name: string): string | undefined {
    const lower = name.toLowerCase();
    return evidenceFirst([...this.#byKey.values()]).find(
      ({ aliases, label }) => aliases.has(lower) || label.toLowerCase() === lower,
    )?.key;
  }

  toContexts(): WorkContext[] {
    return [...this.#byKey.values()].map(({ key, label, kind, aliases, roots, evidence }) => ({
      key,
      label,
      kind,
      aliases: [...aliases.values()].sort((a, b) => b.length - a.length),
      roots: [...roots.values()],
      evidence,
    }));
  }
}

/** The names to look for in window titles. */
export function contextNames(contexts: readonly WorkContext[]): ContextName[] {
  return evidenceFirst(contexts).flatMap(({ key, aliases }) => aliases.map((name) => ({ name, key })));
}
