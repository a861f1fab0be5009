import { dayKeyOf, formatCount } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import type { BoardTask } from '../../../shared/taskboard/board.js';
import { boardDays, cardColumns, sessionDay } from '../../../shared/taskboard/boardModel.js';
import { append, el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import { attachHint } from '../../shared/tooltip.js';
import type { RowsBy } from './boardChoices.js';
import type { BoardDraw, DayColumn } from './boardDraw.js';
import { stateRows, topicRows } from './calendarRows.js';
import { buildCard } from './card.js';
import { dayName, GROUP_LABELS } from './words.js';

// Widths in pixels. The styles hold the same padding, gap and widest head.
const LIST_PADDING = 48;
const GAP = 10;
const LANE_HEAD_WIDTH = 236;
const DAY_COLUMN_MIN = 250;
const CARD_MIN = 280;

/** All that the layout of the days takes from the width of the list. */
export interface CalendarFit {
  readonly dayColumns: number;
  readonly cardSlots: number;
}

export interface YourTurn {
  readonly waiting: readonly BoardTask[];
  readonly running: readonly BoardTask[];
  /** Else a session that needs the user may still come. */
  readonly isComplete: boolean;
  readonly fit: CalendarFit;
  readonly undoBar: HTMLElement | null;
}

export function calendarFit(listWidth: number): CalendarFit {
  const room = listWidth - LIST_PADDING - LANE_HEAD_WIDTH;
  return {
    dayColumns: Math.max(1, Math.floor(room / DAY_COLUMN_MIN)),
    cardSlots: Math.max(1, Math.floor((room + GAP) / (CARD_MIN + GAP))),
  };
}

/** The sessions that wait for the user, by day like a calendar; those that run stand in today. */
export function buildYourTurn(turn: YourTurn, draw: BoardDraw): HTMLElement {
  const { waiting, running, fit, undoBar } = turn;
  const section = el('section', 'agents-your-turn');
  section.ariaLabel = yourTurnText(waiting.length);
  const columns = dayColumns(waiting, running, fit.dayColumns, draw.nowMs);
  return append(
    section,
    append(el('div', 'agents-head'), headLine(turn), rowsSwitch(draw)),
    undoBar,
    columns.length > 0 && buildCalendar(columns, fit.cardSlots, draw),
  );
}

export function yourTurnText(count: number): string {
  return t({ de: `Du bist dran: ${formatCount(count)}`, en: `Your turn: ${formatCount(count)}` });
}

/** Oldest first. Even a narrow list has two columns, so that the newest day never goes into "Älter". */
export function dayColumns(
  waiting: readonly BoardTask[],
  running: readonly BoardTask[],
  fitting: number,
  nowMs: number,
): DayColumn[] {
  const today = dayKeyOf(nowMs);
  const todayOnlyRuns = running.length > 0 && !waiting.some((task) => sessionDay(task, nowMs) === today);
  const room = Math.max(2, fitting);
  const { older, days } = todayOnlyRuns ? boardDays(waiting, nowMs, room - 1, 0) : boardDays(waiting, nowMs, room);
  const columns = days.map(({ key, tasks }) => ({ key, name: dayName(key, today), isToday: key === today, tasks }));
  if (todayOnlyRuns) columns.push({ key: today, name: GROUP_LABELS.today, isToday: true, tasks: [] });
  if (older.length > 0) columns.unshift({ key: 'older', name: GROUP_LABELS.older, isToday: false, tasks: older });
  return columns.map((column) => (column.isToday ? { ...column, tasks: [...running, ...column.tasks] } : column));
}

function headLine({ waiting, running, isComplete }: YourTurn): HTMLElement | null {
  const { done } = GROUP_LABELS;
  if (waiting.length > 0) {
    const help = t({
      de: `Mit dem Häkchen verschiebst du eine Sitzung nach unten in den Bereich „${done}“. Sie kommt zurück, sobald der Agent wieder antwortet.`,
      en: `The check moves a session down to “${done}”. It comes back as soon as the agent answers again.`,
    });
    return el('p', 'hint', help);
  }
  if (!isComplete) return null;
  const calm =
    running.length > 0
      ? {
          de: 'Gerade braucht dich keine Sitzung, die Agenten arbeiten.',
          en: 'No session needs you right now; the agents are working.',
        }
      : { de: 'Alles erledigt.', en: 'All done.' };
  return el('p', 'agents-calm', t(calm));
}

function rowsSwitch({ choices, choose }: BoardDraw): HTMLElement {
  const option = (rows: RowsBy, label: string) => {
    const isChosen = choices.rows === rows;
    const button = keyedButton('seg', label, `rows:${rows}`, () => {
      if (isChosen) return;
      choose(() => {
        choices.rows = rows;
      });
    });
    button.ariaPressed = String(isChosen);
    return button;
  };
  const group = el('div', 'segs');
  group.role = 'group';
  group.ariaLabel = t({ de: 'Zeilen von „Du bist dran“', en: 'Rows of “Your turn”' });
  return append(
    group,
    option('state', t({ de: 'Nach Zustand', en: 'By state' })),
    option('topic', t({ de: 'Nach Thema', en: 'By topic' })),
  );
}

function buildCalendar(columns: readonly DayColumn[], cardSlots: number, draw: BoardDraw): HTMLElement {
  const { rows } = draw.choices;
  const sideBySide = cardColumns(
    columns.map(({ tasks }) => tasks.length),
    cardSlots,
  );
  const grid = el('div', `agents-days is-by-${rows}`);
  grid.style.setProperty('--days', sideBySide.map((cards) => `minmax(0, ${cards}fr)`).join(' '));
  grid.append(el('div', 'agents-corner'), ...columns.map((column) => dayHead(column, draw)));
  const tasks = columns.flatMap((column) => column.tasks);
  for (const { element, pick } of rows === 'topic' ? topicRows(tasks, draw) : stateRows(tasks, draw)) {
    for (const [index, column] of columns.entries()) {
      const cell = append(el('ul', 'agents-cell'), ...pick(column.tasks).map((task) => buildCard(task, draw)));
      cell.style.setProperty('--cards', String(sideBySide[index]));
      if (cell.hasChildNodes()) cell.ariaLabel = column.name;
      else cell.ariaHidden = 'true';
      element.append(cell);
    }
    grid.append(element);
  }
  return grid;
}

/** Today has no button: its sessions are marked one by one. */
function dayHead(column: DayColumn, draw: BoardDraw): HTMLElement {
  const { name, isToday, tasks } = column;
  return append(
    el('div', `agents-day-head${isToday ? ' is-today' : ''}`),
    el('span', 'agents-day-name', name),
    el('span', 'agents-count', formatCount(tasks.length)),
    !isToday && dayButton(column, draw),
  );
}

function dayButton(column: DayColumn, { markDayDone }: BoardDraw): HTMLButtonElement {
  const { key, name, tasks } = column;
  const { done } = GROUP_LABELS;
  const count = formatCount(tasks.length);
  const [label, action, effect] =
    tasks.length === 1
      ? [
          { de: 'Als erledigt markieren', en: 'Mark as done' },
          { de: `Die Sitzung von „${name}“ als erledigt markieren`, en: `Mark the session of “${name}” as done` },
          {
            de: `Sie wandert nach unten zu „${done}“ und kommt zurück, sobald sich in ihr wieder etwas tut.`,
            en: `It moves down to “${done}” and comes back as soon as anything happens in it again.`,
          },
        ]
      : [
          { de: `Alle ${count} als erledigt markieren`, en: `Mark all ${count} as done` },
          {
            de: `Alle ${count} Sitzungen von „${name}“ als erledigt markieren`,
            en: `Mark all ${count} sessions of “${name}” as done`,
          },
          {
            de: `Sie wandern nach unten zu „${done}“; jede kommt zurück, sobald sich in ihr wieder etwas tut.`,
            en: `They move down to “${done}”; each comes back as soon as anything happens in it again.`,
          },
        ];
  const button = keyedButton('btn-link', t(label), `day:${key}`, () => markDayDone(column));
  button.ariaLabel = t(action);
  attachHint(button, `${t(action)}. ${t(effect)}`);
  return button;
}
