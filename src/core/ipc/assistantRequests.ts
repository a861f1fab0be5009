import { MAX_ASK_DAYS, MAX_QUESTION_CHARS } from '../../shared/brain/limits.js';
import type { BilingualText } from '../../shared/i18n/texts.js';
import { invalid, type ValidationResult, valid } from '../../shared/model/validation.js';
import { askPeriod } from '../brain/question.js';
import { fieldOf } from './payload.js';
import { validateDayKey } from './rangeRequests.js';

export interface QuestionRequest {
  readonly question: string;
  readonly fromDayKey: string;
  readonly toDayKey: string;
  /** The local midnight of each day. */
  readonly dayStarts: readonly number[];
}

/** A free question about some days, which may come in either order. */
export function validateQuestion(payload: unknown): ValidationResult<QuestionRequest> {
  const text = fieldOf(payload, 'question');
  const question = typeof text === 'string' ? text.trim() : '';
  if (question === '' || question.length > MAX_QUESTION_CHARS) {
    return invalid('question', { de: 'Bitte eine Frage eingeben.', en: 'Please enter a question.' });
  }
  const first = validateDayKey(fieldOf(payload, 'fromDayKey'));
  const last = validateDayKey(fieldOf(payload, 'toDayKey'));
  if (!first.ok || !last.ok) return invalid('period', NO_PERIOD);
  const [fromDayKey, toDayKey] = first.value < last.value ? [first.value, last.value] : [last.value, first.value];
  const dayStarts = askPeriod(fromDayKey, toDayKey);
  if (dayStarts === 'invalid') return invalid('period', NO_PERIOD);
  return dayStarts === 'too-long'
    ? invalid('period', {
        de: `Der Zeitraum darf höchstens ${MAX_ASK_DAYS} Tage umfassen.`,
        en: `The period may cover at most ${MAX_ASK_DAYS} days.`,
      })
    : valid({ question, fromDayKey, toDayKey, dayStarts });
}

const NO_PERIOD: BilingualText = { de: 'Kein gültiger Zeitraum.', en: 'Not a valid period.' };
