/**
 * Freezes a value that is shared by reference, with everything below it, and answers it.
 * Stops at what is frozen already, so a tree that grows out of frozen parts costs only its new ones.
 */
export function deepFreeze<T>(value: T): T {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return value;
  for (const child of Object.values(value)) deepFreeze(child);
  return Object.freeze(value);
}
