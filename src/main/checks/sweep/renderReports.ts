import { EventEmitter, once } from 'node:events';
import { withDeadline } from '../../../shared/base/deadline.js';
import type { RenderReport, UiTab } from '../../../shared/bridge/status.js';

export type Drawing = Omit<RenderReport, 'tab'>;

/** What each area said last about its drawing. A report outlives the page that sent it. */
export class RenderReports {
  readonly last = new Map<UiTab, Drawing>();
  /** Of all reports, each once: the next drawing may be a sound one. */
  readonly problems = new Set<string>();
  readonly #arrivals = new EventEmitter();

  take({ tab, counts, problems }: RenderReport): void {
    this.last.set(tab, { counts, problems });
    for (const problem of problems) this.problems.add(`tab ${tab} reported: ${problem}`);
    this.#arrivals.emit(tab);
  }

  /** The area's newest report as soon as that is not `known`; undefined when none comes in time. */
  async after(tab: UiTab, known: Drawing | undefined, limitMs: number): Promise<Drawing | undefined> {
    if (this.last.get(tab) === known) await withDeadline(once(this.#arrivals, tab), limitMs).catch(() => 'too late');
    return this.last.get(tab) === known ? undefined : this.last.get(tab);
  }
}
