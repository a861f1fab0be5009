import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

export interface GitMarks {
  /** The number of commits of each size. */
  readonly sizes: Readonly<Record<'small' | 'medium' | 'large', number>>;
  /** The kinds from top to bottom. */
  readonly events: readonly string[];
  readonly withIcon: number;
  readonly eventsRight: boolean;
  /** The bars of the Dateien track that the pointer on a commit lights, and those that stay lit when it has left. */
  readonly lit: number;
  readonly litAfter: number;
}

export const GIT_MARKS_SCRIPTS = scriptGroup<{ readMarks(): PageAnswer<GitMarks> }>('gitMarks');
