import {
  type AgentHeadLines,
  AI_SECTION_SCRIPTS,
  type AiBlock,
  type AiFold,
  type AiSection,
  type CodexBlock,
  type CodexLayers,
} from '../../../shared/sweep/dayView/aiSection.js';
import {
  all,
  click,
  hasFocus,
  hook,
  missing,
  offerScripts,
  one,
  textOf,
  textsOf,
  titleOf,
  waitUntil,
  whileFocused,
} from '../kit.js';
import { headOf, inDay } from './dayKit.js';
import { countIn } from './panelKit.js';

const BLOCK_HEAD = '.ai-row:not(.is-session)';
const SESSION_ROW = '.ai-row.is-session';

const section = () => inDay('.ai-usage');
const detailsSwitch = () => one('.ai-details-toggle', section());
const codexHead = () => one(`${BLOCK_HEAD}[data-agent="codex"]`, section());
const scope = () => section()?.dataset['scope'] ?? '';
const count = (selector: string) => all(selector, section()).length;
const lineParts = () => all('.ai-line .ai-part', section()).map(({ dataset }) => dataset['part'] ?? '');
const countShown = (rows: readonly HTMLElement[]) => rows.filter((row) => row.getClientRects().length > 0).length;

offerScripts(AI_SECTION_SCRIPTS, {
  readCompact() {
    if (!section()) return missing('no KI section');
    const toggle = detailsSwitch();
    return {
      ok: true,
      parts: lineParts(),
      blocks: count('.ai-block'),
      timeBars: count('.ai-block > .ai-timebar'),
      detailNodes: count('.ai-legend, .ai-costbar, .ai-facts, .ai-tokens'),
      toggle: toggle ? `${textOf(toggle)}|${toggle.ariaExpanded}` : '',
    };
  },

  openDetails() {
    click(detailsSwitch());
    const toggle = detailsSwitch();
    return toggle ? `${toggle.ariaExpanded}|${hasFocus(toggle)}` : '';
  },

  readUsage() {
    if (!one('#panel-heute') || !one('#tooltip')) return missing('the day view or the shared tooltip is missing');
    const box = section();
    if (!box) return missing('the right panel has no KI section');
    return { ok: true, ...readSection(box), ...foldAndOpen(box), ...readCodexBlock(), ...readHeadLines() };
  },

  async readSelection(fromMinutes, toMinutes) {
    hook()?.selectMinutes(fromMinutes, toMinutes);
    const ready = await waitUntil(() => scope() === 'selection' && codexHead());
    const selected = { ready, scope: scope(), text: textOf(section()), ...codexLayers() };
    hook()?.clearSelection();
    return selected;
  },

  scrollPanelTo(place) {
    if (place === 'titles') inDay('.titlesbox')?.scrollIntoView({ block: 'start' });
    else inDay('.draft-flow')?.scrollTo({ top: 0 });
  },
});

function readSection(box: HTMLElement): AiSection {
  const sessions = all(SESSION_ROW, box);
  const isComplete = (row: HTMLElement) =>
    ['.ai-context-label', '.ai-tokens', '.ai-amount'].every((part) => one(part, row));
  const figures = all('.ai-amount, .ai-tokens, .ai-sessions', box);
  return {
    scope: scope(),
    first: box.matches(':is(:first-child, .notesbox + *):has(~ .tagcloud)'),
    title: textOf(one('.ai-head h2', box)),
    line: textOf(one('.ai-line', box)),
    parts: lineParts(),
    legend: textsOf('.ai-legend .ai-legend-entry', box),
    rows: count('.ai-block'),
    logos: count(`.ai-block > ${BLOCK_HEAD} .ai-agent-icon`),
    subscriptions: count('.ai-subscription'),
    lineDu: textOf(one('.ai-part[data-part="Du mit KI"] b', box)),
    sessionRows: sessions.length,
    sessionComplete: sessions.filter(isComplete).length,
    sessionExtras: count(`${SESSION_ROW} :is(.ai-agent-icon, .ctx-dot)`),
    tree: all('.ai-block', box).map(readBlock),
    cutCells: figures.filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth).length,
    sectionScrolls: box.scrollHeight > box.clientHeight,
  };
}

function readBlock(block: HTMLElement): AiBlock {
  const head = one(`:scope > ${BLOCK_HEAD}`, block);
  const sessions = all(`:scope > ${SESSION_ROW}`, block);
  const bar = one(':scope > .ai-costbar.is-block', block);
  return {
    label: textOf(one('.ai-context-label', head)),
    agent: head?.dataset['agent'] ?? '',
    count: countIn('.ai-sessions', head),
    sessions: sessions.length,
    following: sessionsRightUnder(head),
    visible: countShown(sessions),
    expanded: one('.ai-fold', head)?.ariaExpanded ?? '',
    labels: sessions.map((row) => textOf(one('.ai-context-label', row))),
    amount: textOf(one('.ai-amount', head)),
    barWidth: bar ? Number.parseFloat(bar.style.width) || 0 : -1,
    kinds: all('.ai-kind', bar).map(({ dataset }) => dataset['kind'] ?? ''),
    facts: textOf(one(':scope > .ai-facts', block)),
  };
}

function sessionsRightUnder(head: HTMLElement | null): number {
  let next = head?.nextElementSibling;
  while (next?.matches('.ai-costbar')) next = next.nextElementSibling;
  let rows = 0;
  for (; next?.matches('.is-session'); next = next.nextElementSibling) rows++;
  return rows;
}

function foldAndOpen(box: HTMLElement): AiFold {
  const fold = one(`.ai-block > ${BLOCK_HEAD} .ai-fold`, box);
  if (!fold) return { foldChildren: 0, foldedHidden: -1, foldedExpanded: '', reopened: -1 };
  const rows = all(SESSION_ROW, fold.closest('.ai-block'));
  fold.click();
  const folded = { foldedHidden: rows.length - countShown(rows), foldedExpanded: fold.ariaExpanded ?? '' };
  fold.click();
  return { foldChildren: rows.length, ...folded, reopened: countShown(rows) };
}

function readCodexBlock(): CodexBlock {
  return whileFocused(codexHead(), (tooltip) => ({
    codexLabel: textOf(one('.ai-context-label', codexHead())),
    ...codexLayers(),
    tooltipTitle: titleOf(tooltip),
    tooltipTable: one('.tip-session-table', tooltip) !== null,
    tooltipFields: textOf(one('.tip-session-layers', tooltip)) || textOf(tooltip),
  }));
}

function codexLayers(): CodexLayers {
  const layer = (name: string) => Number(codexHead()?.dataset[name] ?? -1);
  return { codexUserMs: layer('userMs'), codexAgentMs: layer('agentMs'), codexIdleMs: layer('idleMs') };
}

function readHeadLines(): AgentHeadLines {
  const [codex, claude] = ['codex', 'claude'].map((track) => one('.tl-subhead.is-ai .tl-sublane', headOf(track)));
  return {
    codexHeadLabel: codex?.ariaLabel ?? '',
    codexHeadText: textOf(codex),
    claudeHeadLabel: claude?.ariaLabel ?? '',
    claudeHeadText: textOf(claude),
    headLineTitles: [codex, claude].filter((line) => line?.hasAttribute('title')).length,
  };
}
