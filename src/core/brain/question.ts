import { setImmediate as nextTurn } from 'node:timers/promises';
import { localDayStarts } from '../../shared/attribution/localDays.js';
import { BrainError, cancelledText } from '../../shared/brain/errors.js';
import { FULL_DETAIL_DAYS, MAX_ASK_DAYS } from '../../shared/brain/limits.js';
import { type BrainCall, type BrainMessage, callFactsOf, withoutThinking } from '../../shared/brain/messages.js';
import type { BrainCallFacts } from '../../shared/bridge/assistant.js';
import { dayKeysToRange } from '../../shared/i18n/formatters.js';
import { dayFacts } from './dayFacts.js';
import type { RecordedDay } from './recordedDay.js';

export const MAX_FACTS_CHARS = 60_000;

const SYSTEM_PROMPT = `You answer questions about the user's own recorded work: the signals a time tracker on their computer collected.
Use only the facts given. If they do not answer the question, say so plainly instead of guessing.
Times are local. Answer in the language of the question, short and concrete; use lists where they help.`;

/** The local midnights of the days between two day keys, which may come in either order. */
export function askPeriod(oneKey: string, otherKey: string): number[] | 'invalid' | 'too-long' {
  const range = oneKey < otherKey ? dayKeysToRange(oneKey, otherKey) : dayKeysToRange(otherKey, oneKey);
  const days = range === null ? [] : localDayStarts(range.fromMs, range.toMs, MAX_ASK_DAYS + 1);
  if (days.length === 0) return 'invalid';
  return days.length > MAX_ASK_DAYS ? 'too-long' : days;
}

/** Reads, condenses and drops one day at a time, so that the recording goes on meanwhile. */
export async function rangeFacts(
  dayStarts: readonly number[],
  readDay: (dayStartMs: number) => Promise<RecordedDay>,
  signal?: AbortSignal,
): Promise<string> {
  const isBrief = dayStarts.length > FULL_DETAIL_DAYS;
  const texts: string[] = [];
  let length = 0;
  for (const dayStartMs of dayStarts) {
    await nextTurn();
    if (signal?.aborted) throw new BrainError(cancelledText(), 'cancelled');
    const day = await readDay(dayStartMs);
    await nextTurn();
    const text = (await dayFacts(day, isBrief)).join('\n');
    length += text.length;
    if (length > MAX_FACTS_CHARS) {
      texts.push(`(The facts of ${dayStarts.length - texts.length} more days were left out: too long.)`);
      break;
    }
    texts.push(text);
  }
  return texts.join('\n\n');
}

export function askMessages(question: string, facts: string): BrainMessage[] {
  return [
    { role: 'system', content: SYSTEM_PROMPT },
    { role: 'user', content: `Facts:\n${facts}\n\nQuestion: ${question}` },
  ];
}

export async function askBrain(
  question: string,
  facts: string,
  ask: BrainCall,
): Promise<BrainCallFacts & { readonly answer: string }> {
  const reply = await ask(askMessages(question, facts));
  return { answer: withoutThinking(reply.content).trim(), ...callFactsOf(reply) };
}
