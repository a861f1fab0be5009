import { asRecord, asString } from '../agents/parseHelpers.js';

export const COPILOT_FILE_STATE_VERSION = 1;

/** What is remembered of an event log between two scans. */
export interface CopilotFileState {
  readonly version: typeof COPILOT_FILE_STATE_VERSION;
  sessionId?: string | undefined;
  /** The working folder the log named last. */
  cwd?: string | undefined;
  /** Which `workspace.yaml` was read last: its signature, `missing` or `gone`. */
  workspace?: string | undefined;
  /** When the log began, as long as no line since then was read. */
  startedMs?: number | undefined;
}

export function createCopilotFileState(): CopilotFileState {
  return { version: COPILOT_FILE_STATE_VERSION };
}

/** A stored state, or nothing for a value of another version. */
export function readCopilotFileState(raw: unknown): CopilotFileState | undefined {
  const stored = asRecord(raw);
  if (stored?.['version'] !== COPILOT_FILE_STATE_VERSION) return undefined;
  const startedMs = stored['startedMs'];
  return {
    version: COPILOT_FILE_STATE_VERSION,
    sessionId: asString(stored['sessionId']),
    cwd: asString(stored['cwd']),
    workspace: asString(stored['workspace']),
    startedMs: typeof startedMs === 'number' ? startedMs : undefined,
  };
}
