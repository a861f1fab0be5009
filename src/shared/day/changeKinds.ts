/**
 * The changes of a file row or folder, split by what happened. `unknown` holds what no record accounts for: rows from
 * before the kinds were recorded, and the part of a count that the recorded kinds leave open.
 */
export interface ChangeKinds {
  create: number;
  update: number;
  delete: number;
  unknown: number;
}

export function noChangeKinds(): ChangeKinds {
  return unknownChangeKinds(0);
}

export function unknownChangeKinds(count: number): ChangeKinds {
  return { create: 0, update: 0, delete: 0, unknown: Math.max(0, count) };
}

/**
 * Reads recorded kinds as a complete split of `count` changes. Kinds that claim more are cut, the deletes first and the
 * creates last.
 */
export function readChangeKinds(value: unknown, count: number): ChangeKinds {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return unknownChangeKinds(count);
  const recorded = value as Record<string, unknown>;
  return fillKinds(readCount(recorded.create), readCount(recorded.update), readCount(recorded.delete), count);
}

/** Adds `kinds` to `target` in place. */
export function addChangeKinds(target: ChangeKinds, kinds: ChangeKinds): ChangeKinds {
  target.create += kinds.create;
  target.update += kinds.update;
  target.delete += kinds.delete;
  target.unknown += kinds.unknown;
  return target;
}

export function sumChangeKinds(items: readonly { readonly kinds: ChangeKinds }[]): ChangeKinds {
  return items.reduce((sum, item) => addChangeKinds(sum, item.kinds), noChangeKinds());
}

/** The kinds of the `count` changes of a row that are left after its parts were given away. */
export function remainingChangeKinds(total: ChangeKinds, parts: readonly ChangeKinds[], count: number): ChangeKinds {
  const used = sumChangeKinds(parts.map((kinds) => ({ kinds })));
  return fillKinds(
    Math.max(0, total.create - used.create),
    Math.max(0, total.update - used.update),
    Math.max(0, total.delete - used.delete),
    count,
  );
}

/** A recorded count: a whole number, 0 for anything that is none. */
export function readCount(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? Math.max(0, Math.floor(value)) : 0;
}

function fillKinds(creates: number, updates: number, deletes: number, count: number): ChangeKinds {
  let left = Math.max(0, count);
  const take = (wanted: number) => {
    const taken = Math.min(wanted, left);
    left -= taken;
    return taken;
  };
  return { create: take(creates), update: take(updates), delete: take(deletes), unknown: left };
}
