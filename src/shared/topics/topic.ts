import type { AgentTrackId } from '../agents/tracks.js';

/** Id of the topic of minutes that nothing named clearly. */
export const UNCLEAR_TOPIC_ID = 'unclear';

export type TopicKind = 'session' | 'meeting' | 'repo' | 'open' | 'note' | 'unclear';

/** Something a day was about. */
export interface Topic {
  readonly id: string;
  readonly kind: TopicKind;
  readonly name: string;
  /** Label of the topic's work context; present exactly when `contextKey` is. */
  readonly context?: string;
  readonly contextKey?: string;
  /** The track of the session's agent; session topics only. */
  readonly agent?: AgentTrackId;
  /** Note topics only. */
  readonly noteId?: string;
  /** True for the note that runs now, false for every other one. */
  readonly running?: boolean;
  readonly words: readonly string[];
}

/** Where the blocks of a day are, without the reasons behind them. */
export interface TopicBlocksOutline {
  /** Most time first. */
  readonly topics: readonly Topic[];
  /** In time order, never overlapping. */
  readonly blocks: readonly { readonly beginMs: number; readonly endMs: number; readonly topic: string }[];
}
