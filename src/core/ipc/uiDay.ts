import { type AgentSession, emptyModelTotals, type SessionRangeUsage } from '../../shared/agents/session.js';
import type { DayAgentUsage, UiAgentSession, UiDay, UiNote } from '../../shared/bridge/day.js';
import type { MsRange } from '../../shared/bridge/trackerApi.js';
import type { RecordingSetup, SourceLabels } from '../../shared/config/recordingSetup.js';
import type { TrackerConfig } from '../../shared/config/schema.js';
import { sourceIdsOf } from '../../shared/day/daySources.js';
import type { Note } from '../../shared/model/notes.js';
import type { RepoInfo } from '../../shared/model/repo.js';
import {
  CONTEXT_IGNORED_SIGNAL_TYPES,
  LOCAL_SOURCE,
  type StoredSignal,
  sourceIdOf,
} from '../../shared/model/signals.js';
import { type DayViewSettings, dayViewSettings } from '../config/dayViewSettings.js';
import type { TrackerRuntime } from '../runtime/trackerRuntime.js';
import { failureText } from './failureText.js';

/** The most rows that one day hands to a window, or to whoever computes with it. */
export const MAX_DAY_SIGNALS = 20_000;

/** The windows know this machine by its id and name it in their own language. */
export const LOCAL_SOURCE_LABEL = 'Dieser Rechner';

export const DAY_UNREADABLE = { de: 'Der Tag konnte nicht gelesen werden', en: 'The day could not be read' };

export interface DayInput extends MsRange {
  readonly dayKey: string;
  readonly runtime: TrackerRuntime;
  readonly config: TrackerConfig;
  readonly repos: readonly RepoInfo[];
  readonly sourceLabels: SourceLabels;
  readonly now: () => number;
}

/** A day as the store has it. Reading one takes a single turn of the event loop, so that its parts fit together. */
export interface DayRead {
  readonly rows: readonly StoredSignal[];
  readonly truncated: boolean;
  readonly notes: readonly Note[];
  readonly sessions: readonly AgentSession[];
  /** By machine, then by session. */
  readonly usage: ReadonlyMap<string, ReadonlyMap<string, SessionRangeUsage>>;
  readonly settings: DayViewSettings;
}

export function readDay({ runtime, config, sourceLabels, fromMs, toMs }: DayInput): DayRead {
  const { store } = runtime;
  try {
    const rows = store.queryRange({ fromMs, toMs, limit: MAX_DAY_SIGNALS + 1 });
    const truncated = rows.length > MAX_DAY_SIGNALS;
    return {
      rows: truncated ? rows.slice(0, MAX_DAY_SIGNALS) : rows,
      truncated,
      notes: store.notesBetween(fromMs, toMs),
      sessions: runtime.agentSessions(fromMs, toMs),
      usage: runtime.agentUsageBySource(fromMs, toMs),
      settings: dayViewSettings(config, store, sourceLabels, runtime.trackedFoldersOverride),
    };
  } catch (error) {
    throw new Error(failureText(DAY_UNREADABLE, error));
  }
}

/** Computes the work contexts on the worker thread and puts the answer together. */
export async function completeDay(input: DayInput, read: DayRead): Promise<UiDay> {
  const { dayKey, fromMs, toMs, repos, now, runtime } = input;
  const { rows, truncated, notes, sessions, usage, settings } = read;
  // Every row that crosses to the worker is copied there.
  const signals = rows.filter(({ type }) => !CONTEXT_IGNORED_SIGNAL_TYPES.includes(type));
  const dayContext = await runtime.computeRangeContext({ signals, sessions, repos, fromMs, toMs }).catch((error) => {
    throw new Error(
      failureText(
        {
          de: 'Der Kontext des Tages konnte nicht berechnet werden',
          en: 'The context of the day could not be computed',
        },
        error,
      ),
    );
  });
  const { includeFolders, remoteFolders, colours, recordingSetup, sourceLabels } = settings;
  return {
    dayKey,
    fromMs,
    toMs,
    signals: rows,
    sources: sourceIdsOf(rows).map((id) => ({ id, label: labelOf(id, sourceLabels) })),
    sessions: sessions.map((session) => toUiSession(session, usage.get(sourceIdOf(session))?.get(session.id))),
    dayContext,
    includeFolders,
    remoteFolders,
    colours,
    ...(recordingSetup !== undefined && { recordingSetup: setupHere(recordingSetup, runtime) }),
    truncated,
    nowMs: now(),
    notes: notes.map(toUiNote),
  };
}

function setupHere(setup: RecordingSetup, { seesWindows }: TrackerRuntime): RecordingSetup {
  return setup.windows === 'on' && !seesWindows ? { ...setup, windows: 'unsupported' } : setup;
}

/** Undefined when it cannot be computed: the rest of the day is worth showing without it. */
export function dayAgentUsage(input: DayInput, sessions: readonly AgentSession[]): DayAgentUsage | undefined {
  const { fromMs, toMs, repos, runtime } = input;
  try {
    const [byContext, byContextSession, byAgent] = runtime.agentUsageReports(
      [{ beginMs: fromMs, endMs: toMs }],
      [['context', 'agent'], ['context', 'agent', 'session'], ['agent']],
      repos,
      { fromMs, toMs, sessions },
    );
    return byContext && byContextSession && byAgent && { byContext, byContextSession, byAgent };
  } catch {
    return undefined;
  }
}

export function toUiNote({ id, time, endMs, noEnd, text, workspace, updatedMs }: Note): UiNote {
  return { id, time, endMs, noEnd, text, workspace, updatedMs };
}

function toUiSession({ subagentTokens: _, ...session }: AgentSession, usage?: SessionRangeUsage): UiAgentSession {
  return {
    ...session,
    usageByModel: usage?.byModel ?? emptyModelTotals(),
    subagentUsageByModel: usage?.subagentByModel ?? emptyModelTotals(),
  };
}

function labelOf(sourceId: string, sourceLabels: SourceLabels): string {
  return sourceLabels(sourceId)?.trim() || (sourceId === LOCAL_SOURCE ? LOCAL_SOURCE_LABEL : sourceId);
}
