import { asCount, asRecord, asString } from '../agents/parseHelpers.js';

export const CODEX_FILE_STATE_VERSION = 1;

/** What the lines of a rollout need to know of the lines above them. */
export interface CodexFileState {
  readonly version: typeof CODEX_FILE_STATE_VERSION;
  /** The file writes usage records: its token counts would say the same once more. */
  usageRecords: boolean;
  /** The file writes the user's messages as items: its message events would say the same once more. */
  userItems: boolean;
  /** A turn began and neither its prompt nor the model's own first output has come. */
  turnOpening: boolean;
  /** For reference: the file's name decides the session. */
  sessionId?: string | undefined;
  cwd?: string | undefined;
  model?: string | undefined;
  lastTotal?: CodexTokenTotal | undefined;
}

/** A cumulative token count of the session so far. */
export interface CodexTokenTotal {
  readonly input: number;
  readonly cached: number;
  readonly output: number;
  readonly total: number;
}

export function createCodexFileState(): CodexFileState {
  return { version: CODEX_FILE_STATE_VERSION, usageRecords: false, userItems: false, turnOpening: false };
}

/** A stored state, or nothing for a value of another version. */
export function readCodexFileState(raw: unknown): CodexFileState | undefined {
  const stored = asRecord(raw);
  if (stored?.['version'] !== CODEX_FILE_STATE_VERSION) return undefined;
  return {
    version: CODEX_FILE_STATE_VERSION,
    usageRecords: stored['usageRecords'] === true,
    userItems: stored['userItems'] === true,
    turnOpening: stored['turnOpening'] === true,
    sessionId: asString(stored['sessionId']),
    cwd: asString(stored['cwd']),
    model: asString(stored['model']),
    lastTotal: readLastTotal(asRecord(stored['lastTotal'])),
  };
}

function readLastTotal(stored: ReturnType<typeof asRecord>): CodexTokenTotal | undefined {
  const total = stored?.['total'];
  if (stored === undefined || typeof total !== 'number' || !Number.isFinite(total)) return undefined;
  return {
    input: asCount(stored['input']),
    cached: asCount(stored['cached']),
    output: asCount(stored['output']),
    total,
  };
}
