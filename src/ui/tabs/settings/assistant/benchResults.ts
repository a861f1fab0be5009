import type { BrainAnswer, BrainCallFacts, BrainProposal, ProposedBlock } from '../../../../shared/bridge/assistant.js';
import { formatCount, formatDayLong, formatRange } from '../../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { answerView } from '../../../shared/answerView.js';
import { periodText } from '../../../shared/brain/askSession.js';
import { cutWarning, proposedTarget, sentFold } from '../../../shared/brain/requestPieces.js';
import { append, el } from '../../../shared/elements.js';
import { messageBanner } from './cardState.js';

const COLUMNS: readonly BilingualText[] = [
  { de: 'Zeit', en: 'Time' },
  { de: 'Buchen auf', en: 'Book on' },
  { de: 'Beschreibung', en: 'Description' },
  { de: 'Sicherheit', en: 'Confidence' },
  { de: 'Belege', en: 'Evidence' },
];

const NO_CANDIDATES: BilingualText = {
  de: 'Ohne Kandidaten bleibt „Buchen auf“ bei jedem Block „unbekannt“. Trag oben einen Buchungsexport ein: Seine Projekte und Tätigkeiten werden die Kandidaten.',
  en: 'Without candidates, “Book on” stays “unknown” for every block. Enter a bookings export above: its projects and tasks become the candidates.',
};

const NO_BLOCKS: BilingualText = {
  de: 'Das Modell hat keine Blöcke vorgeschlagen.',
  en: 'The model proposed no blocks.',
};

export function answerResult(answer: BrainAnswer): HTMLElement {
  return append(
    el('div', 'brain-answer'),
    el('p', 'simple-question is-selectable', answer.question),
    answerView(answer.answer, 'brain-answer-text'),
    el('p', 'hint', `${periodText(answer)} · ${answer.model ?? '?'}`),
    sentFold(answer.facts, 'answer-sent', runFacts(answer)),
  );
}

export function proposalResult(proposal: BrainProposal): HTMLElement[] {
  const { blocks, candidates, problems } = proposal;
  const offered = candidates === 1 ? { de: 'Kandidat', en: 'candidate' } : { de: 'Kandidaten', en: 'candidates' };
  const periods = proposal.periods.map(
    ({ beginMs, endMs, presentMinutes }) => `${formatRange(beginMs, endMs)} (${presentMinutes} min)`,
  );
  const workPeriods = t({ de: 'Arbeitszeiten: ', en: 'Work periods: ' }) + periods.join(', ');
  return [
    append(
      el('div'),
      el('h3', '', t({ de: 'Vorschlag für ', en: 'Proposal for ' }) + formatDayLong(proposal.dayKey)),
      el('p', 'hint', `${proposal.model ?? '?'} · ${formatCount(candidates)} ${t(offered)}`),
    ),
    cutWarning(proposal),
    candidates === 0 && messageBanner({ kind: 'warn', text: t(NO_CANDIDATES) }),
    blocks.length === 0 ? messageBanner({ kind: 'warn', text: t(NO_BLOCKS) }) : blockTable(blocks),
    problems.length > 0 &&
      append(
        el('div'),
        el('strong', '', t({ de: 'Verworfen', en: 'Dropped' })),
        append(el('ul', 'brain-problems'), ...problems.map((problem) => el('li', '', problem))),
      ),
    sentFold(proposal.digest.join('\n'), 'proposal-sent', runFacts(proposal), workPeriods),
  ].filter((part) => part !== false);
}

function blockTable(blocks: readonly ProposedBlock[]): HTMLElement {
  const rows = blocks.map((block) =>
    append(
      el('tr'),
      el('td', 'is-figure', formatRange(block.beginMs, block.endMs)),
      append(el('td'), proposedTarget(block)),
      el('td', '', block.description),
      el('td', 'is-figure', `${Math.round(block.confidence * 100)} %`),
      el('td', 'hint', block.why.join(', ')),
    ),
  );
  const head = append(el('tr'), ...COLUMNS.map((column) => el('th', '', t(column))));
  const table = append(el('table', 'is-selectable'), append(el('thead'), head), append(el('tbody'), ...rows));
  return append(el('div', 'brain-table'), table);
}

function runFacts({ durationMs, promptTokens, completionTokens }: BrainCallFacts): string {
  const oneDecimal = { minimumFractionDigits: 1, maximumFractionDigits: 1 };
  const seconds = `${(durationMs / 1_000).toLocaleString(undefined, oneDecimal)} s`;
  if (promptTokens === null || completionTokens === null) return seconds;
  const tokens = t({ de: 'Tokens', en: 'tokens' });
  return `${seconds} · ${formatCount(promptTokens)} + ${formatCount(completionTokens)} ${tokens}`;
}
