import type { WorkPeriod } from '../booking/workPeriods.js';
import { BRAIN_UNKNOWN_ID, type BrainCandidate } from './candidates.js';
import { dayClock } from './dayClock.js';
import { BRAIN_GRID_MINUTES } from './digest.js';
import type { BrainMessage } from './messages.js';

const SYSTEM_PROMPT = `You turn one workday of recorded activity into time bookings for a time tracking system.
Answer with one JSON object and nothing else:
{"blocks":[{"start":"HH:MM","end":"HH:MM","candidate":"c1","description":"...","confidence":0.8,"why":["..."]}]}
Rules:
- "candidate" is the id of one of the listed candidates, or "${BRAIN_UNKNOWN_ID}" when none fits. Never invent an id.
- Times are local, on the ${BRAIN_GRID_MINUTES}-minute raster, inside the work periods; blocks do not overlap; leave breaks out.
- One block per stretch of the same work; a short interruption does not need a block of its own.
- "description" is the booking text: short and concrete, in the language and style of the candidate's examples;
  name the tickets and topics the evidence shows; never invent work the evidence does not show.
- "confidence" is 0..1; "why" names up to three pieces of evidence that decided the block.`;

export interface ProposalPromptInput {
  readonly dayLabel: string;
  readonly dayStartMs: number;
  readonly periods: readonly WorkPeriod[];
  readonly digest: readonly string[];
  readonly candidates: readonly BrainCandidate[];
}

export function buildBrainMessages(input: ProposalPromptInput): BrainMessage[] {
  const clock = (atMs: number) => dayClock(atMs, input.dayStartMs);
  const periods = input.periods
    .filter(isBookable)
    .map((period) => `${clock(period.gridBeginMs)}-${clock(period.gridEndMs)} (${period.presentMinutes} min present)`);
  const lines = [
    `Day: ${input.dayLabel}`,
    '',
    'Work periods:',
    periods.join('\n') || '(none)',
    '',
    'Evidence per stretch (strongest first; [repository], [workspace], [ticket], [title] of an agent session or meeting):',
    input.digest.join('\n') || '(none)',
    '',
    'Candidates:',
    ...input.candidates.map(candidateLine),
  ];
  return [
    { role: 'system', content: SYSTEM_PROMPT },
    { role: 'user', content: lines.join('\n') },
  ];
}

/** A short period may cover no cell of the raster. */
export function isBookable({ gridBeginMs, gridEndMs }: WorkPeriod): boolean {
  return gridEndMs > gridBeginMs;
}

function candidateLine({ id, label, examples }: BrainCandidate): string {
  const quoted = examples.map((example) => `"${example}"`).join('; ');
  return `${id}: ${label}${quoted && ` - examples: ${quoted}`}`;
}
