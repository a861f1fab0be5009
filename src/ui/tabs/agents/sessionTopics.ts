import { createSerialQueue } from '../../../shared/base/serialQueue.js';
import { DAY_MS, MINUTE_MS } from '../../../shared/base/time.js';
import type { UiDay } from '../../../shared/bridge/day.js';
import { dayKeyOf } from '../../../shared/i18n/formatters.js';
import type { BoardTask } from '../../../shared/taskboard/board.js';
import { sessionAt } from '../../../shared/taskboard/boardModel.js';
import { type FoundTopic, type Topic, type TopicDay, topicDayOf } from './topicDay.js';

/** An older session takes the colours of a newer day. */
const OWN_DAY_MS = 7 * DAY_MS;
const TOPIC_TODAY_MS = 10 * MINUTE_MS;
const TOPIC_RETRY_MS = 5 * MINUTE_MS;

/** The topics of the sessions for one drawing. */
export interface TopicLookup {
  /** Null for a neutral folder, and for one that no day knows yet. */
  topicOf(task: BoardTask): Topic | null;
  isPending(task: BoardTask): boolean;
}

/** Reads the days that colour the sessions. A day is expensive for the main process: one at a time, and rarely. */
export class SessionTopics {
  readonly #days = new Map<string, TopicDay>();
  readonly #loading = new Set<string>();
  readonly #failedAt = new Map<string, number>();
  readonly #inTurn = createSerialQueue();

  constructor(
    private readonly getDay: (dayKey: string) => Promise<UiDay>,
    private readonly now: () => number,
    private readonly onDay: () => void,
  ) {}

  /** Answers from the days read so far, and asks for those that it misses. */
  lookup(): TopicLookup {
    const newestFirst = [...this.#days].sort(([a], [b]) => (a < b ? 1 : -1)).map(([, day]) => day);
    const found = new Map<string, FoundTopic>();
    const find = (task: BoardTask) => {
      if (!found.has(task.id)) found.set(task.id, this.#find(task, newestFirst));
      return found.get(task.id) ?? null;
    };
    return {
      topicOf: (task) => {
        const topic = find(task);
        return topic === 'neutral' ? null : topic;
      },
      isPending: (task) => task.cwd !== '' && find(task) === null,
    };
  }

  /** Tries failed days again, and renews today. */
  refresh(): void {
    const today = dayKeyOf(this.now());
    for (const dayKey of this.#failedAt.keys()) this.#need(dayKey);
    if (this.#days.has(today)) this.#need(today);
  }

  #find(task: BoardTask, newestFirst: readonly TopicDay[]): FoundTopic {
    if (task.cwd === '') return null;
    const nowMs = this.now();
    const at = Math.min(sessionAt(task), nowMs);
    const isRecent = nowMs - at < OWN_DAY_MS;
    this.#need(dayKeyOf(isRecent ? at : nowMs));
    let topic = (isRecent && this.#days.get(dayKeyOf(at))?.topicIn(task.cwd)) || null;
    for (const day of newestFirst) topic ??= day.topicIn(task.cwd);
    return topic;
  }

  #need(dayKey: string): void {
    const nowMs = this.now();
    const held = this.#days.get(dayKey);
    const isCurrent = held && (dayKey !== dayKeyOf(nowMs) || nowMs - held.atMs <= TOPIC_TODAY_MS);
    const hasJustFailed = nowMs - (this.#failedAt.get(dayKey) ?? -Infinity) < TOPIC_RETRY_MS;
    if (isCurrent || hasJustFailed || this.#loading.has(dayKey)) return;
    this.#loading.add(dayKey);
    void this.#inTurn(() => this.#read(dayKey));
  }

  async #read(dayKey: string): Promise<void> {
    try {
      this.#days.set(dayKey, topicDayOf(await this.getDay(dayKey), this.now()));
      this.#failedAt.delete(dayKey);
    } catch {
      // The cards keep their plain project names.
      this.#failedAt.set(dayKey, this.now());
      return;
    } finally {
      this.#loading.delete(dayKey);
    }
    this.onDay();
  }
}
