import type { ProposalTopic } from '../../../../shared/bridge/assistant.js';
import type { DaySummary } from '../../../../shared/day/daySummary.js';

/** A little longer than the worker thread may take. */
const TOPIC_WAIT_MS = 35_000;

export type TopicWait =
  | { readonly kind: 'ready'; readonly topics: readonly ProposalTopic[] }
  | { readonly kind: 'timeout' | 'failed' | 'left' };

/** The topics of the shown day, for a proposal that may be asked for before the day is evaluated. */
export class DayTopics {
  #dayKey = '';
  #known: TopicWait | null = null;
  readonly #waiters = new Set<(outcome: TopicWait) => void>();

  /** The overview draws that day. */
  shown(dayKey: string): void {
    if (dayKey === this.#dayKey) return;
    this.#settle({ kind: 'left' });
    this.#dayKey = dayKey;
    this.#known = null;
  }

  /** Deleted topics must not go out with the next proposal: it waits for the next evaluation. */
  forget(): void {
    this.#known = null;
  }

  evaluated(summary: DaySummary): void {
    this.#settle({ kind: 'ready', topics: proposalTopicsOf(summary) });
  }

  /** Topics of an earlier version of the day are better than none. */
  failed(): void {
    this.#settle(this.#known ?? { kind: 'failed' });
  }

  topicsOf(dayKey: string): Promise<TopicWait> {
    const known = dayKey === this.#dayKey ? this.#known : { kind: 'left' as const };
    if (known) return Promise.resolve(known);
    return new Promise((resolve) => {
      const timer = setTimeout(() => waiter({ kind: 'timeout' }), TOPIC_WAIT_MS);
      const waiter = (outcome: TopicWait) => {
        clearTimeout(timer);
        this.#waiters.delete(waiter);
        resolve(outcome);
      };
      this.#waiters.add(waiter);
    });
  }

  #settle(outcome: TopicWait): void {
    this.#known = outcome;
    for (const waiter of this.#waiters) waiter(outcome);
  }
}

function proposalTopicsOf({ topics }: DaySummary): ProposalTopic[] {
  return topics.map(({ key, label, ms }) => ({ key, label, ms }));
}
