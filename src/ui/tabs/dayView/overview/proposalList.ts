import { proposalCsv } from '../../../../shared/brain/proposalCsv.js';
import type { BrainProposal, ProposedBlock } from '../../../../shared/bridge/assistant.js';
import { getLanguage, t } from '../../../../shared/i18n/texts.js';
import { copyControl, cutWarning, proposedTarget, sentFold } from '../../../shared/brain/requestPieces.js';
import { append, el } from '../../../shared/elements.js';
import { keyed, keyedButton } from '../../../shared/focusKeys.js';
import { attachHint } from '../../../shared/tooltip.js';
import { bookButton } from './booking.js';
import { clockCell, clockRange } from './sheet.js';

export function proposalList(proposal: BrainProposal): HTMLElement {
  const { dayKey, blocks, problems, digest } = proposal;
  const shown =
    blocks.length === 0
      ? [el('p', 'hint', t({ de: 'Deine KI hat keine Blöcke vorgeschlagen.', en: 'Your AI proposed no blocks.' }))]
      : [append(el('div'), listHead(blocks), append(el('ol'), ...blocks.map(blockRow))), calendarAction(dayKey)];
  return append(
    el('div', 'simple-proposal-list'),
    cutWarning(proposal),
    ...shown,
    problems.length > 0 && problemsFold(problems),
    sentFold(digest.join('\n'), 'proposal-sent'),
  );
}

function listHead(blocks: readonly ProposedBlock[]): HTMLElement {
  const count =
    blocks.length === 1
      ? t({ de: '1 Block', en: '1 block' })
      : t({ de: `${blocks.length} Blöcke`, en: `${blocks.length} blocks` });
  const copy = copyControl(
    t({ de: 'Als CSV kopieren', en: 'Copy as CSV' }),
    t({ de: 'Als CSV kopiert', en: 'Copied as CSV' }),
    'proposal-copy',
    () => proposalCsv(blocks, getLanguage()),
  );
  return append(el('div', 'brain-meta'), el('span', '', count), ...copy);
}

function blockRow(block: ProposedBlock): HTMLElement {
  const percent = Math.round(block.confidence * 100);
  const sure = el('span', 'simple-sure', t({ de: `${percent} % sicher`, en: `${percent} % sure` }));
  attachHint(
    sure,
    t({ de: 'Wie sicher sich das Modell bei diesem Block ist', en: 'How sure the model is about this block' }),
  );
  return append(
    el('li', 'simple-proposal-row'),
    clockCell(clockRange(block)),
    proposedTarget(block),
    sure,
    block.description !== '' && el('p', 'is-selectable', block.description),
    block.why.length > 0 && evidenceLine(block),
  );
}

function evidenceLine({ why, beginMs }: ProposedBlock): HTMLElement {
  const line = keyedButton('simple-why', why.join(', '), `why:${beginMs}`, () => {
    line.ariaExpanded = String(line.ariaExpanded !== 'true');
  });
  line.ariaExpanded = 'false';
  attachHint(line, t({ de: 'Klick zeigt alle Belege', en: 'Click to show all evidence' }), { whenTruncated: line });
  return line;
}

function calendarAction(dayKey: string): HTMLElement {
  const note = el('span', 'brain-note');
  note.ariaLive = 'polite';
  const button = bookButton('btn-link', 'proposal-book', dayKey, (problem) => {
    note.textContent = problem;
    note.classList.toggle('is-problem', problem !== '');
  });
  return append(el('div', 'actions'), button, note);
}

function problemsFold(problems: readonly string[]): HTMLElement {
  const summary = t({
    de: `Nicht übernommen: ${problems.length} (unlesbar oder außerhalb des Tages)`,
    en: `Not taken: ${problems.length} (unreadable or outside the day)`,
  });
  return append(
    el('details', 'brain-fold'),
    keyed(el('summary', '', summary), 'proposal-problems'),
    append(el('ul', 'brain-problems'), ...problems.map((problem) => el('li', '', problem))),
  );
}
