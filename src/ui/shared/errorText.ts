import { isShuttingDownError } from '../../shared/model/shuttingDown.js';
import { SHUTTING_DOWN_TEXT } from './shuttingDown.js';

/** What a refused request says to the user. */
export function errorText(error: unknown): string {
  if (isShuttingDownError(error)) return SHUTTING_DOWN_TEXT;
  return error instanceof Error ? error.message : String(error);
}
