import type { BrainAnswer } from '../../../shared/bridge/assistant.js';
import { formatDayLong } from '../../../shared/i18n/formatters.js';
import { type BrainFailure, brainFailureOf, elapsedText } from './requestPieces.js';

const MAX_KEPT_ANSWERS = 5;

export interface AskPeriod {
  readonly fromDayKey: string;
  readonly toDayKey: string;
}

export interface KeptAnswer {
  readonly periodKey: string;
  readonly question: string;
  /** Markdown, as received. */
  readonly text: string;
  readonly facts: string;
  /** Day, model and duration. */
  readonly meta: string;
}

export interface AskFailure extends BrainFailure {
  readonly periodKey: string;
  readonly question: string;
}

export interface QuestionOut {
  readonly question: string;
  readonly sinceMs: number;
}

/** The questions and answers of one area. They outlive its boxes: an answer may take minutes. */
export class AskSession {
  /** What is being typed: one text for all periods. */
  question = '';
  #answers: readonly KeptAnswer[] = [];
  #failure: AskFailure | null = null;
  readonly #out = new Map<string, QuestionOut>();
  readonly #onChange: () => void;

  constructor(onChange: () => void) {
    this.#onChange = onChange;
  }

  /** The newest answer comes first. */
  stateOf(period: AskPeriod) {
    const periodKey = periodKeyOf(period);
    return {
      out: this.#out.get(periodKey) ?? null,
      failure: this.#failure?.periodKey === periodKey ? this.#failure : null,
      answers: this.#answers.filter((answer) => answer.periodKey === periodKey),
    };
  }

  /** `model` is named where the answer names none. */
  async ask(question: string, period: AskPeriod, model: string): Promise<void> {
    const periodKey = periodKeyOf(period);
    const out = { question, sinceMs: Date.now() };
    this.#out.set(periodKey, out);
    this.#onChange();
    const outcome = await tracker
      .askBrain(question, period.fromDayKey, period.toDayKey)
      .catch((error) => ({ ok: false as const, ...brainFailureOf(error) }));
    if (this.#out.get(periodKey) !== out) return;
    if (outcome.ok) {
      const { answer: text, facts } = outcome.value;
      const kept = { periodKey, question, text, facts, meta: metaOf(outcome.value, model) };
      this.#answers = [kept, ...this.#answers].slice(0, MAX_KEPT_ANSWERS);
    }
    this.#failure = outcome.ok ? null : { periodKey, question, message: outcome.message, problem: outcome.problem };
    this.#out.delete(periodKey);
    this.#onChange();
  }

  /** Drops the answers, also those that are still to come. */
  forget(): void {
    this.#answers = [];
    this.#out.clear();
    this.#onChange();
  }
}

export function periodKeyOf({ fromDayKey, toDayKey }: AskPeriod): string {
  return `${fromDayKey}..${toDayKey}`;
}

export function periodText({ fromDayKey, toDayKey }: AskPeriod): string {
  return [...new Set([fromDayKey, toDayKey])].map(formatDayLong).join(' – ');
}

function metaOf(answer: BrainAnswer, model: string): string {
  const seconds = Math.max(1, Math.round(answer.durationMs / 1_000));
  return [periodText(answer), answer.model ?? model, elapsedText(seconds)].join(' · ');
}
