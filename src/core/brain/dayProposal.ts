import { UNKNOWN_KEY } from '../../shared/booking/minuteLabels.js';
import { workPeriods } from '../../shared/booking/workPeriods.js';
import type { BrainCandidate } from '../../shared/brain/candidates.js';
import { type BrainCall, type BrainMessage, callFactsOf } from '../../shared/brain/messages.js';
import { parseBrainAnswer } from '../../shared/brain/proposalAnswer.js';
import { buildBrainMessages, isBookable } from '../../shared/brain/proposalPrompt.js';
import type { BrainCallFacts, BrainProposal } from '../../shared/bridge/assistant.js';
import { attributeDay, dayLabel, evidenceOf, type RecordedDay } from './recordedDay.js';

/** All that a proposal needs of its day: the rows can go while the model thinks. */
export interface BrainDayPrompt extends Pick<BrainProposal, 'cutAtMs' | 'digest' | 'periods'> {
  readonly dayStartMs: number;
  readonly dayEndMs: number;
  readonly candidates: readonly BrainCandidate[];
  readonly messages: readonly BrainMessage[];
  readonly presentMinutes: number;
}

export type BrainDayResult = Pick<BrainProposal, 'blocks' | 'problems'> & BrainCallFacts;

export function prepareBrainDay(recorded: RecordedDay, candidates: readonly BrainCandidate[]): BrainDayPrompt {
  const day = attributeDay(recorded);
  const { dayStartMs, dayEndMs, cutAtMs = dayEndMs } = day;
  const { minutes, digest } = evidenceOf(day);
  const periods = workPeriods(minutes, { gridOriginMs: dayStartMs }).filter(isBookable);
  return {
    dayStartMs,
    dayEndMs,
    ...(cutAtMs < dayEndMs && { cutAtMs: Math.max(cutAtMs, dayStartMs) }),
    candidates,
    messages: buildBrainMessages({ dayLabel: dayLabel(dayStartMs), dayStartMs, periods, digest, candidates }),
    digest,
    periods: periods.map(({ gridBeginMs, gridEndMs, presentMinutes }) => ({
      beginMs: gridBeginMs,
      endMs: gridEndMs,
      presentMinutes,
    })),
    presentMinutes: minutes.filter(({ present }) => present).length,
  };
}

export async function proposeBrainDay(prompt: BrainDayPrompt, call: BrainCall): Promise<BrainDayResult> {
  const reply = await call(prompt.messages);
  const { blocks, problems } = parseBrainAnswer(reply.content, prompt.candidates, prompt);
  const labels = new Map(prompt.candidates.map(({ key, label }) => [key, label]));
  labels.delete(UNKNOWN_KEY);
  return {
    blocks: blocks.map(({ beginMs, endMs, key, description, confidence, why }) => ({
      beginMs,
      endMs,
      target: labels.get(key) ?? null,
      description,
      confidence,
      why,
    })),
    problems,
    ...callFactsOf(reply),
  };
}
