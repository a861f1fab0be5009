import type { TimeRange } from '../../../../../shared/day/rangeSelection.js';
import { formatPercent } from '../../../../../shared/i18n/formatters.js';
import { firstPromptField, sessionCountText } from '../../../../shared/agentCostSummary.js';
import { agentLogoIcon } from '../../../../shared/agentLogo.js';
import { apiCostLabel } from '../../../../shared/agentUsageTexts.js';
import type { AiCostBar, AiCostBlock, AiCostLine } from '../../../../shared/aiCostBars.js';
import { type AiUsageRow, aiRowTooltip } from '../../../../shared/aiUsageRows.js';
import { append, el, markedEl } from '../../../../shared/elements.js';
import { keyed } from '../../../../shared/focusKeys.js';
import { scopeRanges, sessionRanges } from '../../../../shared/highlightRanges.js';
import { attachTooltip } from '../../../../shared/tooltip.js';
import type { TooltipContent } from '../../../../shared/tooltipContent.js';
import { PANEL_CLICK_NOTE } from '../../clickNotes.js';
import { windowColour } from '../../helpers.js';
import { rowFold, shareOf } from '../boxPieces.js';
import { wireHighlight } from '../panelHighlight.js';
import type { PanelDraw } from '../section.js';
import { aiRowMatches, type SessionLookup } from './aiSearch.js';
import type { UsageReports } from './selectionUsage.js';

/** What all blocks of one draw share. */
export interface BlockDraw extends PanelDraw, UsageReports {
  readonly sessionOf: SessionLookup;
  readonly details: boolean;
  /** The scale of the time bars. */
  readonly longestMs: number;
  /** The keys of the blocks whose sessions the user folded away. */
  readonly folded: Set<string>;
}

/** One work context with one agent: its head, its bar, its sessions and, with the details, its facts. */
export function aiBlock(draw: BlockDraw, { row, bar, sessions }: AiCostBlock): HTMLElement {
  const { view, day, model, details } = draw;
  const colour = windowColour(model.legend.work.colorIndexByKey.get(row.contextKey));
  const sessionRows = sessions.map((session) => sessionRow(draw, session, row.key, colour));
  const head = blockHead(
    draw,
    row,
    sessionRows.length > 0 ? sessionsFold(draw, row, sessionRows) : el('span', 'row-fold-space'),
  );
  const blockBar = details ? bar && costBar(bar, 'is-block') : timeBar(row, draw.longestMs);
  const facts = details ? factsLine(row) : null;

  const ids = row.children.map(({ sessionId }) => sessionId);
  const ranges = sessionRanges(day.sessions, ids, day.fromMs, day.toMs, view.selection);
  for (const part of [head, blockBar, facts]) {
    if (!part) continue;
    attachTooltip(part, () => withPanelClickNote(aiRowTooltip(row, draw.report, colour), ranges));
    wireHighlight(view, part, `ai:${row.key}`, ranges, { focusable: part === head });
  }

  const block = el('div', 'ai-block');
  Object.assign(block.dataset, { key: row.key, agent: row.agent });
  block.style.setProperty('--c', colour);
  return append(block, head, blockBar, ...sessionRows, facts);
}

function blockHead({ view }: BlockDraw, row: AiUsageRow, fold: HTMLElement): HTMLElement {
  const head = usageRow('ai-row', row, `ai:${row.key}`);
  Object.assign(head.dataset, { key: row.key, context: row.contextKey, agent: row.agent });
  const logo = agentLogoIcon(row.track);
  logo.setAttribute('class', 'ai-agent-icon');
  return append(
    head,
    fold,
    logo,
    el('span', 'ctx-dot'),
    markedEl('span', 'ai-context-label', row.label, view.searchTerms),
    el('span', 'ai-sessions', sessionCountText(row.sessions)),
    el('span', 'ai-amount', row.amountText),
  );
}

function sessionsFold({ view, folded }: BlockDraw, row: AiUsageRow, sessionRows: readonly HTMLElement[]): HTMLElement {
  const show = (open: boolean) => {
    for (const session of sessionRows) session.hidden = !open;
  };
  // What a search found among the sessions shows whatever was folded.
  const isOpen = !folded.has(row.key) || !aiRowMatches(row, view.searchTerms);
  show(isOpen);
  return rowFold({
    className: 'ai-fold',
    label: { de: 'Sessions ein-/ausblenden', en: 'Show or hide the sessions' },
    focusKey: `ai-fold:${row.key}`,
    isOpen,
    onToggle: (open) => {
      if (open) folded.delete(row.key);
      else folded.add(row.key);
      show(open);
    },
  });
}

function sessionRow(draw: BlockDraw, { row, bar }: AiCostLine, parent: string, colour: string): HTMLElement {
  const { view, day, details } = draw;
  const id = `ai-session:${row.key}`;
  const element = append(
    usageRow(details ? 'ai-row is-session' : 'ai-row is-session is-compact', row, id),
    markedEl('span', 'ai-context-label', row.label, view.searchTerms),
    details && el('span', 'ai-tokens', row.tokensText),
    el('span', 'ai-amount', row.amountText),
    details && bar && append(el('span', 'ai-session-bar'), costBar(bar, 'is-session')),
  );
  Object.assign(element.dataset, { parent, session: row.sessionId });

  const session = draw.sessionOf(row);
  const ranges = scopeRanges(session?.blocks ?? [], day.fromMs, day.toMs, view.selection);
  attachTooltip(element, () => {
    const content = aiRowTooltip(row, draw.sessions ?? draw.report, colour);
    const prompt = firstPromptField({ title: row.label, firstPrompt: session?.firstPrompt });
    return withPanelClickNote({ ...content, fields: [...prompt, ...(content.fields ?? [])] }, ranges);
  });
  wireHighlight(view, element, id, ranges);
  return element;
}

/** A stop of the keyboard also without a time to mark: its tooltip holds the figures. */
function usageRow(className: string, { userMs, agentMs, idleMs }: AiUsageRow, focusKey: string): HTMLElement {
  const row = keyed(el('div', className), focusKey);
  row.tabIndex = 0;
  Object.assign(row.dataset, { userMs: Math.round(userMs), agentMs: Math.round(agentMs), idleMs: Math.round(idleMs) });
  return row;
}

function factsLine({ tokensText, apiText, subscriptionText, group }: AiUsageRow): HTMLElement {
  return append(
    el('p', 'ai-facts'),
    append(el('span'), 'Tokens ', el('b', '', tokensText)),
    ' ',
    append(el('span'), `${apiCostLabel(group)} `, el('b', '', apiText)),
    ' ',
    subscriptionText !== '' && el('span', 'ai-subscription', subscriptionText),
  );
}

function timeBar({ userMs, agentMs }: AiUsageRow, longestMs: number): HTMLElement {
  return append(
    barOfLength('ai-timebar', shareOf(userMs + agentMs, longestMs)),
    userMs > 0 && barPart('is-user', userMs),
    agentMs > 0 && barPart('is-agent', agentMs),
  );
}

function costBar({ length, parts }: AiCostBar, variant: 'is-block' | 'is-session'): HTMLElement {
  const bar = barOfLength(`ai-costbar ${variant}`, length);
  for (const { kind, share, labelled } of parts) {
    const part = barPart('ai-kind', share * 100);
    part.dataset['kind'] = kind;
    if (labelled) part.textContent = formatPercent(share);
    bar.append(part);
  }
  return bar;
}

function barOfLength(className: string, length: number): HTMLElement {
  const bar = el('span', className);
  bar.style.width = `${(length * 100).toFixed(2)}%`;
  return bar;
}

function barPart(className: string, weight: number): HTMLElement {
  const part = el('span', className);
  part.style.flexGrow = String(weight);
  return part;
}

function withPanelClickNote(content: TooltipContent, ranges: readonly TimeRange[]): TooltipContent {
  return ranges.length > 0 ? { ...content, footnotes: [...(content.footnotes ?? []), PANEL_CLICK_NOTE] } : content;
}
