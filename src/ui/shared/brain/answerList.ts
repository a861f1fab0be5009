import { t } from '../../../shared/i18n/texts.js';
import { answerView } from '../answerView.js';
import { append, el } from '../elements.js';
import { keyed, keyedButton } from '../focusKeys.js';
import type { KeptAnswer } from './askSession.js';
import { copyControl, sentFold } from './requestPieces.js';

/** The newest answer open, the others folded. While a question is out, the top belongs to it and all are folded. */
export function answerList(answers: readonly KeptAnswer[], isWaiting: boolean): HTMLElement[] {
  const open = isWaiting ? undefined : answers[0];
  const folds = answers
    .filter((answer) => answer !== open)
    .map((answer, index) =>
      append(
        el('details', 'brain-fold'),
        keyed(el('summary', '', answer.question), `earlier-${index}`),
        answerBlock(answer, `earlier-${index}`, false),
      ),
    );
  const heading = el('p', 'hint', t({ de: 'Frühere Fragen', en: 'Earlier questions' }));
  return [
    ...(open ? [answerBlock(open, 'answer', true)] : []),
    ...(folds.length > 0 ? [append(el('section', 'simple-earlier'), heading, ...folds)] : []),
  ];
}

function answerBlock({ question, text, facts, meta }: KeptAnswer, focusKey: string, isOpen: boolean): HTMLElement {
  const copy = copyControl(
    t({ de: 'Antwort kopieren', en: 'Copy the answer' }),
    t({ de: 'Kopiert', en: 'Copied' }),
    `${focusKey}-copy`,
    () => text,
  );
  const view = answerView(text, 'simple-answer-text');
  return append(
    el('div', 'simple-answer'),
    isOpen && el('p', 'simple-question is-selectable', question),
    append(el('div', 'brain-meta'), el('span', '', meta), ...copy),
    ...(isOpen ? clampedAnswer(view) : [view]),
    facts !== '' && sentFold(facts, `${focusKey}-sent`),
  );
}

function clampedAnswer(view: HTMLElement): HTMLElement[] {
  const isClamped = () => view.classList.contains('is-clamped');
  const toggle = keyedButton('btn-link', '', 'answer-clamp', () => {
    setClamped(!isClamped());
    if (isClamped()) view.scrollIntoView({ block: 'nearest' });
  });
  const setClamped = (clamped: boolean) => {
    view.classList.toggle('is-clamped', clamped);
    toggle.ariaExpanded = String(!clamped);
    toggle.textContent = clamped
      ? t({ de: 'Ganze Antwort zeigen', en: 'Show the whole answer' })
      : t({ de: 'Weniger zeigen', en: 'Show less' });
  };
  setClamped(true);
  toggle.hidden = true;
  // A box that was drawn while hidden learns its size only when it is shown.
  new ResizeObserver(() => {
    if (!isClamped()) return;
    toggle.hidden = view.scrollHeight <= view.clientHeight + 1;
    view.classList.toggle('is-overflowing', !toggle.hidden);
  }).observe(view);
  return [view, toggle];
}
