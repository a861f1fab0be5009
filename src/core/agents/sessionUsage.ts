import {
  emptyModelTotals,
  type ModelTotals,
  type SessionRangeUsage,
  type SessionState,
} from '../../shared/agents/session.js';
import { firstIndexWhere } from '../../shared/attribution/bisect.js';
import { deepFreeze } from '../../shared/model/deepFreeze.js';
import { addAllTotals, addTotals } from './modelTotals.js';
import { usageHourKeyToMs, usageHourStartMs } from './usageHours.js';

interface UsageEntry {
  readonly startMs: number;
  readonly main: ModelTotals;
  readonly subagent: ModelTotals;
}

export type SessionUsageLookup = (fromMs: number, toMs: number) => SessionRangeUsage;

/**
 * Answers the token usage of a session inside a range, as the state stood at the time of this call. A UTC hour belongs
 * to the range in which it starts, for folded and pending responses alike, so that a day keeps its numbers when
 * responses are folded.
 */
export function sessionUsageIndex(state: Readonly<SessionState>): SessionUsageLookup {
  const known = indexes.get(state);
  if (known !== undefined) return known;
  const entries = entriesOf(state).sort((a, b) => a.startMs - b.startMs);
  const indexFrom = (fromMs: number) =>
    firstIndexWhere(entries.length, (index) => (entries[index]?.startMs ?? fromMs) >= fromMs);
  const lookup: SessionUsageLookup = (fromMs, toMs) => {
    const inRange = entries.slice(indexFrom(fromMs), indexFrom(toMs));
    return inRange.length === 0 ? NO_USAGE : usageOf(inRange);
  };
  if (Object.isFrozen(state)) indexes.set(state, lookup);
  return lookup;
}

/** Of frozen states, which can never say anything else. Every report asks for all of them. */
const indexes = new WeakMap<Readonly<SessionState>, SessionUsageLookup>();

const NO_USAGE: SessionRangeUsage = deepFreeze(usageOf([]));

function entriesOf(state: Readonly<SessionState>): UsageEntry[] {
  const entries: UsageEntry[] = [];
  for (const [key, { main, subagent }] of Object.entries(state.usageByHour)) {
    const startMs = usageHourKeyToMs(key);
    if (startMs !== null) entries.push({ startMs, main, subagent });
  }
  const pendingByHour = new Map<number, UsageEntry>();
  for (const usage of Object.values(state.usageByMessageId)) {
    const startMs = usageHourStartMs(usage.atMs);
    let entry = pendingByHour.get(startMs);
    if (entry === undefined) {
      entry = { startMs, main: emptyModelTotals(), subagent: emptyModelTotals() };
      pendingByHour.set(startMs, entry);
    }
    addTotals(usage.sidechain ? entry.subagent : entry.main, usage.model, usage);
  }
  return [...entries, ...pendingByHour.values()];
}

function usageOf(entries: readonly UsageEntry[]): SessionRangeUsage {
  const byModel = emptyModelTotals();
  const subagentByModel = emptyModelTotals();
  for (const { main, subagent } of entries) {
    addAllTotals(byModel, main);
    addAllTotals(byModel, subagent);
    addAllTotals(subagentByModel, subagent);
  }
  return { byModel, subagentByModel };
}
