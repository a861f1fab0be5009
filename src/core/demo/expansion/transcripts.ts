import { MINUTE_MS } from '../../../shared/base/time.js';
import { localTime } from '../calendar.js';
import type { BlockOf } from '../data/format.js';
import { drawBelow, makeRandom, type Random, stableUuid } from '../random.js';

/** How long an agent works on a prompt without `until`. */
export const DEFAULT_TURN_MINUTES = 4;
export const DEFAULT_TOKENS = { input: 400, output: 1100, cacheRead: 42_000, cacheWrite: 2800 } as const;
export const SUBAGENT_TOKENS = { input: 1600, output: 600, cacheRead: 9000, cacheWrite: 0 } as const;

const SUBAGENT_DELAY_MS = 20_000;

type AgentBlock = BlockOf<'agent'>;
type Tokens = NonNullable<AgentBlock['tokens']>;

export interface DemoTurn {
  readonly promptMs: number;
  readonly text: string;
  /** When the model answered, in order. */
  readonly responses: readonly [number, ...number[]];
}

/** A line as the agent would have written it. None ever reaches a file. */
export interface TranscriptLine {
  /** Null for a title. */
  readonly atMs: number | null;
  /** It stands in the file of a subagent. */
  readonly sidechain: boolean;
  readonly text: string;
}

export interface TranscriptOptions {
  readonly date: string;
  readonly cwd: string;
  readonly seed: string;
}

export function sessionIdOf(seed: string): string {
  return stableUuid(`${seed}/session`);
}

export function buildTurns({ prompts, to }: AgentBlock, date: string, random: Random): DemoTurn[] {
  return prompts.map(({ at, text, until }, index) => {
    const promptMs = localTime(date, at, drawBelow(random, 50));
    const next = prompts[index + 1];
    const limitMs = Math.min(
      localTime(date, to),
      next === undefined ? Number.POSITIVE_INFINITY : localTime(date, next.at, -5),
      until === undefined ? promptMs + DEFAULT_TURN_MINUTES * MINUTE_MS : localTime(date, until),
    );
    const times: number[] = [];
    let atMs = promptMs + 8000 + drawBelow(random, 20_000);
    for (; atMs <= limitMs; atMs += 40_000 + drawBelow(random, 60_000)) times.push(atMs);
    // Also a prompt that leaves no time gets its answer.
    const [first = Math.min(promptMs + 5000, Math.max(promptMs + 1000, limitMs)), ...others] = times;
    return { promptMs, text, responses: [first, ...others] };
  });
}

export function claudeLines(block: AgentBlock, { date, cwd, seed }: TranscriptOptions): TranscriptLine[] {
  const { title, model, subagentModel, tokens = DEFAULT_TOKENS } = block;
  const random = makeRandom(`${seed}/claude`);
  const sessionId = sessionIdOf(seed);
  const shared = { sessionId, cwd, version: '2.1.0', gitBranch: 'main', userType: 'external' };
  const lines: TranscriptLine[] = [];
  let lastUuid: string | null = null;

  const add = (type: 'user' | 'assistant', atMs: number, message: object, isSidechain = false) => {
    const uuid = stableUuid(`${seed}/line/${lines.length}`);
    const parentUuid = isSidechain ? null : lastUuid;
    const record = { ...shared, type, uuid, parentUuid, isSidechain, timestamp: new Date(atMs), message };
    lines.push({ atMs, sidechain: isSidechain, text: JSON.stringify(record) });
    if (!isSidechain) lastUuid = uuid;
  };
  for (const [turn, { promptMs, text, responses }] of buildTurns(block, date, random).entries()) {
    add('user', promptMs, { role: 'user', content: text });
    for (const [index, atMs] of responses.entries()) {
      const id = messageId('msg_demo_', `${seed}/msg/${turn}/${index}`);
      add('assistant', atMs, claudeResponse(id, model, claudeUsage(tokens, random)));
    }
    if (subagentModel === undefined || turn % 3 !== 2) continue;
    const id = messageId('msg_demo_sub_', `${seed}/sub/${turn}`);
    const usage = { ...uncachedUsage(SUBAGENT_TOKENS, random), cache_creation_input_tokens: 0 };
    add('assistant', responses[0] + SUBAGENT_DELAY_MS, claudeResponse(id, subagentModel, usage), true);
  }

  if (title === undefined) return lines;
  const text = JSON.stringify({ type: 'custom-title', customTitle: title, sessionId });
  return [{ atMs: null, sidechain: false, text }, ...lines];
}

function messageId(prefix: string, seed: string): string {
  return prefix + stableUuid(seed).replaceAll('-', '');
}

function claudeResponse(id: string, model: string, usage: object) {
  return { id, role: 'assistant', model, content: [{ type: 'text', text: '…' }], usage };
}

function claudeUsage(tokens: Tokens, random: Random) {
  return {
    ...uncachedUsage(tokens, random),
    cache_creation_input_tokens: wobble(tokens.cacheWrite, random),
    cache_creation: { ephemeral_5m_input_tokens: wobble(tokens.cacheWrite, random), ephemeral_1h_input_tokens: 0 },
  };
}

/** The counts of a response without what it wrote into the cache. */
function uncachedUsage({ input, output, cacheRead }: Tokens, random: Random) {
  return {
    input_tokens: wobble(input, random),
    output_tokens: wobble(output, random),
    cache_read_input_tokens: wobble(cacheRead, random),
  };
}

export function codexLines(block: AgentBlock, { date, cwd, seed }: TranscriptOptions): TranscriptLine[] {
  const { model, tokens = DEFAULT_TOKENS } = block;
  const random = makeRandom(`${seed}/codex`);
  const lines: TranscriptLine[] = [];
  const add = (atMs: number, type: string, payload: object) =>
    lines.push({ atMs, sidechain: false, text: JSON.stringify({ timestamp: new Date(atMs), type, payload }) });

  for (const [turn, { promptMs, text, responses }] of buildTurns(block, date, random).entries()) {
    if (turn === 0) {
      add(promptMs - 2000, 'session_meta', { id: sessionIdOf(seed), cwd, originator: 'codex_cli_rs', source: 'cli' });
    }
    const openingMs = promptMs - 1000;
    const injected = [{ type: 'input_text', text: '# AGENTS.md' }];
    add(openingMs, 'event_msg', { type: 'task_started' });
    add(openingMs, 'turn_context', { cwd, model });
    add(openingMs, 'response_item', { type: 'message', role: 'user', content: injected });
    const item = { type: 'UserMessage', content: [{ type: 'text', text }] };
    add(promptMs, 'event_msg', { type: 'item_completed', item });

    for (const [index, atMs] of responses.entries()) {
      const isLast = index === responses.length - 1;
      const response = isLast ? { type: 'message', role: 'assistant' } : { type: 'function_call', name: 'shell' };
      add(atMs, 'response_item', response);
      if (isLast || index % 3 === 0) {
        add(atMs, 'token_usage_record', {
          response_id: `resp-demo-${turn}-${index}`,
          usage: codexUsage(tokens, random),
        });
      }
      if (isLast) add(atMs, 'event_msg', { type: 'task_complete' });
    }
  }
  return lines;
}

/** Codex counts what came from the cache among its input. */
function codexUsage({ input, output, cacheRead }: Tokens, random: Random) {
  const allInput = wobble(input + cacheRead, random);
  return {
    input_tokens: allInput,
    cached_input_tokens: Math.min(allInput, wobble(cacheRead, random)),
    output_tokens: wobble(output, random),
  };
}

function wobble(count: number, random: Random): number {
  return Math.round(count * (0.7 + random() * 0.6));
}
