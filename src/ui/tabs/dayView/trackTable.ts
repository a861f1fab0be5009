import type { AgentTrackId } from '../../../shared/agents/tracks.js';
import type { UiDay } from '../../../shared/bridge/day.js';
import { t } from '../../../shared/i18n/texts.js';
import { AGENT_TRACK_LABELS, isAgentTrack, visibleAgentTracks } from '../../shared/agentTracks.js';
import {
  AKTIV_TRACK_PX,
  COLUMN_TRACK_MIN_PX,
  FENSTER_TRACK_BASIS_PX,
  FENSTER_TRACK_GROW,
  NOTES_TRACK_PX,
  SSH_TRACK_PX,
  WIFI_TRACK_PX,
} from './constants.js';

export type TrackId = 'aktiv' | 'notizen' | 'fenster' | AgentTrackId | 'git' | 'dateien' | 'wlan' | 'ssh';

/** The id also names the track's classes, its counter and its lane in the legend. */
export type TimelineTrack = FixedTrack | GrowingTrack;

interface FixedTrack {
  readonly id: TrackId;
  readonly label: string;
  /** Of a track of sub-columns: its width on a day that gives it none. */
  readonly width: number;
}

interface GrowingTrack {
  readonly id: TrackId;
  readonly label: string;
  /** The share of the width that the row has left over. */
  readonly grow: number;
  /** The width before anything is shared. */
  readonly basisPx: number;
}

/** From left to right, after the time column. */
export const TRACKS: readonly TimelineTrack[] = [
  { id: 'aktiv', label: t({ de: 'Aktiv', en: 'Active' }), width: AKTIV_TRACK_PX },
  { id: 'notizen', label: t({ de: 'Notizen', en: 'Notes' }), width: NOTES_TRACK_PX },
  {
    id: 'fenster',
    label: t({ de: 'Fenster', en: 'Windows' }),
    grow: FENSTER_TRACK_GROW,
    basisPx: FENSTER_TRACK_BASIS_PX,
  },
  { id: 'claude', label: AGENT_TRACK_LABELS.claude, width: COLUMN_TRACK_MIN_PX },
  { id: 'codex', label: AGENT_TRACK_LABELS.codex, width: COLUMN_TRACK_MIN_PX },
  { id: 'copilot', label: AGENT_TRACK_LABELS.copilot, width: COLUMN_TRACK_MIN_PX },
  { id: 'git', label: 'Git', width: 48 },
  { id: 'dateien', label: t({ de: 'Dateien', en: 'Files' }), width: COLUMN_TRACK_MIN_PX },
  { id: 'wlan', label: t({ de: 'WLAN', en: 'Wi-Fi' }), width: WIFI_TRACK_PX },
  { id: 'ssh', label: 'SSH', width: SSH_TRACK_PX },
];

/** The tracks whose legend entries can highlight their bars; `rechner` stands for one machine in every track. */
export const FILTER_LANES = ['fenster', 'claude', 'codex', 'copilot', 'dateien', 'wlan', 'rechner'] as const;

export type FilterLane = (typeof FILTER_LANES)[number];

/** The tracks that the day draws. Most are there on every day: an empty one says why it is empty. */
export function visibleTracks(day: Pick<UiDay, 'signals' | 'sessions' | 'notes'>): TimelineTrack[] {
  const agents = visibleAgentTracks(day.sessions);
  return TRACKS.filter(({ id }) => {
    if (id === 'notizen') return (day.notes ?? []).length > 0;
    if (id === 'ssh') return day.signals.some(({ type }) => type === 'ssh.session');
    return !isAgentTrack(id) || agents.includes(id);
  });
}

/** How many sub-columns the bands cover together. */
export function columnsOf(bands: readonly { readonly span?: number }[]): number {
  return bands.reduce((sum, { span = 1 }) => sum + span, 0);
}
