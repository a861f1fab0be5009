import { computeAgentUsageBy } from '../../src/core/usage/agentUsage.js';
import type { AgentUsageSource } from '../../src/core/usage/usageSources.js';
import type { AgentUsageReport } from '../../src/shared/agents/usage.js';
import { buildContextCatalog } from '../../src/shared/attribution/contextCatalog.js';
import type { UiAgentSession, UiDay } from '../../src/shared/bridge/day.js';
import type { AgentUsageRequest } from '../../src/shared/bridge/trackerApi.js';
import type { SignalData, SignalType, StoredSignal } from '../../src/shared/model/signals.js';
import { at } from './at.js';
import { FULL_DAY_REPOS, fullDay } from './fullDay.js';

const MODELS = { 'claude-code': 'claude-opus-5', codex: 'gpt-5.5', copilot: 'unheard-of' };
const LONG_TITLE = 'Re: Re: Angebot für die Umstellung der Abrechnung auf das neue Rundungsverfahren ab Januar';

/** The full day with what only the right panel shows: scans, tokens, deep folders, kinds of change and many titles. */
export function panelDay(dayKey: string, until = '18:40'): UiDay {
  const day = fullDay(dayKey, until);
  const added: StoredSignal[] = [];
  const add = (type: SignalType, time: string, minutes: number | null, data: SignalData) => {
    const beginMs = day.fromMs + at(time);
    const endMs = minutes === null ? null : beginMs + at(`0:${minutes}`);
    added.push({ id: `p${added.length}`, type, beginMs, endMs, data });
  };
  for (let n = 0; n < 12; n += 1) {
    const neighbours = Array.from({ length: n }, (_, i) => ({ SSID: `Nachbar ${i + 1}`, signal: 60 - 4 * i }));
    add('wifi.scan', `11:${10 * n + 5}`, null, { networks: [{ SSID: 'Office', signal: 80 }, ...neighbours] });
    add('window.active', `18:${22 + n}`, 1, { ProcessName: 'Thunderbird', WindowTitle: `${n + 1} ${LONG_TITLE}` });
    add('file.changed', `9:${11 * n}`, 0, {
      FilePath: `/home/mara/work/billing/test/${['unit', 'export/csv', 'export/pdf'][n % 3]}/case${n % 5}.test.ts`,
      count: 3,
      kinds: { create: n % 2, update: 2, delete: 1 - (n % 2) },
    });
  }
  const sessions = day.sessions.map((session) => ({ ...session, firstPrompt: `Please look at ticket ${session.id}` }));
  const signals = [...day.signals, ...added.filter(({ beginMs }) => beginMs <= day.nowMs)];
  const whole = { ...day, sessions, signals: signals.sort((a, b) => a.beginMs - b.beginMs) };
  const ranges = [{ fromMs: day.fromMs, toMs: day.toMs }];
  const workspace = day.dayContext.contexts.find(({ kind }) => kind === 'workspace')?.key ?? null;
  return {
    ...whole,
    notes: (day.notes ?? []).map((note) => (note.id === 'n1' ? { ...note, workspace } : note)),
    agentUsage: {
      byContext: usageOf(whole, { ranges, groupBy: ['context', 'agent'] }),
      byContextSession: usageOf(whole, { ranges, groupBy: ['context', 'agent', 'session'] }),
      byAgent: usageOf(whole, { ranges, groupBy: ['agent'] }),
    },
  };
}

/** What the main process answers about the agents of that day. */
export function usageOf({ signals, sessions, nowMs }: UiDay, { ranges, groupBy }: AgentUsageRequest): AgentUsageReport {
  return computeAgentUsageBy({
    ranges: ranges.map(({ fromMs, toMs }) => ({ beginMs: fromMs, endMs: toMs })),
    sessions,
    usage: sessions.map(tokensOf),
    catalog: buildContextCatalog({ signals, sessions, repos: FULL_DAY_REPOS }),
    subscriptions: [{ agent: 'codex', label: 'Plus', monthlyUsd: 2 }],
    nowMs,
  })(groupBy);
}

function tokensOf({ id, source = 'local', agent, project, prompts }: UiAgentSession): AgentUsageSource {
  return {
    sourceId: source,
    sessionId: id,
    agent,
    project,
    usage(fromMs, toMs) {
      const n = 1000 * prompts.filter((prompt) => prompt >= fromMs && prompt < toMs).length;
      const totals = { input: 40 * n, output: 18 * n, cacheRead: 900 * n, cacheCreation5m: 50 * n, cacheCreation1h: 0 };
      return { [MODELS[agent]]: totals };
    },
  };
}
