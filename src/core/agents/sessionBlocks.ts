import { isDeepStrictEqual } from 'node:util';
import type { AgentSession } from '../../shared/agents/session.js';
import { type AgentBlockData, LOCAL_SOURCE, type StoredSignal } from '../../shared/model/signals.js';
import { agentBlockId } from '../model/signalIds.js';
import type { SignalStore } from '../store/contract.js';
import type { AgentOptions } from './agentOptions.js';

/** Makes the stored rows of a session those of its blocks. Blocks join when the gap is raised or a late line fills it. */
export function storeSessionBlocks(
  store: SignalStore,
  session: AgentSession,
  options: Pick<AgentOptions, 'titles'>,
): void {
  const stored = new Map(storedBlocksOf(store, session).map((row) => [row.id, row]));
  const rows = sessionBlockSignals(session, options);
  store.upsertMany(rows.filter((row) => !isDeepStrictEqual(row, stored.get(row.id))));
  for (const { id } of rows) stored.delete(id);
  if (stored.size > 0) store.deleteIds([...stored.keys()]);
}

export function deleteSessionBlocks(store: SignalStore, session: AgentSession): void {
  store.deleteIds(storedBlocksOf(store, session).map(({ id }) => id));
}

function storedBlocksOf(store: SignalStore, { agent, id, blocks }: AgentSession): StoredSignal[] {
  const [first, last] = [blocks.at(0), blocks.at(-1)];
  if (!first || !last) return [];
  return store
    .queryRange({ fromMs: first.beginMs, toMs: storedEndMs(last), types: ['agent.block'], source: LOCAL_SOURCE })
    .filter((row) => row.data['sessionId'] === id && row.id === agentBlockId(agent, id, row.beginMs));
}

/** The `agent.block` rows of a session. A block keeps its row while it grows. */
export function sessionBlockSignals(session: AgentSession, options: Pick<AgentOptions, 'titles'>): StoredSignal[] {
  return session.blocks.map((block) => {
    const data: AgentBlockData = {
      agent: session.agent,
      sessionId: session.id,
      project: session.project,
      promptCount: block.promptCount,
      ...(session.title !== '' && options.titles !== 'workspaceOnly' ? { title: session.title } : {}),
    };
    return {
      id: agentBlockId(session.agent, session.id, block.beginMs),
      type: 'agent.block',
      beginMs: block.beginMs,
      endMs: storedEndMs(block),
      data,
    };
  });
}

/** A block of one message has no length, and no range would ever select its row. */
export function storedEndMs(block: { readonly beginMs: number; readonly endMs: number }): number {
  return Math.max(block.endMs, block.beginMs + 1);
}
