import { dayCount } from '../../shared/analytics/aggregate/dayKeys.js';
import type { BilingualText } from '../../shared/i18n/texts.js';
import { invalid, type ValidationResult, valid } from '../../shared/model/validation.js';
import { fieldOf } from './payload.js';
import { validateDayKey } from './rangeRequests.js';

const MAX_QUESTION_LENGTH = 2_000;
const MAX_QUESTION_DAYS = 31;

export interface QuestionRequest {
  readonly question: string;
  readonly fromDayKey: string;
  readonly toDayKey: string;
}

/** A free question about some days, which may come in either order. */
export function validateQuestion(payload: unknown): ValidationResult<QuestionRequest> {
  const text = fieldOf(payload, 'question');
  const question = typeof text === 'string' ? text.trim() : '';
  if (question === '' || question.length > MAX_QUESTION_LENGTH) {
    return invalid('question', { de: 'Bitte eine Frage eingeben.', en: 'Please enter a question.' });
  }
  const first = validateDayKey(fieldOf(payload, 'fromDayKey'));
  const last = validateDayKey(fieldOf(payload, 'toDayKey'));
  if (!first.ok || !last.ok) return invalid('period', NO_PERIOD);
  const [fromDayKey, toDayKey] = first.value < last.value ? [first.value, last.value] : [last.value, first.value];
  return dayCount(fromDayKey, toDayKey) > MAX_QUESTION_DAYS
    ? invalid('period', {
        de: `Der Zeitraum darf höchstens ${MAX_QUESTION_DAYS} Tage umfassen.`,
        en: `The period may cover at most ${MAX_QUESTION_DAYS} days.`,
      })
    : valid({ question, fromDayKey, toDayKey });
}

const NO_PERIOD: BilingualText = { de: 'Kein gültiger Zeitraum.', en: 'Not a valid period.' };
