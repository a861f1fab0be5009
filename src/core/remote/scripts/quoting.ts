// Scripts are made of fixed commands and these words, so that no value can become shell syntax.

/** The value as one word of a POSIX shell, whatever it holds. */
export function shQuote(value: string): string {
  if (value.includes('\0')) throw new Error('A shell argument cannot contain a NUL character.');
  return `'${value.replaceAll("'", "'\\''")}'`;
}

export function shJoin(words: readonly string[]): string {
  return words.map(shQuote).join(' ');
}

export function quotePath(path: string): string {
  if (path === '') throw new Error('An empty path cannot be used on the remote machine.');
  return shQuote(unlikeAnOption(path));
}

/** `find` knows no `--`. */
export function unlikeAnOption(path: string): string {
  return path.startsWith('-') ? `./${path}` : path;
}

/** A path whose `~` the shell over there expands, for scripts that run before the home folder is known here. */
export function remotePathWord(path: string): string {
  if (path === '~') return '"$HOME"';
  return path.startsWith('~/') ? `"$HOME"${shQuote(path.slice(1))}` : quotePath(path);
}
