import { AGENT_OF_TRACK, type AgentTrackId } from '../../../../shared/agents/tracks.js';
import { clipSpans } from '../../../../shared/attribution/spans.js';
import { userActiveWindows } from '../../../../shared/attribution/userActiveWindows.js';
import type { UiAgentSession } from '../../../../shared/bridge/day.js';
import { colourToken } from '../../../../shared/colours/palette.js';
import { REMOTE_CLASS, sourceField, sourceIdOf, withSourceField } from '../../../../shared/day/daySources.js';
import type { TimeRange } from '../../../../shared/day/rangeSelection.js';
import { buildSessionTooltip } from '../../../shared/agentSessionTooltip.js';
import { sessionUsage } from '../../../shared/agentSessionUsage.js';
import { sessionsOfTrack } from '../../../shared/agentTracks.js';
import { agentHeadTexts, agentSubscriptionNote, usageOfAgent } from '../../../shared/agentUsageTexts.js';
import { append, el } from '../../../shared/elements.js';
import { hideTooltip } from '../../../shared/tooltip.js';
import type { TooltipContent } from '../../../shared/tooltipContent.js';
import type { DayViewHost } from '../contract.js';
import { rangeText } from '../helpers.js';
import { writeCollapsedWorkspaces } from '../storedChoices.js';
import { columnsOf } from '../trackTable.js';
import { agentBands, headEntries, type WorkspaceColumn, workspaceColumns } from './agentColumns.js';
import { markSources, placeInColumn, spanBar, wireBlock } from './bars.js';
import { focusToggle, onDoubleClick } from './folds.js';
import { drawColumnBands } from './nameBands.js';
import { columnTrackWidth, oncePerDraw } from './subColumns.js';
import { drawSubHead } from './subHead.js';
import type { HeadDraw, Track, TrackDraw } from './track.js';

const NO_TIME = { userActiveMs: 0, agentSoloMs: 0 };

/** The sessions of one agent: pale where the agent worked, strong where the user was active in the session. */
export class AgentTrack implements Track {
  readonly #columnsOf = oncePerDraw((draw) => workspaceColumns(draw, this.id, this.folded));
  /** The usage line of the current head, which is shortened once the head has its width. */
  #headLine: { readonly element: HTMLElement; readonly variants: readonly string[] } | null = null;

  /** @param folded the workspaces whose sessions share one column; all agents share the set */
  constructor(
    private readonly view: DayViewHost,
    private readonly id: AgentTrackId,
    private readonly folded: Set<string>,
  ) {}

  width(draw: HeadDraw): number | null {
    return columnTrackWidth(columnsOf(this.#columnsOf(draw)));
  }

  drawHead(head: HTMLElement, draw: HeadDraw): void {
    this.#drawUsageLine(head, draw);
    drawSubHead(
      head,
      headEntries(draw, this.#columnsOf(draw), (key) => {
        this.#toggleWorkspace(key);
        focusToggle(this.view.drawn.head, this.id, key);
      }),
    );
  }

  fitHead(): void {
    if (!this.#headLine) return;
    const { element, variants } = this.#headLine;
    const fitting = variants.findIndex((text) => {
      element.textContent = text;
      return element.scrollWidth <= element.clientWidth;
    });
    if (fitting === -1) element.textContent = '';
    element.dataset['fitted'] = fitting === -1 ? 'none' : String(fitting);
  }

  draw(column: HTMLElement, draw: TrackDraw): void {
    const { legendPart } = this.view;
    legendPart.addFilterTarget(this.id, column);
    const columns = this.#columnsOf(draw);
    if (columns.length > 0) {
      const bands = agentBands(draw, columns);
      const elements = drawColumnBands(column, this.id, bands, legendPart);
      for (const [index, { column: workspace }] of bands.entries()) {
        const element = elements[index];
        if (element && workspace.isFoldable) this.#wireFold(element, workspace);
      }
    }
    const bars = this.#buildBars(draw, columns);
    append(column, ...bars);
    const isRemote = (bar: HTMLElement) => bar.classList.contains(REMOTE_CLASS);
    const isUser = (bar: HTMLElement) => bar.classList.contains('session-user');
    const userBars = bars.filter(isUser).length;
    draw.counters[this.id] = bars.length - userBars;
    draw.counters[`${this.id}User`] = userBars;
    draw.counters[`${this.id}Remote`] = bars.filter(isRemote).length;
  }

  expected({ day }: HeadDraw): number {
    return sessionsOfTrack(day.sessions, this.id).length;
  }

  #drawUsageLine(head: HTMLElement, { day }: HeadDraw): void {
    this.#headLine = null;
    const report = day.agentUsage?.byAgent;
    if (!report) return;
    const { variants, label } =
      sessionsOfTrack(day.sessions, this.id).length > 0
        ? agentHeadTexts(usageOfAgent(report, AGENT_OF_TRACK[this.id]) ?? NO_TIME)
        : this.#emptyTexts();
    const text = el('span', 'tl-sublane-name', variants[0]);
    const cell = append(el('div', 'tl-sublane'), text);
    cell.role = 'img';
    cell.ariaLabel = label;
    head.classList.add('has-subhead');
    head.append(append(el('div', 'tl-subhead is-ai'), cell));
    this.#headLine = { element: text, variants };
  }

  /** Only the Claude track is drawn without a session. */
  #emptyTexts() {
    const { short, text } = this.view.emptyHint('claude');
    return { variants: [short, '–'], label: text };
  }

  #buildBars(draw: TrackDraw, columns: readonly WorkspaceColumn[]): HTMLElement[] {
    const indexById = columnIndexes(columns);
    return sessionsOfTrack(draw.day.sessions, this.id).flatMap((session) => {
      const index = indexById.get(session.id);
      return index === undefined ? [] : session.blocks.flatMap((block) => this.#blockBars(session, block, index, draw));
    });
  }

  /** The bar of a block, and on top of it the stretches in which the user was active. */
  #blockBars(
    session: UiAgentSession,
    block: UiAgentSession['blocks'][number],
    index: number,
    draw: TrackDraw,
  ): HTMLElement[] {
    const { sessions } = draw.model.legend;
    const colour = colourToken(sessions.colorIndexByKey.get(session.id));
    const sourceId = sourceIdOf(session);
    const build = (className: string, span: TimeRange): HTMLElement[] => {
      const bar = spanBar(`bar ${className}`, span, draw);
      if (!bar) return [];
      placeInColumn(bar, index);
      bar.style.setProperty('--c', colour);
      bar.dataset['legendKey'] = sessions.legendKeyBySessionId.get(session.id) ?? session.id;
      bar.dataset['agent'] = session.agent;
      bar.dataset['session'] = session.id;
      markSources(bar, [sourceId]);
      const isDetail = span !== block;
      wireBlock(this.view, bar, block, () => sessionTooltip(session, block, colour, draw), { isDetail });
      return [bar];
    };
    const blockBar = build('session', block);
    if (blockBar.length === 0) return [];
    this.view.drawn.snapSpans.push(block);
    const userSpans = clipSpans(userActiveWindows(session), block.beginMs, block.endMs);
    return [...blockBar, ...userSpans.flatMap((span) => build('session-user', span))];
  }

  #wireFold(band: HTMLElement, { key }: WorkspaceColumn): void {
    band.classList.add('is-foldable');
    onDoubleClick(band, () => this.#toggleWorkspace(key));
  }

  #toggleWorkspace(key: string): void {
    if (!this.folded.delete(key)) this.folded.add(key);
    writeCollapsedWorkspaces(this.folded);
    hideTooltip();
    this.view.render();
  }
}

/** The sub-column of every session, by its id. */
function columnIndexes(columns: readonly WorkspaceColumn[]): Map<string, number> {
  const indexes = new Map<string, number>();
  let offset = 0;
  for (const { sessions, span, isFolded } of columns) {
    for (const [position, { id }] of sessions.entries()) indexes.set(id, isFolded ? offset : offset + position);
    offset += span;
  }
  return indexes;
}

function sessionTooltip(
  session: UiAgentSession,
  { beginMs, endMs, promptCount }: UiAgentSession['blocks'][number],
  colour: string,
  { day, model }: TrackDraw,
): TooltipContent {
  const report = day.agentUsage?.byContextSession;
  const sourceId = sourceIdOf(session);
  const content = buildSessionTooltip({
    session,
    range: rangeText(beginMs, endMs),
    prompts: promptCount,
    usage: sessionUsage(report, session.id, sourceId),
    colour,
    effectiveNote: report ? agentSubscriptionNote(report, session.agent) : '',
  });
  return withSourceField(content, sourceField(model.legend.daySources, sourceId));
}
