import { type BlockOf, type DemoBlock, type DemoScenario, minutesOf, type WallSpan } from './format.js';
import type { Finding, Place } from './problems.js';

/** The blocks of which only one can run at a time. */
export const FOREGROUND_KINDS: ReadonlySet<DemoBlock['kind']> = new Set([
  'ide',
  'ssh',
  'browser',
  'mail',
  'chat',
  'meeting',
  'switching',
  'break',
]);

interface ForegroundBlock extends WallSpan {
  readonly index: number;
}

/** Where a day of the right shape cannot have happened: times that run backwards, leave their block or overlap. */
export function* timeFindings({ machine, wifi, blocks }: DemoScenario): Generator<Finding> {
  if (machine !== undefined) yield* backwards(machine, ['machine']);
  if (Array.isArray(wifi)) yield* wifi.flatMap((stay, i) => backwards(stay, ['wifi', i]));

  const foreground: ForegroundBlock[] = [];
  for (const [index, block] of blocks.entries()) {
    const place = ['blocks', index];
    if (block.kind === 'note') {
      if (block.to !== undefined) yield* backwards({ from: block.at, to: block.to }, place);
      continue;
    }
    const [reversed] = backwards(block, place);
    if (reversed !== undefined) {
      yield reversed;
      continue;
    }
    if (FOREGROUND_KINDS.has(block.kind)) foreground.push({ index, from: block.from, to: block.to });
    if (block.kind === 'ide' || block.kind === 'ssh') yield* gitFindings(block, place);
    if (block.kind === 'meeting') yield* meetingFindings(block, place);
    if (block.kind === 'agent') yield* agentFindings(block, place);
  }
  yield* overlaps(foreground);
}

function gitFindings(block: BlockOf<'ide' | 'ssh'>, place: Place): Finding[] {
  return (['commits', 'events'] as const).flatMap((list) =>
    block[list].flatMap(({ at }, j) => outside(block, at, [...place, list, j, 'at'])),
  );
}

function* meetingFindings(block: BlockOf<'meeting'>, place: Place): Generator<Finding> {
  const { microphone, plannedFrom: from, plannedTo: to } = block;
  if (microphone) yield* backwards(microphone, [...place, 'microphone']);
  if (from !== undefined && to !== undefined) yield* backwards({ from, to }, [...place, 'plannedTo']);
  else if (from !== to) yield [place, '"plannedFrom" and "plannedTo" go together'];
}

function* agentFindings(block: BlockOf<'agent'>, place: Place): Generator<Finding> {
  for (const [j, { at, until }] of block.prompts.entries()) {
    const prompt = [...place, 'prompts', j];
    const before = block.prompts[j - 1];
    yield* outside(block, at, [...prompt, 'at']);
    if (before !== undefined && minutesOf(at) <= minutesOf(before.at)) {
      yield [[...prompt, 'at'], 'prompts must be in time order, at least a minute apart'];
    }
    if (until === undefined) continue;
    yield* backwards({ from: at, to: until }, prompt);
    yield* outside(block, until, [...prompt, 'until']);
  }
  if (block.agent === 'claude-code' && block.title === undefined) {
    yield [[...place, 'title'], 'a Claude Code session needs a title'];
  }
  if (block.agent === 'codex' && block.subagentModel !== undefined) {
    yield [[...place, 'subagentModel'], 'only Claude Code sessions have subagents'];
  }
}

/** A day with any overlap has one between neighbours. */
function* overlaps(blocks: readonly ForegroundBlock[]): Generator<Finding> {
  const sorted = blocks.toSorted((a, b) => minutesOf(a.from) - minutesOf(b.from) || a.index - b.index);
  for (const [position, { index, from }] of sorted.entries()) {
    const before = sorted[position - 1];
    if (before === undefined || minutesOf(from) >= minutesOf(before.to)) continue;
    const rule = 'only one window can be in front at a time (an "agent" block may overlap anything)';
    yield [['blocks', index], `overlaps blocks[${before.index}]: ${rule}`];
  }
}

function backwards({ from, to }: WallSpan, place: Place): Finding[] {
  return minutesOf(to) > minutesOf(from) ? [] : [[place, `"to" (${to}) must be after "from" (${from})`]];
}

function outside({ from, to }: WallSpan, time: string, place: Place): Finding[] {
  const isInside = minutesOf(time) >= minutesOf(from) && minutesOf(time) <= minutesOf(to);
  return isInside ? [] : [[place, `${time} lies outside its block (${from}-${to})`]];
}
