import { formatCount } from '../../../shared/i18n/formatters.js';
import { getLanguage, t } from '../../../shared/i18n/texts.js';
import type { BoardTask } from '../../../shared/taskboard/board.js';
import { type RowKind, rowKind } from '../../../shared/taskboard/boardModel.js';
import { append, el } from '../../shared/elements.js';
import { attachHint } from '../../shared/tooltip.js';
import type { BoardDraw } from './boardDraw.js';
import { cutLine, decoration, kindIcon, withKind, withTopic } from './pieces.js';
import type { TopicLookup } from './sessionTopics.js';
import type { Topic } from './topicDay.js';
import { kindHint, kindLabel, projectOf, providerName } from './words.js';

const LANES: readonly RowKind[] = ['asks', 'working', 'result', 'cutOff', 'interrupted', 'quiet'];

/** One row of "Du bist dran". */
export interface CalendarRow {
  /** Holds the row's head; its cells are still to come. */
  readonly element: HTMLElement;
  /** Which of a day's sessions stand in this row, in their order. */
  pick(tasks: readonly BoardTask[]): BoardTask[];
}

export interface TopicGroup {
  readonly name: string;
  readonly topic: Topic | null;
  readonly tasks: BoardTask[];
}

export function stateRows(tasks: readonly BoardTask[], { marks }: BoardDraw): CalendarRow[] {
  return LANES.flatMap((kind) => {
    const pick = (among: readonly BoardTask[]) => among.filter((task) => rowKind(task, marks) === kind);
    const own = pick(tasks);
    if (own.length === 0) return [];
    const head = rowHead(kindIcon(kind, true), el('span', '', kindLabel(kind, true)), own.length);
    const names = [...new Set(own.map(({ provider }) => providerName(provider)))].sort();
    const hint = kindHint(kind, true, names.join(t({ de: ' oder ', en: ' or ' })));
    if (hint !== '') {
      head.ariaDescription = hint;
      attachHint(head, hint);
    }
    return [{ element: append(withKind(el('div', 'agents-lane'), kind), head), pick }];
  });
}

export function topicRows(tasks: readonly BoardTask[], { marks, topics }: BoardDraw): CalendarRow[] {
  const position = (task: BoardTask) => LANES.indexOf(rowKind(task, marks));
  return topicGroups(tasks, topics).map(({ name, topic, tasks: own }) => {
    const head = rowHead(topic && decoration('swatch'), cutLine('', name), own.length);
    return {
      element: append(withTopic(el('div', 'agents-lane'), topic), head),
      pick: (among) => among.filter((task) => own.includes(task)).sort((a, b) => position(a) - position(b)),
    };
  });
}

/** By name, so that a row keeps its place. Two topics of one name in different colours are two, as in the day view. */
export function topicGroups(tasks: readonly BoardTask[], topics: TopicLookup): TopicGroup[] {
  const byKey = new Map<string, TopicGroup>();
  for (const task of tasks) {
    const topic = topics.topicOf(task);
    const name = topic?.label || projectOf(task);
    const key = `${name.toLowerCase()}|${topic?.light ?? ''}`;
    const group = byKey.get(key) ?? { name, topic, tasks: [] };
    group.tasks.push(task);
    byKey.set(key, group);
  }
  const groups = [...byKey.values()];
  for (const [key, group] of byKey) {
    if (!group.tasks.every(topics.isPending)) continue;
    // While their days are being read, sessions stand with the one topic of their name.
    const [namesake, another] = groups.filter(
      ({ topic, name }) => topic && name.toLowerCase() === group.name.toLowerCase(),
    );
    if (!namesake || another) continue;
    namesake.tasks.push(...group.tasks);
    byKey.delete(key);
  }
  const { compare } = new Intl.Collator(getLanguage(), { sensitivity: 'base', numeric: true });
  return [...byKey.values()].sort((a, b) => compare(a.name, b.name));
}

function rowHead(mark: Element | null, name: HTMLElement, count: number): HTMLElement {
  return append(el('h3', 'agents-lane-head'), mark, name, el('span', 'agents-count', formatCount(count)));
}
