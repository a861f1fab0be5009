import type { BoardTask } from '../../../shared/taskboard/board.js';
import type { BoardMarks } from '../../../shared/taskboard/boardModel.js';
import type { BoardChoices } from './boardChoices.js';
import type { TopicLookup } from './sessionTopics.js';

/** What one drawing of the list or the pane is made from, and what its controls may ask for. */
export interface BoardDraw {
  readonly nowMs: number;
  readonly marks: BoardMarks;
  readonly choices: BoardChoices;
  readonly topics: TopicLookup;
  readonly selectedId: string | null;
  /** Why the last session did not open in its app. */
  readonly openProblem: string | null;
  /** Changes a mark or a choice, and draws anew. */
  choose(change: (choices: BoardChoices) => void): void;
  /** Opens the details of a session; null closes them. */
  select(id: string | null): void;
  /** Opens a session in its agent's app. */
  open(id: string): void;
  markDayDone(day: DayColumn): void;
}

/** One column of "Du bist dran". */
export interface DayColumn {
  /** A day, or `older` for the days that do not fit. */
  readonly key: string;
  readonly name: string;
  readonly isToday: boolean;
  /** The running sessions first. */
  readonly tasks: readonly BoardTask[];
}
