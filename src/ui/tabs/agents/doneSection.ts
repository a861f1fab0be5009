import { formatCount } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import type { BoardTask } from '../../../shared/taskboard/board.js';
import { boardState, type RestingGroup } from '../../../shared/taskboard/boardModel.js';
import { append, el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import { smallIcon } from '../../shared/iconButtons.js';
import type { Fold } from './boardChoices.js';
import type { BoardDraw } from './boardDraw.js';
import { buildCard } from './card.js';
import { GROUP_LABELS } from './words.js';

const DONE_GROUPS: readonly RestingGroup[] = ['today', 'week', 'older', 'dismissed'];
const CHEVRON = 'M4.5 6.25L8 9.75l3.5-3.5';

/** Everything that rests, folded away under one head; null when nothing does. */
export function buildDone(
  groups: Readonly<Record<RestingGroup, readonly BoardTask[]>>,
  draw: BoardDraw,
): HTMLElement | null {
  const filled = DONE_GROUPS.filter((group) => groups[group].length > 0);
  if (filled.length === 0) return null;
  const total = filled.reduce((sum, group) => sum + groups[group].length, 0);
  const section = append(el('section', 'agents-done'), append(el('h2'), foldButton('done', total, draw)));
  return draw.choices.isFolded('done')
    ? section
    : append(section, ...filled.map((group) => buildGroup(group, groups[group], draw)));
}

function buildGroup(group: RestingGroup, tasks: readonly BoardTask[], draw: BoardDraw): HTMLElement {
  const head = group === 'today' ? headText(group, tasks.length) : foldButton(group, tasks.length, draw);
  const section = append(el('section', 'agents-group'), append(el('h3'), head));
  if (group !== 'today' && draw.choices.isFolded(group)) return section;

  // A question that was set aside is always shown.
  const leftOut = new Set(tasks.filter((task) => boardState(task) === 'ready').slice(draw.choices.readyLimit(group)));
  const count = formatCount(leftOut.size);
  return append(
    section,
    append(el('ul', 'agents-rows'), ...tasks.filter((task) => !leftOut.has(task)).map((task) => buildCard(task, draw))),
    leftOut.size > 0 &&
      keyedButton('btn-link', t({ de: `${count} weitere anzeigen`, en: `Show ${count} more` }), `more:${group}`, () =>
        draw.choose((choices) => choices.showMore(group)),
      ),
  );
}

function foldButton(fold: Fold, count: number, { choices, choose }: BoardDraw): HTMLButtonElement {
  const button = keyedButton('agents-fold', headText(fold, count), `group:${fold}`, () =>
    choose(() => choices.toggleFold(fold)),
  );
  button.ariaExpanded = String(!choices.isFolded(fold));
  button.prepend(smallIcon(CHEVRON));
  return button;
}

function headText(group: RestingGroup | 'done', count: number): string {
  return `${GROUP_LABELS[group]} · ${formatCount(count)}`;
}
