import type { BrainProblem } from '../bridge/assistant.js';
import { t } from '../i18n/texts.js';

/** A failure that the user can act on. Its message never holds the request or the key. */
export class BrainError extends Error {
  override readonly name = 'BrainError';
  readonly problem: BrainProblem;

  constructor(message: string, problem: BrainProblem) {
    super(message);
    this.problem = problem;
  }
}

/** Whatever nobody foresaw may work at another moment. */
export function brainProblemOf(error: unknown): BrainProblem {
  return error instanceof BrainError ? error.problem : 'retry';
}

/** Whether an HTTP status means that the setup is wrong rather than the moment bad. */
export function isSettingsStatus(status: number): boolean {
  return status === 401 || status === 403 || status === 404;
}

export function cancelledText(): string {
  return t({ de: 'Abgebrochen.', en: 'Cancelled.' });
}
