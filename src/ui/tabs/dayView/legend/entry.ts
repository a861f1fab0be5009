import { AGENT_OF_TRACK, type AgentTrackId } from '../../../../shared/agents/tracks.js';
import type { UiDay } from '../../../../shared/bridge/day.js';
import { REMOTE_CLASS, sourceIdOf } from '../../../../shared/day/daySources.js';
import { formatDuration, formatPercent } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { buildWorkspaceTooltip } from '../../../shared/agentSessionTooltip.js';
import { workspaceUsage } from '../../../shared/agentSessionUsage.js';
import { isAgentTrack, sessionsOfTrack } from '../../../shared/agentTracks.js';
import { agentSubscriptionNote } from '../../../shared/agentUsageTexts.js';
import type { LegendModel } from '../../../shared/dayModel.js';
import { el } from '../../../shared/elements.js';
import type { TooltipContent } from '../../../shared/tooltipContent.js';
import { LEGEND_CLICK_NOTE } from '../clickNotes.js';
import type { LegendRow, LegendSection } from './legendSections.js';

const AMOUNT_LABELS = {
  ms: { de: 'Dauer', en: 'Duration' },
  changes: { de: 'Änderungen', en: 'Changes' },
  signals: { de: 'Signale', en: 'Signals' },
} as const;

/** One row of the legend, with the draw that it belongs to. */
export interface LegendEntry {
  readonly day: UiDay;
  readonly legend: LegendModel;
  readonly section: LegendSection;
  readonly row: LegendRow;
}

/** What a screen reader says. */
export function entryName({ row }: LegendEntry): string {
  return [row.label, row.amountText, row.extra?.title].filter(Boolean).join(' · ');
}

export function entrySwatch({ section, row }: LegendEntry): HTMLElement {
  const swatch = el('span', `swatch is-${section.swatch}`);
  swatch.classList.toggle(REMOTE_CLASS, row.remote === true);
  swatch.style.setProperty('--c', row.colour);
  return swatch;
}

/** @param notes what else the element does, after the note about a click */
export function entryTooltip(entry: LegendEntry, notes: readonly string[]): TooltipContent {
  const lane = entry.section.key;
  const content = isAgentTrack(lane) ? workspaceTooltip(entry, lane) : amountTooltip(entry);
  return { ...content, footnotes: [...(content.footnotes ?? []), LEGEND_CLICK_NOTE, ...notes] };
}

function amountTooltip({ section: { unit, entries }, row }: LegendEntry): TooltipContent {
  const amount = [t(AMOUNT_LABELS[unit]), unit === 'ms' ? formatDuration(row.amount) : row.amountText] as const;
  const share = [t({ de: 'Anteil', en: 'Share' }), formatPercent(row.share)] as const;
  return {
    title: row.label,
    ...(row.path !== undefined && { note: row.path }),
    fields: entries.length > 1 ? [amount, share] : [amount],
  };
}

/** Where two agents share a workspace, each track tells of its own. */
function workspaceTooltip({ day, legend, row }: LegendEntry, track: AgentTrackId): TooltipContent {
  const { entries, legendKeyBySessionId } = legend.sessions;
  const { agentUsage, fromMs, toMs } = day;
  const sessions = sessionsOfTrack(day.sessions, track).filter(
    ({ id }) => (legendKeyBySessionId.get(id) ?? id) === row.key,
  );
  const names = sessions.map((session) => ({ id: session.id, sourceId: sourceIdOf(session) }));
  const usage = workspaceUsage(agentUsage, names);
  return buildWorkspaceTooltip({
    label: row.label,
    sessions,
    range: { fromMs, toMs },
    workspacePath: entries.find(({ key }) => key === row.key)?.path ?? '',
    layers: usage?.layers ?? null,
    effective: usage?.effective ?? null,
    summedLayers: usage?.summed,
    colour: row.colour,
    effectiveNote: agentUsage ? agentSubscriptionNote(agentUsage.byContextSession, AGENT_OF_TRACK[track]) : '',
  });
}
