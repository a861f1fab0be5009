import { formatDateTime } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import type { BoardProvider, BoardTask } from '../../../shared/taskboard/board.js';
import { formatElapsed, type RowKind } from '../../../shared/taskboard/boardModel.js';
import { agentLogoIcon } from '../../shared/agentLogo.js';
import { append, el } from '../../shared/elements.js';
import { smallIcon } from '../../shared/iconButtons.js';
import { attachHint } from '../../shared/tooltip.js';
import { setText } from '../../shared/update.js';
import type { Topic } from './topicDay.js';
import { formatRelative, LAST_KNOWN, providerName, rowHint, rowLabel } from './words.js';

// The small elements that the list and the pane are both made of.

export const ICON_READ = 'M3 8.5l3.25 3.25L13 4.75';
export const ICON_DISMISS = 'M4.25 4.25l7.5 7.5M11.75 4.25l-7.5 7.5';
export const ICON_RESTORE = 'M5.75 3L2.75 6l3 3M2.75 6h7a3.5 3.5 0 0 1 0 7H7';
export const ICON_OPEN = 'M4.75 11.25l6.5-6.5M6 4.75h5.25V10';
export const ICON_BACKGROUND = 'M8 2l6 3-6 3-6-3zM2 8l6 3 6-3M2 11l6 3 6-3';

const CIRCLE = 'M8 1.75a6.25 6.25 0 1 0 0 12.5a6.25 6.25 0 1 0 0-12.5';
const KIND_ICONS: Readonly<Record<RowKind, string>> = {
  asks: 'M8 1.75a6.25 6.25 0 0 0-5.4 9.4l-.85 3.1 3.1-.85A6.25 6.25 0 1 0 8 1.75M6.4 6.4a1.65 1.65 0 1 1 2.4 1.45c-.5.28-.8.5-.8 1M8 11.1v.05',
  working: 'M13.5 8a5.5 5.5 0 1 1-1.9-4.15L13.25 5.5M13.5 2.5v3.25h-3.25',
  result: 'M2 9l1.9-5.75h8.2L14 9v3.75H2zM2 9h3.5l.9 1.6h3.2l.9-1.6H14',
  interrupted: `${CIRCLE}M6.25 6.25h3.5v3.5h-3.5z`,
  cutOff: `${CIRCLE}M6.5 5.9v4.2M9.5 5.9v4.2`,
  quiet:
    'M6.9 1.85h2.2M12.8 4l1.05 1.85M13.85 10.15L12.8 12M9.1 14.15H6.9M3.2 12l-1.05-1.85M2.15 5.85L3.2 4M8 5v3.2l2 1.2',
};

export function kindIcon(kind: RowKind, mine: boolean): SVGSVGElement {
  return smallIcon(kind === 'result' && !mine ? ICON_READ : KIND_ICONS[kind], 'agents-state-icon');
}

/** Gives an element the colour of a state. */
export function withKind<Target extends HTMLElement>(element: Target, kind: RowKind): Target {
  element.dataset['kind'] = kind;
  return element;
}

/** Gives an element the colour of a topic, in either theme. */
export function withTopic<Target extends HTMLElement>(element: Target, topic: Topic | null): Target {
  if (topic) {
    element.classList.add('has-topic');
    element.style.setProperty('--c', `light-dark(${topic.light}, ${topic.dark})`);
  }
  return element;
}

export function stateWord(task: BoardTask, kind: RowKind, mine: boolean): HTMLElement {
  const state = withKind(el('span', 'agents-state'), kind);
  state.classList.toggle('is-coloured', mine || kind === 'working');
  attachHint(state, () => (task.lastKnown ? t(LAST_KNOWN) : rowHint(task, kind, mine)));
  return append(state, kindIcon(kind, mine), el('span', 'agents-state-word', rowLabel(task, kind, mine)));
}

export function providerBadge(provider: BoardProvider): HTMLElement {
  return append(el('span', 'agents-provider'), agentLogoIcon(provider), providerName(provider));
}

/** An element that only shows something, which a screen reader passes over. */
export function decoration(className: string, text?: string): HTMLElement {
  const element = el('span', className, text);
  element.ariaHidden = 'true';
  return element;
}

/** One line that is cut off where it is too long, and then shows whole as its hint. */
export function cutLine(className: string, text: string): HTMLElement {
  const line = el('span', `agents-cut ${className}`, text);
  attachHint(line, text, { whenTruncated: line });
  return line;
}

export function warning(text: string, role: 'status' | null = null): HTMLElement {
  const banner = el('div', 'banner is-warn', text);
  banner.role = role;
  return banner;
}

export function elapsedTime(startedAt: number, nowMs: number): HTMLElement {
  const time = el('span', 'agents-time', formatElapsed(startedAt, nowMs));
  time.dataset['elapsed'] = String(startedAt);
  attachHint(time, t({ de: 'So lange läuft der Durchlauf schon', en: 'How long the turn has been running' }));
  return time;
}

export function relativeTime(atMs: number, nowMs: number): HTMLElement {
  const time = el('span', 'agents-time', formatRelative(atMs, nowMs));
  time.dataset['relative'] = String(atMs);
  return time;
}

export function withDateHint(element: HTMLElement, atMs: number): HTMLElement {
  if (atMs > 0) attachHint(element, () => formatDateTime(atMs));
  return element;
}

/** Moves the times of that kind on in place. */
export function renewTimes(root: HTMLElement, kind: 'elapsed' | 'relative', nowMs: number): void {
  const format = kind === 'elapsed' ? formatElapsed : formatRelative;
  for (const time of root.querySelectorAll<HTMLElement>(`[data-${kind}]`)) {
    setText(time, format(Number(time.dataset[kind]), nowMs));
  }
}
