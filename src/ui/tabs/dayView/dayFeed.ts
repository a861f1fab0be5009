import type { UiDay } from '../../../shared/bridge/day.js';
import { todayKey } from '../../../shared/i18n/formatters.js';
import { isShuttingDownError } from '../../../shared/model/shuttingDown.js';
import { errorText } from '../../shared/errorText.js';

const REFRESH_MS = 30_000;
const AGE_MS = 1000;
/** How long a drawing of an unchanged day is kept. */
const MAX_SKIPPED_REDRAW_MS = 300_000;

/** A drawing on the screen. */
export interface ShownDay {
  readonly dayKey: string;
  readonly version: string | undefined;
  readonly renderedAtMs: number;
}

/**
 * Why a day is read. The user `asked` for it; there is `news`, such as a saved note or a new day; or it is a `refresh`,
 * which leaves the drawing of an unchanged day alone.
 */
export type LoadReason = 'asked' | 'news' | 'refresh';

/** What the feed asks and tells the view that it feeds. */
export interface FeedHost {
  getDay(dayKey: string): Promise<UiDay>;
  /** The page itself reports that nobody can see it. */
  isPageHidden(): boolean;
  /** A note is being edited, whose form a draw would throw away. */
  isEditing(): boolean;
  /** Settles when a draw that nobody asked for disturbs no pointer, no composition and no open picker. */
  quiet(): Promise<void>;
  /** A load of another day than the loaded one begins. */
  otherDayBegins(): void;
  /** The day that was today is over. */
  dayEnded(): void;
  draw(): void;
  /** Moves what follows the clock in the drawing of an unchanged day. */
  moveClock(): void;
  moveAge(): void;
}

/** Reads the shown day and keeps it fresh while somebody can see it. */
export class DayFeed {
  /** The day shown or being loaded. */
  dayKey = todayKey();
  /** The last answer; null before the first one and after a failure. */
  day: UiDay | null = null;
  error: string | null = null;
  isLoading = false;

  /** Today as the feed last saw it. */
  #today = this.dayKey;
  #loadedAtMs = Date.now();
  #shown: ShownDay | null = null;
  #isActive = false;
  #isWindowHidden = false;
  #timers: readonly ReturnType<typeof setInterval>[] = [];

  /** Only the newest load counts: an older answer that comes late belongs to a day that the user has left. */
  #newestLoad = 0;
  /** A load that was to draw in full has not drawn yet, perhaps because a refresh overtook it. */
  #owesDraw = false;
  /** A note was saved elsewhere and the day not read since. */
  #hasNews = false;
  /** The day was changed here after the newest load asked for it. */
  #isOutdated = false;

  constructor(private readonly host: FeedHost) {}

  get isActive(): boolean {
    return this.#isActive;
  }

  async activate(): Promise<void> {
    this.#isActive = true;
    if (!this.#isWindowHidden) this.#startTimers();
    await this.load(this.#passMidnight() ?? this.dayKey);
  }

  deactivate(): void {
    this.#isActive = false;
    this.#stopTimers();
    // The next activation reads the day anyway.
    this.#newestLoad += 1;
    this.isLoading = false;
  }

  async setWindowHidden(isHidden: boolean): Promise<void> {
    if (isHidden === this.#isWindowHidden) return;
    this.#isWindowHidden = isHidden;
    if (isHidden) {
      this.#stopTimers();
    } else if (this.#isActive) {
      this.#startTimers();
      await this.#refresh(true);
    }
  }

  async notesChanged(): Promise<void> {
    this.#hasNews = true;
    if (this.#isActive && !this.#isWindowHidden && !this.host.isEditing()) await this.load(this.dayKey, 'news');
  }

  /** Takes over what was saved here, so that it shows before the day is read again. */
  change(change: Partial<Pick<UiDay, 'colours' | 'notes'>>): void {
    if (this.day) this.day = { ...this.day, ...change };
    this.#isOutdated = true;
  }

  async load(dayKey: string, reason: LoadReason = 'asked'): Promise<void> {
    if (this.day?.dayKey !== dayKey) this.host.otherDayBegins();
    this.#newestLoad += 1;
    const load = this.#newestLoad;
    this.dayKey = dayKey;
    this.isLoading = true;
    this.error = null;
    this.#hasNews = false;
    if (reason !== 'refresh') this.#owesDraw = true;

    let answer: UiDay | null = null;
    let error: unknown = null;
    let answeredAtMs = 0;
    do {
      this.#isOutdated = false;
      try {
        answer = await this.host.getDay(dayKey);
      } catch (failure) {
        answer = null;
        error = failure;
      }
      answeredAtMs = Date.now();
      if (reason !== 'asked') await this.host.quiet();
      if (load !== this.#newestLoad) return;
    } while (answer && this.#isOutdated);

    this.isLoading = false;
    if (answer) {
      this.day = answer;
      this.#loadedAtMs = answeredAtMs;
    } else {
      this.error = errorText(error);
      // Asking again would only get the same answer.
      if (isShuttingDownError(error)) this.#stopTimers();
      else this.day = null;
    }
    const canKeep = answer && !this.#owesDraw && canSkipRedraw(this.#shown, answer, Date.now());
    if (canKeep) this.host.moveClock();
    else this.host.draw();
  }

  /** To be told of every draw. */
  drew(): void {
    const { day } = this;
    this.#shown = day && this.error === null ? { ...versionOf(day), renderedAtMs: Date.now() } : null;
    if (!this.isLoading) this.#owesDraw = false;
  }

  /** Now on the main process's clock. */
  nowMs(): number {
    return this.day ? this.day.nowMs + this.#ageMs() : Date.now();
  }

  /** How long ago the shown day was read. */
  ageSeconds(): number {
    return Math.floor(this.#ageMs() / 1000);
  }

  #ageMs(): number {
    return Math.max(0, Date.now() - this.#loadedAtMs);
  }

  #startTimers(): void {
    this.#stopTimers();
    this.#timers = [
      setInterval(() => void this.#refresh(false), REFRESH_MS),
      setInterval(() => {
        if (!this.host.isPageHidden()) this.host.moveAge();
      }, AGE_MS),
    ];
  }

  #stopTimers(): void {
    for (const timer of this.#timers) clearInterval(timer);
    this.#timers = [];
  }

  /** @param isCatchUp the window was hidden until now */
  async #refresh(isCatchUp: boolean): Promise<void> {
    if (!this.host.isEditing()) {
      const next = this.#passMidnight();
      if (next !== null) {
        this.host.dayEnded();
        return this.load(next, 'news');
      }
      if (this.#hasNews) return this.load(this.dayKey, 'news');
      if (this.dayKey === this.#today && (isCatchUp || !this.host.isPageHidden())) {
        return this.load(this.dayKey, 'refresh');
      }
    }
    if (isCatchUp) this.host.moveAge();
  }

  /**
   * The day to read when a new one has begun: the new one in place of the one that was today. A past day is drawn again
   * too, so that its week strip offers the new day.
   */
  #passMidnight(): string | null {
    const today = todayKey();
    if (today === this.#today) return null;
    const next = this.dayKey === this.#today ? today : this.dayKey;
    this.#today = today;
    return next;
  }
}

/** Whether the drawing may stay after a refresh that read `next`. */
export function canSkipRedraw(shown: ShownDay | null, next: Pick<UiDay, 'dayKey' | 'version'>, nowMs: number): boolean {
  if (!shown || shown.version === undefined || shown.version !== next.version || shown.dayKey !== next.dayKey) {
    return false;
  }
  // A clock that was set back makes the age negative.
  const ageMs = nowMs - shown.renderedAtMs;
  return ageMs >= 0 && ageMs < MAX_SKIPPED_REDRAW_MS;
}

function versionOf({ dayKey, version }: UiDay): Pick<ShownDay, 'dayKey' | 'version'> {
  return { dayKey, version };
}
