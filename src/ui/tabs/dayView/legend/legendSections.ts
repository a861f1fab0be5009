import { AGENT_TRACK_IDS, type AgentTrackId } from '../../../../shared/agents/tracks.js';
import type { UiDay } from '../../../../shared/bridge/day.js';
import { colourToken } from '../../../../shared/colours/palette.js';
import { formatCount } from '../../../../shared/i18n/formatters.js';
import { sessionCountText } from '../../../shared/agentCostSummary.js';
import { sessionsOfTrack } from '../../../shared/agentTracks.js';
import type { LegendModel } from '../../../shared/dayModel.js';
import { formatLegendDuration, sessionTimeByWorkspace } from '../../../shared/legendTimes.js';
import { OUTSIDE_TITLE, REMOTE_FOLDERS_TITLE } from '../helpers.js';
import type { FilterLane } from '../trackTable.js';

/** The entries of one lane. */
export interface LegendSection {
  readonly key: FilterLane;
  readonly unit: 'ms' | 'changes' | 'signals';
  readonly swatch: 'window' | 'user' | 'source';
  readonly entries: readonly LegendRow[];
}

export interface LegendRow {
  /** What the bars of the entry carry. */
  readonly key: string;
  readonly label: string;
  readonly colour: string;
  /** In the unit of its section. */
  readonly amount: number;
  readonly amountText: string;
  /** Of the section's total, from 0 to 1. */
  readonly share: number;
  /** Of a folder. */
  readonly path?: string;
  /** Of an agent workspace: how many sessions it has. */
  readonly extra?: { readonly title: string };
  /** Of a machine. */
  readonly remote?: boolean;
}

type Day = Pick<UiDay, 'fromMs' | 'toMs' | 'sessions'>;
type BareRow = Omit<LegendRow, 'amountText' | 'share'>;

/** The sections that have entries, in the order of the lanes. */
export function buildLegendSections(day: Day, legend: LegendModel): LegendSection[] {
  const networks = legend.wifi.entries.map(({ durationMs, ...row }) => ({ ...row, amount: durationMs }));
  // This machine leads, whatever the counts.
  const machines = legend.sources.entries.map(({ count, ...row }) => ({
    ...row,
    colour: 'var(--muted)',
    amount: count,
  }));
  return [
    section({ key: 'fenster', unit: 'ms', swatch: 'window' }, ranked(applicationRows(legend))),
    ...AGENT_TRACK_IDS.map((key) =>
      section({ key, unit: 'ms', swatch: 'user' }, ranked(workspaceRows(day, legend, key))),
    ),
    section(
      { key: 'dateien', unit: 'changes', swatch: 'window' },
      ranked(folderRows(legend)),
      legend.files.legend.aboveLevelChanges,
    ),
    section({ key: 'wlan', unit: 'ms', swatch: 'window' }, ranked(networks)),
    section({ key: 'rechner', unit: 'signals', swatch: 'source' }, machines),
  ].filter(({ entries }) => entries.length > 0);
}

/** @param unlisted what counts for the total and belongs to no row */
function section(kind: Omit<LegendSection, 'entries'>, rows: readonly BareRow[], unlisted = 0): LegendSection {
  const total = rows.reduce((sum, { amount }) => sum + Math.max(0, amount), Math.max(0, unlisted));
  const entries = rows.map((row) => ({
    ...row,
    amountText: kind.unit === 'ms' ? formatLegendDuration(row.amount) : formatCount(row.amount),
    share: total > 0 ? Math.max(0, row.amount) / total : 0,
  }));
  return { ...kind, entries };
}

function ranked(rows: readonly BareRow[]): BareRow[] {
  return rows.toSorted((a, b) => b.amount - a.amount);
}

function applicationRows({ windows }: LegendModel): BareRow[] {
  const rest = windows.rest.map((row) => ({
    ...row,
    key: row.label,
    colorIndex: windows.colorIndexByKey.get(row.label),
  }));
  return [...windows.entries, ...rest].map(({ key, label, colorIndex, durationMs }) => {
    return { key, label, colour: colourToken(colorIndex), amount: durationMs };
  });
}

/** A workspace of two agents is a row of both, each with the time and the sessions of its own agent. */
function workspaceRows(day: Day, legend: LegendModel, track: AgentTrackId): BareRow[] {
  const { entries, legendKeyBySessionId } = legend.sessions;
  const sessions = sessionsOfTrack(day.sessions, track);
  const times = sessionTimeByWorkspace(day, sessions, legendKeyBySessionId);
  const keys = sessions.map(({ id }) => legendKeyBySessionId.get(id) ?? id);
  return entries
    .filter(({ key }) => times.has(key))
    .map(({ key, label, colorIndex }) => ({
      key,
      label,
      colour: colourToken(colorIndex),
      amount: times.get(key) ?? 0,
      extra: { title: sessionCountText(keys.filter((own) => own === key).length) },
    }));
}

function folderRows({ files }: LegendModel): BareRow[] {
  return files.legend.entries.map(({ key, legendLabel, fullPath, remote, colorIndex, changes }) => ({
    key,
    label: legendLabel,
    colour: colourToken(colorIndex),
    amount: changes,
    path: fullPath || (remote ? REMOTE_FOLDERS_TITLE : OUTSIDE_TITLE),
  }));
}
