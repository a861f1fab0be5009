/** The most that is recorded of a title or a subject, and that is read of one for its words. Nobody reads more. */
export const MAX_TITLE_LENGTH = 1000;

/** The start of a text, never ending in half a character. */
export function shorten(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  const splitsPair = /[\uD800-\uDBFF]/.test(text.charAt(maxLength - 1));
  return detached(text.slice(0, splitsPair ? maxLength - 1 : maxLength));
}

/** The start and the end of a text that is too long, with an ellipsis between them. */
export function abridge(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  const endLength = Math.floor(maxLength / 4);
  const end = text.slice(text.length - endLength).replace(/^[\uDC00-\uDFFF]/, '');
  return `${shorten(text, maxLength - endLength - 1)}…${detached(end)}`;
}

/** A slice keeps the whole text alive, which may be megabytes; a title lives as long as the program. */
export function detached(slice: string): string {
  // Newer engines hand a text by itself back as it is.
  return structuredClone({ slice }).slice;
}

/** Every run of white space as one blank, and none at the ends. */
export function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

/** One line that ends in "…" where it was cut. */
export function clipLine(text: string, maxLength: number): string {
  const line = oneLine(text);
  return line.length > maxLength ? `${shorten(line, maxLength - 1)}…` : line;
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

/** The name of a file or folder for a message. Only its quotes tell the log where one with blanks ends. */
export function inQuotes(name: string): string {
  return `"${name.replaceAll('"', "'").replace(/[\r\n]/g, ' ')}"`;
}

/** The first line that says something. */
export function firstLine(text: string): string {
  return text.trim().split(/\r?\n/, 1)[0]?.trimEnd() ?? '';
}

/** The pattern that matches just this text. */
export function escapeRegExp(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
}
