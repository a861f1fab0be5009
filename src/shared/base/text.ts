/** The start of a text, never ending in half a character. */
export function shorten(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  const splitsPair = /[\uD800-\uDBFF]/.test(text.charAt(maxLength - 1));
  const start = text.slice(0, splitsPair ? maxLength - 1 : maxLength);
  // A slice keeps the whole text alive, which may be megabytes; a title lives as long as the program.
  return start.split('').join('');
}

/** The text without the given characters at its end. A pattern such as `/\/+$/` takes quadratic time for this. */
export function trimEndOf(text: string, characters: string): string {
  let end = text.length;
  while (end > 0 && characters.includes(text.charAt(end - 1))) end--;
  return text.slice(0, end);
}

/** The message of whatever was thrown. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
