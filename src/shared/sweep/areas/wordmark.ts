import { scriptGroup } from '../scriptGroup.js';

export interface Wordmark {
  readonly drawn: boolean;
  /** The word behind it, where there is one, fills its drawing and leaves room for what follows. */
  readonly wordFits: boolean;
}

export const WORDMARK_SCRIPTS = scriptGroup<{ measure(scope: string): Promise<Wordmark> }>('wordmark');
