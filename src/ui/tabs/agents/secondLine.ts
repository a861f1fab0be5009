import { formatCount } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import type { BoardTask, BoardToolCall } from '../../../shared/taskboard/board.js';
import { endingOf, lastAnswer, rowKind, turnOf } from '../../../shared/taskboard/boardModel.js';
import { append, el } from '../../shared/elements.js';
import { keyed, keyedButton } from '../../shared/focusKeys.js';
import { attachHint } from '../../shared/tooltip.js';
import type { BoardDraw } from './boardDraw.js';
import { cutLine, decoration } from './pieces.js';
import { hasSelectionIn } from './userHold.js';
import { approvalText, asksText, openLabel, providerName, rowHint, VERB_LABELS } from './words.js';

/** What a card says under its title: the question, the work in hand or the start of the answer. Nothing at rest. */
export function secondLine(task: BoardTask, draw: BoardDraw): HTMLElement | null {
  switch (turnOf(task, draw.marks)) {
    case 'you':
      return rowKind(task, draw.marks) === 'asks' ? buildQuestion(task, draw) : buildAnswer(task, draw);
    case 'agent':
      return task.waiting ? append(el('div', 'agents-waiting'), cutLine('', task.waiting.step)) : buildFeed(task);
    case 'rest':
      return null;
  }
}

function buildQuestion(task: BoardTask, { open }: BoardDraw): HTMLElement {
  const box = append(el('div', 'agents-question is-selectable'), el('p', 'agents-two-lines', questionText(task)));
  if (!task.canOpen) return box;
  // No native button: its text could not be selected.
  keyed(box, `question:${task.id}`).tabIndex = 0;
  box.role = 'button';
  box.ariaDescription = openLabel(task.provider);
  attachHint(box, openLabel(task.provider));
  box.addEventListener('click', () => {
    if (!hasSelectionIn(box)) open(task.id);
  });
  box.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' || event.key === ' ') event.preventDefault();
    if (event.key === 'Enter' && !event.repeat) open(task.id);
  });
  box.addEventListener('keyup', (event) => {
    if (event.key !== ' ') return;
    event.preventDefault();
    open(task.id);
  });
  return box;
}

function questionText({ provider, now, question, lastMessage }: BoardTask): string {
  if (now.label === 'approval' && question.trim() === '') return approvalText(provider);
  const words = question.trim() || lastMessage.trim();
  if (words !== '') return asksText(provider, words);
  const name = providerName(provider);
  return t({ de: `${name} wartet auf deine Eingabe.`, en: `${name} is waiting for your input.` });
}

/** A card has room for the newest call alone. */
function buildFeed({ toolCalls }: BoardTask): HTMLElement {
  const feed = el('div', 'agents-feed');
  feed.role = 'group';
  feed.ariaLabel = t({ de: 'Letzte Werkzeugaufrufe', en: 'Latest tool calls' });
  const call = toolCalls.at(-1);
  if (!call) {
    return append(
      feed,
      cutLine('', t({ de: 'wartet auf den ersten Werkzeugaufruf…', en: 'waiting for the first tool call…' })),
    );
  }
  feed.classList.toggle('is-active', !call.done);
  return append(feed, ...callPieces(call));
}

function callPieces({ verb, target, diff, done }: BoardToolCall) {
  const { added, removed } = diff ?? { added: 0, removed: 0 };
  return [
    done ? decoration('agents-feed-done', '✓') : decoration('ins-spinner'),
    el('span', 'agents-feed-verb', VERB_LABELS[verb]),
    cutLine('agents-feed-target', target || VERB_LABELS[verb]),
    added > 0 && el('span', 'agents-feed-added', `+${formatCount(added)}`),
    removed > 0 && el('span', 'agents-feed-removed', `−${formatCount(removed)}`),
  ];
}

function buildAnswer(task: BoardTask, { select }: BoardDraw): HTMLElement {
  return append(
    el('div', 'agents-answer'),
    el('p', 'agents-two-lines is-selectable', answerText(task)),
    keyedButton('btn-link', t({ de: 'Ganz lesen', en: 'Read in full' }), `answer:${task.id}`, () => select(task.id)),
  );
}

function answerText(task: BoardTask): string {
  const name = providerName(task.provider);
  const ending = endingOf(task);
  const answer = lastAnswer(task, ending !== 'result');
  if (answer !== '') return t({ de: `${name}: „${answer}“`, en: `${name}: “${answer}”` });
  switch (ending) {
    case 'result':
      return t({ de: `${name} ist ohne Abschlussnachricht fertig.`, en: `${name} finished without a final message.` });
    case 'quiet':
      return t({
        de: `${name} ist schon länger still, ohne Abschluss.`,
        en: `${name} has been silent for a while, without an end.`,
      });
    default:
      return rowHint(task, ending, true);
  }
}
