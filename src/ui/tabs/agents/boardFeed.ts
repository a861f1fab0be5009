import type { BoardSnapshot } from '../../../shared/taskboard/board.js';
import { errorText } from '../../shared/errorText.js';

const POLL_MS = 3000;
/** While the first read runs, so that the list fills in quickly. */
const LOADING_POLL_MS = 500;

/** Asks the main process for the list, again and again while it runs. */
export class BoardFeed {
  /** The last answer; it stays when a later request fails. */
  snapshot: BoardSnapshot | null = null;
  error: string | null = null;
  #signature = '';
  #clockOffsetMs = 0;
  #loadsOut = 0;
  #poll: ReturnType<typeof setInterval> | undefined;
  #followUp: ReturnType<typeof setTimeout> | undefined;

  /** `onLoaded` hears every load, and whether it brought anything to draw. The load is out until it has settled. */
  constructor(private readonly onLoaded: (hasChanged: boolean) => Promise<void>) {}

  /** The main process's clock, which all times of the board follow. */
  now(): number {
    return Date.now() + this.#clockOffsetMs;
  }

  start(): void {
    this.stop();
    this.#poll = setInterval(() => this.#loadUnlessOut(), POLL_MS);
    this.#followUpWhileLoading();
  }

  stop(): void {
    clearInterval(this.#poll);
    clearTimeout(this.#followUp);
    this.#poll = undefined;
  }

  /** `force` counts the answer as changed. */
  async load(force = false): Promise<void> {
    this.#loadsOut += 1;
    try {
      await this.#ask();
      const { tasks, sources, loading, unreadable, hasGaps } = this.snapshot ?? {};
      const signature = JSON.stringify([tasks, sources, loading, unreadable, hasGaps, this.error]);
      const hasChanged = force || signature !== this.#signature;
      this.#signature = signature;
      await this.onLoaded(hasChanged);
    } finally {
      this.#loadsOut -= 1;
    }
    this.#followUpWhileLoading();
  }

  async #ask(): Promise<void> {
    try {
      const snapshot = await tracker.getAgentBoard();
      // An answer from memory repeats its time, which would set the running clocks back.
      if (snapshot.nowMs !== this.snapshot?.nowMs) this.#clockOffsetMs = snapshot.nowMs - Date.now();
      this.snapshot = snapshot;
      this.error = null;
    } catch (error) {
      this.error = errorText(error);
    }
  }

  #followUpWhileLoading(): void {
    clearTimeout(this.#followUp);
    if (this.#poll === undefined || this.error !== null || !this.snapshot?.loading) return;
    this.#followUp = setTimeout(() => this.#loadUnlessOut(), LOADING_POLL_MS);
  }

  #loadUnlessOut(): void {
    if (this.#loadsOut === 0) void this.load();
  }
}
