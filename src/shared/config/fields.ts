import { z } from 'zod';

// The kinds of fields that sections of the configuration share. `prefault` sends a default through the schema, which
// makes a fresh copy of it on every parse.

export const on = z.boolean().prefault(true);
export const off = z.boolean().prefault(false);

/** A folder, or null for the usual one of the machine. */
export const folderOrNull = z.string().min(1).nullable().prefault(null);

export function textList(initial: readonly string[] = []) {
  return z.array(z.string().min(1)).prefault([...initial]);
}

export function whole(initial: number, { min, max }: { readonly min: number; readonly max?: number }) {
  const bounded = z.int().min(min);
  return (max === undefined ? bounded : bounded.max(max)).prefault(initial);
}
