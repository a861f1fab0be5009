import type { StartCommand } from '../contract.js';

/** The one line that Windows takes for a command, such that the program splits it into the same words again. */
export function commandLineOf({ executable, args }: StartCommand): string {
  return [executable, ...args].map(quoted).join(' ');
}

/** Backslashes stand for themselves, except before a quote, the closing one included. */
function quoted(word: string): string {
  return `"${word.replace(/\\+(?="|$)/g, '$&$&').replaceAll('"', '\\"')}"`;
}
