import { EventEmitter, once } from 'node:events';
import { withDeadline } from '../../../shared/base/deadline.js';
import type { RenderReport, UiTab } from '../../../shared/bridge/status.js';

export type Drawing = Omit<RenderReport, 'tab'>;

/** What each area said last about its drawing. A report outlives the page that sent it. */
export class RenderReports {
  readonly last = new Map<UiTab, Drawing>();
  readonly #arrivals = new EventEmitter();

  take({ tab, counts, problems }: RenderReport): void {
    this.last.set(tab, { counts, problems });
    this.#arrivals.emit(tab);
  }

  /** Whether the area has a newer report than `known`, or sends one in time. */
  async supersedes(tab: UiTab, known: Drawing | undefined, limitMs: number): Promise<boolean> {
    if (this.last.get(tab) !== known) return true;
    try {
      await withDeadline(once(this.#arrivals, tab), limitMs);
      return true;
    } catch {
      return false;
    }
  }
}
