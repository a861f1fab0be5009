import type { AgentTrackId } from '../../../../shared/agents/tracks.js';
import type { UiAgentSession } from '../../../../shared/bridge/day.js';
import { colourToken } from '../../../../shared/colours/palette.js';
import { formatCount, formatDuration } from '../../../../shared/i18n/formatters.js';
import { t, tf } from '../../../../shared/i18n/texts.js';
import { sessionBarTitle } from '../../../shared/agentCostSummary.js';
import { sessionsOfTrack } from '../../../shared/agentTracks.js';
import { formatLegendDuration, sessionTimeById, sessionTimeByWorkspace } from '../../../shared/legendTimes.js';
import { FENSTER_COLUMN_PX } from '../constants.js';
import type { HeadToggle } from './folds.js';
import type { ColumnBand } from './nameBands.js';
import type { TrackColumn } from './subColumns.js';
import { bracketOf, type SubHeadCell, type SubHeadGroup } from './subHead.js';
import type { HeadDraw } from './track.js';

/** The sessions of one workspace, each in a column of its own or all in one. */
export interface WorkspaceColumn extends TrackColumn {
  readonly span: number;
  readonly sessions: readonly UiAgentSession[];
  /** It has several sessions. */
  readonly isFoldable: boolean;
  readonly isFolded: boolean;
}

export interface AgentBand extends ColumnBand {
  readonly column: WorkspaceColumn;
}

/** In the order in which the workspaces' first sessions began. */
export function workspaceColumns(
  { day, model }: HeadDraw,
  track: AgentTrackId,
  foldedKeys: ReadonlySet<string>,
): WorkspaceColumn[] {
  const { entries, legendKeyBySessionId } = model.legend.sessions;
  const sessions = sessionsOfTrack(day.sessions, track);
  const times = sessionTimeByWorkspace(day, sessions, legendKeyBySessionId);
  return entries.flatMap(({ key, label, path, colorIndex }) => {
    const own = sessions.filter(({ id }) => (legendKeyBySessionId.get(id) ?? id) === key);
    if (own.length === 0) return [];
    const timeMs = times.get(key) ?? 0;
    const isFoldable = own.length > 1;
    const isFolded = isFoldable && foldedKeys.has(key);
    const place = path || label;
    const title = {
      de: (time: string, count: string) => `${place} · ${time} in ${count} ${isFoldable ? 'Sessions' : 'Session'}`,
      en: (time: string, count: string) => `${place} · ${time} in ${count} ${isFoldable ? 'sessions' : 'session'}`,
    };
    const count = formatCount(own.length);
    return {
      key,
      label,
      colour: colourToken(colorIndex),
      head: formatLegendDuration(timeMs),
      title: tf(title, formatDuration(timeMs), count),
      ...(isFoldable && { badge: count }),
      span: isFolded ? 1 : own.length,
      sessions: own,
      isFoldable,
      isFolded,
    };
  });
}

/** What a click on the head or a double-click on the band does next. */
function foldLabel({ label, isFolded }: WorkspaceColumn): string {
  return isFolded
    ? t({ de: `${label}: eine Spalte je Session zeigen`, en: `${label}: show one column per session` })
    : t({
        de: `${label}: Sessions in eine Spalte zusammenfassen`,
        en: `${label}: merge the sessions into one column`,
      });
}

export function headEntries(
  { day }: HeadDraw,
  columns: readonly WorkspaceColumn[],
  onToggle: (key: string) => void,
): (SubHeadCell | SubHeadGroup)[] {
  const times = sessionTimeById(
    day,
    columns.flatMap(({ sessions }) => sessions),
  );
  return columns.map((column) => {
    const { key, head, colour, sessions, isFoldable, isFolded } = column;
    const cell = { label: head, widthPx: FENSTER_COLUMN_PX, legendKey: key };
    if (!isFoldable) return cell;
    const toggle: HeadToggle = { isOpen: !isFolded, label: foldLabel(column), onToggle: () => onToggle(key) };
    const bracket = bracketOf([colour]);
    if (isFolded) return { ...cell, toggle, bracket };
    const cells = sessions.map(({ id }) => {
      return { label: formatLegendDuration(times.get(id) ?? 0), widthPx: FENSTER_COLUMN_PX, sessionId: id };
    });
    return { cells, toggle, bracket, legendKey: key };
  });
}

/** A band per workspace, or per session where these have columns of their own. */
export function agentBands({ day }: HeadDraw, columns: readonly WorkspaceColumn[]): AgentBand[] {
  const times = sessionTimeById(
    day,
    columns.flatMap(({ sessions }) => sessions),
  );
  return columns.flatMap((column): AgentBand[] => {
    const { key, label, colour, title, sessions, isFoldable, isFolded } = column;
    if (!isFoldable) return [{ ...column, column }];
    const fold = t({ de: `Doppelklick: ${foldLabel(column)}`, en: `Double-click: ${foldLabel(column)}` });
    if (isFolded) return [{ ...column, title: `${title}\n${fold}`, column }];
    return sessions.map((session) => {
      const name = sessionBarTitle(session);
      const time = formatDuration(times.get(session.id) ?? 0);
      return {
        key,
        label: name,
        colour,
        title: `${label} · ${name} · ${time}\n${fold}`,
        sessionId: session.id,
        column,
      };
    });
  });
}
