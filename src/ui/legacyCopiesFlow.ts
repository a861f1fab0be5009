import type { LegacyCopiesAnswer } from '../shared/bridge/data.js';
import { errorText } from './shared/errorText.js';

/** Moves one copy after the other and stops at the first failure. Answers what is left. */
export async function trashCopiesInTurn(
  copies: readonly string[],
  trashOne: (copy: string) => Promise<LegacyCopiesAnswer>,
): Promise<LegacyCopiesAnswer> {
  let answer: LegacyCopiesAnswer = { copies, error: '' };
  for (const copy of copies) {
    try {
      answer = await trashOne(copy);
    } catch (error) {
      return { copies: answer.copies, error: errorText(error) };
    }
    if (answer.error !== '') break;
  }
  return answer;
}
