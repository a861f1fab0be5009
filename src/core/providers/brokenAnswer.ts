const QUOTED_LENGTH = 80;

/** The failure of a helper program whose answer cannot be used. The answer itself may hold what the user was doing. */
export function brokenAnswer(
  helper: string,
  problem: 'unreadable answer' | 'unexpected answer',
  answer: string,
): Error {
  return new Error(`${helper}: ${problem} "${answer.trim().slice(0, QUOTED_LENGTH)}"`);
}

/** A failure's text without the answer it quotes, for readers other than the user. */
export function withoutQuotedAnswer(text: string): string {
  return text.replace(/(: un(?:readable|expected) answer) "[\s\S]*$/, '$1');
}
