import type { SessionState } from '../../../shared/agents/session.js';
import type { StoredSignal } from '../../../shared/model/signals.js';
import { DEFAULT_AGENT_OPTIONS } from '../../agents/agentOptions.js';
import { deriveSession } from '../../agents/deriveSession.js';
import type { ParsedLine } from '../../agents/parsedLine.js';
import { SessionAccumulator } from '../../agents/sessionAccumulator.js';
import { sessionBlockSignals } from '../../agents/sessionBlocks.js';
import { createSessionState } from '../../agents/sessionState.js';
import type { AgentTranscriptSource } from '../../agents/transcriptSource.js';
import { CLAUDE_SOURCE } from '../../claude/claudeSource.js';
import { parseTranscriptLine } from '../../claude/transcriptLine.js';
import { createCodexFileState } from '../../codex/codexFileState.js';
import { CODEX_SOURCE } from '../../codex/codexSource.js';
import { parseRolloutLine } from '../../codex/rolloutLine.js';
import { type KvKey, keyBelow } from '../../store/kvKeys.js';
import type { BlockOf } from '../data/format.js';
import { claudeLines, codexLines, sessionIdOf, type TranscriptLine, type TranscriptOptions } from './transcripts.js';

// A session is written out as its transcript and read by the collector's own parsers. So it holds no state that a real
// one could not, and follows every change of them.

export interface DemoSession {
  readonly kvKey: KvKey;
  readonly state: SessionState;
  readonly signals: readonly StoredSignal[];
}

export interface SessionOptions extends TranscriptOptions {
  readonly nowMs: number;
}

/** Nothing for a session that has not begun by now. */
export function buildClaudeSession(block: BlockOf<'agent'>, options: SessionOptions): DemoSession | undefined {
  const state = createSessionState(sessionIdOf(options.seed), claudeProjectSlug(options.cwd));
  accumulate(state, claudeLines(block, options), parseTranscriptLine, options.nowMs);
  return finish(state, CLAUDE_SOURCE);
}

/** Nothing for a session that has not begun by now. */
export function buildCodexSession(block: BlockOf<'agent'>, options: SessionOptions): DemoSession | undefined {
  const state = createSessionState(sessionIdOf(options.seed), '');
  const file = createCodexFileState();
  accumulate(state, codexLines(block, options), (text) => parseRolloutLine(text, file), options.nowMs);
  return finish(state, CODEX_SOURCE);
}

function claudeProjectSlug(cwd: string): string {
  return cwd.replace(/[^A-Za-z0-9]/g, '-');
}

function accumulate(
  state: SessionState,
  lines: readonly TranscriptLine[],
  parse: (text: string) => ParsedLine | undefined,
  nowMs: number,
): void {
  const accumulator = new SessionAccumulator(state, DEFAULT_AGENT_OPTIONS);
  const written = lines.filter(({ atMs }) => atMs === null || atMs <= nowMs);
  // The collector, too, reads a session's own file before those of its subagents.
  for (const { text, sidechain } of written.sort((a, b) => Number(a.sidechain) - Number(b.sidechain))) {
    const line = parse(text);
    if (line !== undefined) accumulator.addLine(line, { sidechain });
  }
}

function finish(state: SessionState, { agent, sessionKvPrefix }: AgentTranscriptSource): DemoSession | undefined {
  if (state.messageTimes.length === 0) return undefined;
  const session = deriveSession(state, DEFAULT_AGENT_OPTIONS, agent);
  const signals = sessionBlockSignals(session, DEFAULT_AGENT_OPTIONS);
  return { kvKey: keyBelow(sessionKvPrefix, state.sessionId), state, signals };
}
