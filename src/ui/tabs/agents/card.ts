import { formatCount } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import type { BoardTask } from '../../../shared/taskboard/board.js';
import {
  boardState,
  canMarkSeen,
  canMarkUnseen,
  isDismissed,
  lastActivity,
  rowKind,
  setRead,
  toggleDismissed,
  turnOf,
  turnStart,
} from '../../../shared/taskboard/boardModel.js';
import { append, el } from '../../shared/elements.js';
import { keyed, keyedButton } from '../../shared/focusKeys.js';
import { iconButton, smallIcon } from '../../shared/iconButtons.js';
import { attachHint } from '../../shared/tooltip.js';
import type { BoardDraw } from './boardDraw.js';
import {
  decoration,
  elapsedTime,
  ICON_BACKGROUND,
  ICON_DISMISS,
  ICON_OPEN,
  ICON_READ,
  ICON_RESTORE,
  providerBadge,
  relativeTime,
  stateWord,
  withDateHint,
  withKind,
  withTopic,
} from './pieces.js';
import { secondLine } from './secondLine.js';
import type { Topic } from './topicDay.js';
import {
  BACKGROUND_KINDS,
  BACKGROUND_STALE,
  backgroundStale,
  descriptionOf,
  GROUP_LABELS,
  markText,
  notOpenable,
  openLabel,
  projectOf,
  titleOf,
} from './words.js';

/** One session: a card in a day, a line under "Erledigt". */
export function buildCard(task: BoardTask, draw: BoardDraw): HTMLLIElement {
  const { marks, nowMs } = draw;
  const kind = rowKind(task, marks);
  const turn = turnOf(task, marks);
  const topic = draw.topics.topicOf(task);
  const card = withTopic(withKind(el('li', 'agents-item'), kind), topic);
  card.dataset['turn'] = turn;
  card.classList.toggle('is-selected', task.id === draw.selectedId);
  card.classList.toggle('is-dismissed', isDismissed(task, marks));
  card.classList.toggle('is-last-known', task.lastKnown);
  card.classList.toggle('is-waiting', task.waiting !== null);
  card.classList.toggle('is-unanswered', task.now.label === 'unanswered');
  const at = lastActivity(task);
  return append(
    card,
    append(
      el('div', 'agents-item-top'),
      stateWord(task, kind, turn === 'you'),
      turn === 'agent' ? elapsedTime(turnStart(task), nowMs) : withDateHint(relativeTime(at, nowMs), at),
    ),
    append(el('div', 'agents-title-cell'), titleButton(task, draw), backgroundBadge(task, nowMs)),
    secondLine(task, draw),
    append(
      el('div', 'agents-item-foot'),
      projectCell(task, topic),
      append(el('div', 'agents-actions'), tickButton(task, draw), dismissButton(task, draw), openButton(task, draw)),
    ),
  );
}

/** What the tick of a session says and does; null where it would change nothing. */
export function tickOf(task: BoardTask, { marks, choose }: BoardDraw) {
  const seen = canMarkSeen(task, marks);
  if (!seen && !canMarkUnseen(task, marks)) return null;
  const press = () =>
    choose((choices) => {
      choices.marks = setRead(choices.marks, [task], seen);
    });
  return { ...markText(task, seen), icon: seen ? ICON_READ : ICON_RESTORE, press };
}

function titleButton(task: BoardTask, { selectedId, select }: BoardDraw): HTMLButtonElement {
  const isSelected = task.id === selectedId;
  const title = el('span', '', titleOf(task));
  const button = append(
    keyedButton('agents-title', '', `task:${task.id}`, () => select(isSelected ? null : task.id)),
    title,
  );
  button.ariaPressed = String(isSelected);
  attachHint(button, titleOf(task), { whenTruncated: title });
  return button;
}

function backgroundBadge(task: BoardTask, nowMs: number): HTMLElement | null {
  if (task.background.length === 0) return null;
  const count = formatCount(task.background.length);
  const isStale = backgroundStale(task, nowMs);
  const label = isStale
    ? t({ de: `${count} im Hintergrund · unklar`, en: `${count} in the background · unclear` })
    : t({ de: `${count} im Hintergrund`, en: `${count} in the background` });
  const badge = append(el('span', `agents-background${isStale ? ' is-stale' : ''}`), smallIcon(ICON_BACKGROUND), count);
  badge.role = 'img';
  badge.ariaLabel = label;
  const lines = task.background.map((job) => `${BACKGROUND_KINDS[job.kind]}: ${descriptionOf(job)}`);
  attachHint(badge, [`${label}:`, ...lines, ...(isStale ? ['', t(BACKGROUND_STALE)] : [])].join('\n'));
  return badge;
}

function projectCell(task: BoardTask, topic: Topic | null): HTMLElement {
  const name = el('span', 'agents-cut', topic?.label || projectOf(task));
  const cell = append(el('span', 'agents-project'), topic && decoration('swatch'), name);
  attachHint(cell, task.cwd || projectOf(task));
  return cell;
}

function tickButton(task: BoardTask, draw: BoardDraw): HTMLButtonElement | null {
  const tick = tickOf(task, draw);
  return tick && actionButton(`read:${task.id}`, tick);
}

function dismissButton(task: BoardTask, { marks, choose }: BoardDraw): HTMLButtonElement | null {
  if (boardState(task) !== 'ready') return null;
  const press = () =>
    choose((choices) => {
      choices.marks = toggleDismissed(choices.marks, task.id, Date.now());
    });
  const action = isDismissed(task, marks)
    ? {
        icon: ICON_RESTORE,
        label: t({ de: 'Wiederherstellen', en: 'Restore' }),
        detail: t({ de: 'Die Sitzung steht wieder in ihrer Gruppe.', en: 'The session is back in its group.' }),
      }
    : {
        icon: ICON_DISMISS,
        label: t({ de: 'Ausblenden', en: 'Dismiss' }),
        detail: t({
          de: `Die Sitzung liegt dann unter „${GROUP_LABELS.dismissed}“, bis du sie wiederherstellst.`,
          en: `The session then stays under “${GROUP_LABELS.dismissed}” until you restore it.`,
        }),
      };
  return actionButton(`dismiss:${task.id}`, { ...action, press });
}

function actionButton(
  focusKey: string,
  { icon, label, detail, press }: { icon: string; label: string; detail: string; press(): void },
): HTMLButtonElement {
  const button = keyed(iconButton(icon, label, 'agents-action', detail), focusKey);
  button.addEventListener('click', press);
  return button;
}

function openButton({ id, provider, canOpen }: BoardTask, { open }: BoardDraw): HTMLElement {
  if (!canOpen) {
    const name = append(el('span', 'agents-open is-unavailable'), providerBadge(provider));
    attachHint(name, notOpenable(provider));
    return name;
  }
  const button = keyedButton('agents-open', '', `open:${id}`, () => open(id));
  button.ariaLabel = openLabel(provider);
  attachHint(button, openLabel(provider));
  return append(button, providerBadge(provider), smallIcon(ICON_OPEN));
}
