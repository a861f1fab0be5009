import { formatCount } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import { type BoardMarks, undoRead } from '../../../shared/taskboard/boardModel.js';
import { append, el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import type { DayColumn } from './boardDraw.js';

const UNDO_MS = 15_000;

/** The offer to take back a day that was marked as done. */
export class DayUndo {
  readonly label: string;
  readonly #timer: ReturnType<typeof setTimeout>;

  constructor(
    readonly day: DayColumn,
    private readonly before: BoardMarks,
    onExpired: () => void,
  ) {
    const { name, tasks } = day;
    const count = formatCount(tasks.length);
    this.label =
      tasks.length === 1
        ? t({ de: `Eine Sitzung von „${name}“ ist erledigt.`, en: `One session of “${name}” is done.` })
        : t({ de: `${count} Sitzungen von „${name}“ sind erledigt.`, en: `${count} sessions of “${name}” are done.` });
    this.#timer = setTimeout(onExpired, UNDO_MS);
  }

  bar(press: () => void): HTMLElement {
    const button = keyedButton('btn-link', t({ de: 'Rückgängig', en: 'Undo' }), 'undo', press);
    return append(el('div', 'banner is-ok agents-undo'), el('span', '', this.label), button);
  }

  undone(marks: BoardMarks): BoardMarks {
    return undoRead(marks, this.day.tasks, this.before);
  }

  stop(): void {
    clearTimeout(this.#timer);
  }
}
