import { setTimeout as wait } from 'node:timers/promises';
import type {
  BrainAnswer,
  BrainProblem,
  BrainProposal,
  BrainResult,
  BrainSettingsView,
} from '../../src/shared/bridge/assistant.js';
import { dayKeyToStartMs } from '../../src/shared/i18n/formatters.js';
import { span } from '../support/at.js';
import { NO_MODEL } from '../support/trackerAnswers.js';

export const WITH_MODEL: BrainSettingsView = { ...NO_MODEL, model: 'large-2', hasKey: true };

const CALL = { model: 'large-2', durationMs: 3_200, promptTokens: 4_210, completionTokens: 312 };

const ANSWER = `## Am Nachmittag
Du hast vor allem an **billing** gearbeitet:
- 12:41–15:03 Rundung der Rechnungen in \`src/invoices/export/rounding-of-partial-amounts.ts\`
- 15:18–16:30 *checkout*, mit zwei Agenten
- 16:30–16:48 ein Call in Slack

Dazu kamen drei Commits.`;

export function answerTo(payload: unknown, answer = ANSWER): BrainResult<BrainAnswer> {
  const asked = payload as Pick<BrainAnswer, 'question' | 'fromDayKey' | 'toDayKey'>;
  const facts = `## ${asked.fromDayKey}\nActive at the computer: 9 h 32 min, from 07:52 to 18:22.`;
  return { ok: true, value: { ...asked, ...CALL, facts, answer } };
}

export function proposalFor(payload: unknown): BrainResult<BrainProposal> {
  const { dayKey } = payload as { dayKey: string };
  const onDay = (times: string) => {
    const dayStartMs = dayKeyToStartMs(dayKey) ?? 0;
    return { beginMs: dayStartMs + span(times).beginMs, endMs: dayStartMs + span(times).endMs };
  };
  const why = ['billing [repository]', '#4711 [ticket]', '"rounding of partial amounts in the export" [title]'];
  const blocks = [
    { ...onDay('08:00-09:30'), target: 'billing', description: 'Rundung im Export (#4711)', confidence: 0.834, why },
    { ...onDay('09:30-10:00'), target: 'Weekly Billing', description: 'Wochenrunde', confidence: 0.95, why: [] },
    { ...onDay('10:00-12:00'), target: null, description: 'Mails; Recherche', confidence: 0.4, why: ['Web'] },
  ];
  const value = {
    ...CALL,
    dayKey,
    blocks,
    problems: ['block 4: ends before it starts'],
    candidates: 2,
    periods: [{ ...onDay('08:00-12:00'), presentMinutes: 236 }],
    digest: ['08:00-09:30 present 90 min: billing [repository]', '', 'Ziele: billing, Weekly Billing'],
  };
  return { ok: true, value };
}

interface HeldRequest {
  readonly payload: unknown;
  /** With a problem it fails, and the problem is its message as well. */
  readonly end: (problem?: BrainProblem) => void;
}

/** Requests to the assistant that stay out until a test ends them. */
export class HeldRequests {
  readonly waiting: HeldRequest[] = [];

  holding<Value>(answer: (payload: unknown) => BrainResult<Value>) {
    return async (payload: unknown): Promise<BrainResult<Value>> => {
      const problem = await new Promise<BrainProblem | undefined>((end) => this.waiting.push({ payload, end }));
      return problem ? { ok: false, message: problem, problem } : answer(payload);
    };
  }

  async next(): Promise<HeldRequest> {
    for (const latest = performance.now() + 30_000; performance.now() < latest; await wait(5)) {
      const request = this.waiting.shift();
      if (request) return request;
    }
    throw new Error('the page asked nothing');
  }
}
