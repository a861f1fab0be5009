import type { AgentTrackId } from '../agents/tracks.js';
import type { TopicKind } from './topic.js';

/** A topic while its day is being computed. */
export interface DayTopic {
  readonly id: string;
  readonly kind: TopicKind;
  readonly name: string;
  /** Folded key of its work context; empty for none. */
  readonly context: string;
  readonly agent?: AgentTrackId;
  readonly noteId?: string;
  readonly running?: boolean;
  /** The words of its name. */
  readonly words: readonly string[];
}

/** The topics of a day in the order in which they were made, which decides ties. */
export class TopicList {
  readonly #byId = new Map<string, DayTopic>();
  readonly #byContext = new Map<string, DayTopic[]>();

  constructor(private readonly wordsOfName: (name: string) => readonly string[]) {}

  get byId(): ReadonlyMap<string, DayTopic> {
    return this.#byId;
  }

  get byContext(): ReadonlyMap<string, readonly DayTopic[]> {
    return this.#byContext;
  }

  /** Adds a topic unless there is one with its id, and answers the one in the list. */
  ensure(topic: Omit<DayTopic, 'words'>): DayTopic {
    const known = this.#byId.get(topic.id);
    if (known) return known;
    const made = { ...topic, words: this.wordsOfName(topic.name) };
    this.#byId.set(topic.id, made);
    if (topic.context !== '') {
      this.#byContext.set(topic.context, [...(this.#byContext.get(topic.context) ?? []), made]);
    }
    return made;
  }
}
