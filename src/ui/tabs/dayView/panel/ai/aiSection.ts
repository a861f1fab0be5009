import type { AgentUsageReport } from '../../../../../shared/agents/usage.js';
import { t } from '../../../../../shared/i18n/texts.js';
import { AI_COST_KIND_LABELS, AI_COST_KINDS } from '../../../../shared/agentCostSummary.js';
import { aiHeadFigure, aiHeadline } from '../../../../shared/agentUsageTexts.js';
import { aiCostBars } from '../../../../shared/aiCostBars.js';
import { aiTotalsTooltip, aiUsageRows } from '../../../../shared/aiUsageRows.js';
import { append, el } from '../../../../shared/elements.js';
import { focusByKey, focusedKey, keyed, keyedButton } from '../../../../shared/focusKeys.js';
import { type PanelBand, summaryLine } from '../../../../shared/panelBand.js';
import { attachHint, attachTooltip, hideTooltip } from '../../../../shared/tooltip.js';
import type { DayViewHost } from '../../contract.js';
import { readAiDetails, writeAiDetails } from '../../storedChoices.js';
import type { BandContent } from '../panelFolds.js';
import { wireCtrlWheel } from '../panelLimit.js';
import type { PanelDraw, PanelSection } from '../section.js';
import { aiBlock } from './aiBlock.js';
import { searchAiRows, sessionLookup, shownCost } from './aiSearch.js';
import { SelectionUsage, type UsageReports } from './selectionUsage.js';

const DETAILS_FOCUS_KEY = 'ai-details';

/** How the coding agents were used and what they cost. The panel never waits for the usage of a selection. */
export class AiSection implements PanelSection {
  readonly #usage = new SelectionUsage(
    (request) => tracker.getAgentUsage(request),
    (isUpdate) => void this.#replaceSection(isUpdate),
  );
  readonly #folded = new Set<string>();
  #details = readAiDetails();
  #drawn: { readonly draw: PanelDraw; readonly section: HTMLElement } | null = null;

  constructor(private readonly view: DayViewHost) {}

  build(draw: PanelDraw): HTMLElement | null {
    const { view } = this;
    const { day, counters } = draw;
    view.aiPending = false;
    counters['aiRows'] = 0;
    this.#drawn = null;
    if (!day.agentUsage || day.agentUsage.byContext.groups.length === 0) return null;

    const answer = draw.hasSelection
      ? this.#usage.answerFor(day, view.selection)
      : { report: day.agentUsage.byContext, sessions: day.agentUsage.byContextSession };
    view.aiPending = answer === null;
    const { section } =
      answer && 'report' in answer ? this.#buildUsage(draw, answer) : missingUsage(draw, answer?.error);
    section.dataset['scope'] = scopeOf(draw);
    wireCtrlWheel(section, (direction) => this.#setDetails(direction > 0));
    this.#drawn = { draw, section };
    return section;
  }

  #buildUsage(draw: PanelDraw, reports: UsageReports): PanelBand {
    const { counters, isSearching } = draw;
    const { report } = reports;
    const { searchTerms } = this.view;
    const sessionOf = sessionLookup(draw.day.sessions);
    const rows = searchAiRows(aiUsageRows(report, reports.sessions), searchTerms, sessionOf);
    counters['aiRows'] = rows.length;
    counters['aiSessionRows'] = rows.reduce((sum, { children }) => sum + children.length, 0);
    const figure = isSearching ? shownCost(rows, searchTerms, report) : aiHeadFigure(report);
    const summary = summaryLine(rows.map(({ label, amountText }) => `${label} ${amountText}`));
    const band = aiBand(draw, { figure, emptyFigure: figure, summary, hits: rows.length > 0 });

    const details = this.#details;
    if (!isSearching) band.body.append(headline(report, scopeOf(draw), details));
    if (rows.length === 0) {
      const none = isSearching
        ? { de: 'Keine Agenten-Session passt zur Suche.', en: 'No agent session matches the search.' }
        : { de: 'Keine Agenten-Session in der Auswahl.', en: 'No agent session in the selection.' };
      band.body.append(el('p', 'hint', t(none)));
      return band;
    }
    const { blocks, split } = aiCostBars(rows);
    const longestMs = rows.reduce((longest, { userMs, agentMs }) => Math.max(longest, userMs + agentMs), 0);
    const blockDraw = { ...draw, ...reports, sessionOf, details, longestMs, folded: this.#folded };
    append(
      band.body,
      details && split && kindsLegend(),
      ...blocks.map((block) => aiBlock(blockDraw, block)),
      this.#buildDetailsToggle(),
    );
    return band;
  }

  #buildDetailsToggle(): HTMLElement {
    const label = this.#details
      ? { de: 'Details ausblenden', en: 'Hide details' }
      : { de: 'Details zeigen', en: 'Show details' };
    const toggle = keyedButton('ai-details-toggle btn-link', t(label), DETAILS_FOCUS_KEY, () => {
      this.#setDetails(!this.#details);
      focusByKey(this.view.panel, DETAILS_FOCUS_KEY);
    });
    toggle.ariaExpanded = String(this.#details);
    attachHint(
      toggle,
      t({
        de: 'Tokens, Token-Arten, Kostenbalken nach Art, API-Preise und was ein Abo spart (oder Strg + Mausrad nach oben und unten)',
        en: 'Tokens, token kinds, cost bars by kind, API prices and what a subscription saves (or Ctrl + mouse wheel up and down)',
      }),
    );
    return toggle;
  }

  #setDetails(details: boolean): void {
    if (details === this.#details) return;
    this.#details = details;
    writeAiDetails(details);
    hideTooltip();
    this.view.rightPanelPart.renderRightPanel({});
  }

  /** The usage of the selection has come: this section alone is drawn again. */
  async #replaceSection(isUpdate: boolean): Promise<void> {
    const { view } = this;
    if (isUpdate) await view.quiet();
    const old = this.#drawn;
    if (!old?.draw.hasSelection || !old.section.isConnected) return;
    const focusKey = focusedKey(old.section);
    for (const { dataset } of old.section.querySelectorAll<HTMLElement>('[data-highlight-id]')) {
      view.highlightSources.delete(dataset['highlightId'] ?? '');
    }
    const section = this.build({ ...old.draw, counters: {} });
    if (!section) return;
    old.section.replaceWith(section);
    focusByKey(section, focusKey);
    view.selectionPart.refreshHighlight();
    view.selectionPart.renderHighlightOverlay();
  }
}

function aiBand({ folds }: PanelDraw, content: BandContent): PanelBand {
  return folds.section({
    id: 'ki',
    name: 'ai',
    tag: 'div',
    sectionClass: 'ai-usage panel-box',
    title: t({ de: 'KI', en: 'AI' }),
    tooltip: t({
      de: 'Wie die Agenten genutzt wurden: deine Zeit, die des Agenten, Tokens und Kosten',
      en: 'How the agents were used: your time, the agent’s, tokens and cost',
    }),
    ...content,
  });
}

/** @param error absent while the answer is on its way */
function missingUsage(draw: PanelDraw, error: string | undefined): PanelBand {
  const band = aiBand(draw, { figure: error === undefined ? '…' : '–', summary: '', hits: null });
  const why = error || t({ de: 'unbekannter Fehler', en: 'unknown error' });
  const text =
    error === undefined
      ? { de: 'wird für die Auswahl berechnet…', en: 'being calculated for the selection…' }
      : { de: `Die KI-Nutzung der Auswahl fehlt: ${why}`, en: `The AI usage of the selection is missing: ${why}` };
  band.body.append(el('p', 'hint', t(text)));
  return band;
}

function scopeOf({ hasSelection }: PanelDraw): 'selection' | 'day' {
  return hasSelection ? 'selection' : 'day';
}

function headline(report: AgentUsageReport, scope: 'selection' | 'day', details: boolean): HTMLElement {
  const line = keyed(el('p', 'ai-line'), 'ai-line');
  line.tabIndex = 0;
  const parts = aiHeadline(report).filter(({ detail }) => details || !detail);
  parts.forEach(({ label, value }, index) => {
    // The dot belongs to the part before it, so that no line begins with one.
    const part = append(el('span', 'ai-part'), `${label} `, el('b', '', value), index < parts.length - 1 && ' ·');
    part.dataset['part'] = label;
    line.append(part, ' ');
  });
  attachTooltip(line, () => aiTotalsTooltip(report, scope));
  return line;
}

function kindsLegend(): HTMLElement {
  const entries = AI_COST_KINDS.map((kind) => {
    const key = el('span', 'swatch window-key');
    key.dataset['kind'] = kind;
    return append(el('span', 'ai-legend-entry window-legend-entry'), key, AI_COST_KIND_LABELS[kind]);
  });
  return append(el('div', 'ai-legend window-legend'), ...entries);
}
