/** Stands in every refusal of a window's request while the program quits. */
export const SHUTTING_DOWN_MARKER = '[tracker:shutting-down]';

/**
 * Whether a rejected request means that the program is quitting. The marker may stand anywhere: the sentence around it
 * is in either language, and the way to the window may add words of its own.
 */
export function isShuttingDownError(error: unknown): boolean {
  const message = typeof error === 'object' && error !== null && 'message' in error ? error.message : error;
  return typeof message === 'string' && message.includes(SHUTTING_DOWN_MARKER);
}
