import type { AgentUsageReport } from '../../../../../shared/agents/usage.js';
import type { UiDay } from '../../../../../shared/bridge/day.js';
import type { AgentUsageRequest } from '../../../../../shared/bridge/trackerApi.js';
import type { TimeRange } from '../../../../../shared/day/rangeSelection.js';
import { errorText } from '../../../../shared/errorText.js';
import { selectionKey } from '../../../../shared/highlightRanges.js';

/** The usage by context and agent, and by session where that is known. */
export interface UsageReports {
  readonly report: AgentUsageReport;
  readonly sessions: AgentUsageReport | null;
}

export type UsageAnswer = UsageReports | { readonly error: string };

interface Question {
  /** The day and its selected ranges. */
  readonly scope: string;
  /** When the day was read: a newer reading may hold more usage. */
  readonly nowMs: number;
}

/** What the agents used inside a selection. Only the main process can cut their tokens, so it is asked. */
export class SelectionUsage {
  #kept: (Question & { readonly answer: UsageAnswer }) | null = null;
  /** The one question on its way whose answer still counts. */
  #awaited: Question | null = null;

  /** @param onAnswer told when `answerFor` has something new; `isUpdate` when it had an answer for that time before */
  constructor(
    private readonly ask: (request: AgentUsageRequest) => Promise<AgentUsageReport>,
    private readonly onAnswer: (isUpdate: boolean) => void,
  ) {}

  /**
   * Null while there is none for this time. After a newer reading of the day it asks again and keeps giving the old
   * answer meanwhile, so that the rows do not vanish with every refresh of today.
   */
  answerFor({ dayKey, nowMs }: Pick<UiDay, 'dayKey' | 'nowMs'>, selection: readonly TimeRange[]): UsageAnswer | null {
    const question = { scope: `${dayKey}|${selectionKey(selection)}`, nowMs };
    if (isSame(this.#kept, question)) this.#awaited = null;
    else if (!isSame(this.#awaited, question)) void this.#request(question, selection);
    return this.#kept?.scope === question.scope ? this.#kept.answer : null;
  }

  async #request(question: Question, selection: readonly TimeRange[]): Promise<void> {
    this.#awaited = question;
    const ranges = selection.map(({ beginMs, endMs }) => ({ fromMs: beginMs, toMs: endMs }));
    let answer: UsageAnswer;
    try {
      const [report, sessions] = await Promise.all([
        this.ask({ ranges, groupBy: ['context', 'agent'] }),
        // The figures of the contexts stand without their sessions.
        this.ask({ ranges, groupBy: ['context', 'agent', 'session'] }).catch(() => null),
      ]);
      answer = { report, sessions };
    } catch (failure) {
      answer = { error: errorText(failure) };
    }
    if (this.#awaited !== question) return;
    const isUpdate = this.#kept?.scope === question.scope;
    this.#awaited = null;
    this.#kept = { ...question, answer };
    this.onAnswer(isUpdate);
  }
}

function isSame(known: Question | null, { scope, nowMs }: Question): boolean {
  return known?.scope === scope && known.nowMs === nowMs;
}
