import { DAY_MS } from '../../../shared/base/time.js';
import { isPlainObject } from '../../../shared/model/validation.js';
import type { BoardMarks, RestingGroup } from '../../../shared/taskboard/boardModel.js';
import { readStored, readStoredRecord, writeStored } from '../../shared/storage.js';

const MARKS_KEY = 'novlet.agents.marks';
const COLLAPSED_KEY = 'novlet.agents.collapsed';
const ROWS_KEY = 'novlet.agents.rows';

/** On a first visit, the endings of this time wait for the user; older ones never do. */
const UNREAD_LOOKBACK_MS = DAY_MS;
const READY_PAGE = 10;
const READY_STEP = 25;

export type Fold = 'done' | Exclude<RestingGroup, 'today'>;
export type RowsBy = 'state' | 'topic';

const DEFAULT_COLLAPSED: Readonly<Record<Fold, boolean>> = { done: true, week: false, older: true, dismissed: true };

/** The user's marks and how the list is shown. Nothing of a session is stored but its id. */
export class BoardChoices {
  #marks: BoardMarks = { read: new Map(), dismissed: new Map(), unreadSince: 0 };
  /** False while the storage refuses them: then these are the only true ones. */
  #areMarksStored = true;
  #rows: RowsBy = readStored(ROWS_KEY) === 'topic' ? 'topic' : 'state';
  readonly #collapsed: Record<Fold, unknown> = { ...DEFAULT_COLLAPSED, ...readStoredRecord(COLLAPSED_KEY) };
  /** For the life of the window. */
  readonly #readyLimits = new Map<RestingGroup, number>();

  constructor() {
    this.readMarks();
  }

  get marks(): BoardMarks {
    return this.#marks;
  }

  set marks(marks: BoardMarks) {
    const { read, dismissed, unreadSince } = marks;
    const text = JSON.stringify({
      read: Object.fromEntries(read),
      dismissed: Object.fromEntries(dismissed),
      unreadSince,
    });
    this.#marks = marks;
    writeStored(MARKS_KEY, text);
    this.#areMarksStored = readStored(MARKS_KEY) === text;
  }

  readMarks(): void {
    if (!this.#areMarksStored) return;
    const { read, dismissed, unreadSince } = readStoredRecord(MARKS_KEY);
    this.#marks = { read: mapOf(read, String), dismissed: mapOf(dismissed, Number), unreadSince: Number(unreadSince) };
    if (!(Number.isFinite(this.#marks.unreadSince) && this.#marks.unreadSince > 0)) {
      this.marks = { ...this.#marks, unreadSince: Date.now() - UNREAD_LOOKBACK_MS };
    }
  }

  get rows(): RowsBy {
    return this.#rows;
  }

  set rows(rows: RowsBy) {
    this.#rows = rows;
    writeStored(ROWS_KEY, rows);
  }

  isFolded(fold: Fold): boolean {
    return Boolean(this.#collapsed[fold]);
  }

  toggleFold(fold: Fold): void {
    this.#collapsed[fold] = !this.isFolded(fold);
    writeStored(COLLAPSED_KEY, JSON.stringify(this.#collapsed));
  }

  /** How many ended sessions a resting group shows. */
  readyLimit(group: RestingGroup): number {
    return this.#readyLimits.get(group) ?? READY_PAGE;
  }

  showMore(group: RestingGroup): void {
    this.#readyLimits.set(group, this.readyLimit(group) + READY_STEP);
  }
}

function mapOf<Mark>(stored: unknown, convert: (value: unknown) => Mark): Map<string, Mark> {
  return new Map(Object.entries(isPlainObject(stored) ? stored : {}).map(([id, value]) => [id, convert(value)]));
}
