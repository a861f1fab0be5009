import { computeAgentUsageBy } from '../../src/core/usage/agentUsage.js';
import type { AgentSession } from '../../src/shared/agents/session.js';
import { buildContextCatalog } from '../../src/shared/attribution/contextCatalog.js';
import { buildRangeContext } from '../../src/shared/attribution/rangeContext.js';
import type { UiDay, UiNote } from '../../src/shared/bridge/day.js';
import { dayKeyToStartMs, shiftDayKey } from '../../src/shared/i18n/formatters.js';
import type { RepoInfo } from '../../src/shared/model/repo.js';
import type { StoredSignal } from '../../src/shared/model/signals.js';

export interface DayParts extends Partial<Omit<UiDay, 'signals' | 'sessions' | 'notes' | 'dayKey'>> {
  readonly signals?: readonly StoredSignal[];
  readonly sessions?: readonly AgentSession[];
  readonly notes?: readonly UiNote[];
  readonly repos?: readonly RepoInfo[];
}

/** A day as the main process answers it, with the contexts and the usage that follow from its parts. */
export function uiDay(dayKey: string, parts: DayParts = {}): UiDay {
  const { signals = [], sessions = [], repos = [], ...given } = parts;
  const fromMs = dayKeyToStartMs(dayKey) ?? 0;
  const toMs = dayKeyToStartMs(shiftDayKey(dayKey, 1)) ?? 0;
  const nowMs = given.nowMs ?? toMs;
  const report = computeAgentUsageBy({
    ranges: [{ beginMs: fromMs, endMs: toMs }],
    sessions,
    usage: [],
    catalog: buildContextCatalog({ signals, sessions, repos }),
    nowMs,
  });
  return {
    dayKey,
    fromMs,
    toMs,
    signals: signals.toSorted((a, b) => a.beginMs - b.beginMs),
    sources: [{ id: 'local', label: 'Dieser Rechner' }],
    sessions: sessions.map(({ subagentTokens, ...session }) => ({
      ...session,
      usageByModel: session.tokens,
      subagentUsageByModel: subagentTokens,
    })),
    dayContext: buildRangeContext({ signals, sessions, repos, fromMs, toMs }),
    includeFolders: [],
    remoteFolders: [],
    colours: { byContext: {} },
    recordingSetup: {
      windows: 'on',
      windowTitles: true,
      files: 'on',
      git: 'on',
      claude: 'on',
      codex: 'on',
      copilot: 'on',
      wifi: 'on',
      microphone: 'on',
      noteShortcut: 'CommandOrControl+Alt+N',
    },
    truncated: false,
    nowMs,
    agentUsage: {
      byContext: report(['context', 'agent']),
      byContextSession: report(['context', 'agent', 'session']),
      byAgent: report(['agent']),
    },
    version: `${signals.length} ${sessions.length}`,
    ...given,
  };
}
