import type { AgentSession, ModelTotals } from '../agents/session.js';
import type { AgentUsageReport } from '../agents/usage.js';
import type { RangeContext } from '../attribution/rangeContext.js';
import type { RecordingSetup } from '../config/recordingSetup.js';
import type { ColourSettings } from '../config/schema.js';
import type { RemoteFolders, TrackedFolder } from '../day/fileForest.js';
import type { Note } from '../model/notes.js';
import type { StoredSignal } from '../model/signals.js';

/** One local day as the window sees it: the view draws all its tracks from this one answer. */
export interface UiDay {
  /** `YYYY-MM-DD`. */
  readonly dayKey: string;
  /** The local midnight of the day, and the next one. */
  readonly fromMs: number;
  readonly toMs: number;
  /** By begin, then id. */
  readonly signals: readonly UiSignal[];
  /** The machines with a signal on the day, this one first. */
  readonly sources: readonly { readonly id: string; readonly label: string }[];
  readonly sessions: readonly UiAgentSession[];
  readonly dayContext: RangeContext;
  readonly includeFolders: readonly TrackedFolder[];
  readonly remoteFolders: readonly RemoteFolders[];
  readonly colours: ColourSettings;
  /** Absent in the demo, which records nothing. */
  readonly recordingSetup?: RecordingSetup;
  /** The day had more rows than one answer carries; the latest are missing. */
  readonly truncated: boolean;
  /** The main process's clock when the answer was given. */
  readonly nowMs: number;
  readonly notes?: readonly UiNote[];
  /** Absent when it could not be computed. */
  readonly agentUsage?: DayAgentUsage;
  /** Equal for answers in which nothing but `nowMs` differs. Absent together with `agentUsage`. */
  readonly version?: string;
}

export type UiSignal = StoredSignal;

/** The three groupings of the whole day. */
export interface DayAgentUsage {
  readonly byContext: AgentUsageReport;
  readonly byContextSession: AgentUsageReport;
  readonly byAgent: AgentUsageReport;
}

export interface UiAgentSession extends Omit<AgentSession, 'subagentTokens'> {
  /** Usage inside the day, subagents included; `tokens` are those of the session's whole life. */
  readonly usageByModel: Readonly<ModelTotals>;
  /** The subagents' share of `usageByModel`. */
  readonly subagentUsageByModel: Readonly<ModelTotals>;
}

export type UiNote = Omit<Note, 'createdMs'>;
