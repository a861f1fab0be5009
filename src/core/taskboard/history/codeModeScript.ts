// Codex may call its tools from a script. An agent writes scripts of any length, so nothing here searches with a
// pattern for "any text up to": every step goes through the script once.

export interface StringLiteral {
  /** As written, without its quotes. */
  readonly content: string;
  /** Of the opening quote, and just after the closing one. */
  readonly start: number;
  readonly end: number;
}

const QUOTES = ['"', "'", '`'];
const EXEC_BY_NAME = /exec_command\s*\(\s*\{\s*cmd\s*[,}]/;
const EXEC_CALL = /exec_command\s*\(\s*\{\s*cmd\b/g;
const MAPPED_LIST = /(?<![\w$])([\w$]+)\s*\.\s*map\s*\([^)]{0,200}?(?:\)\s*)?=>/;

/** The shell commands of a script, in order. */
export function execCommands(source: string): string[] {
  const named = stringLiterals(source, /\bcmd\s*:\s*/);
  if (named.length > 0 || !EXEC_BY_NAME.test(source)) return named.map(unquote);
  const list = commandList(source);
  // Pairs of a command and the reason for it.
  if (/^\[\s*\[/.test(list)) {
    return stringLiterals(list, /\[\s*/)
      .filter(({ end }) => matchAt(list, /\s*,/y, end))
      .map(unquote);
  }
  return stringLiterals(list).map(unquote);
}

/** The string literals that directly follow `prefix`; without one, all of them. */
export function stringLiterals(source: string, prefix = /(?:)/): StringLiteral[] {
  const opening = new RegExp(`${prefix.source}(["'\`])`, 'g');
  const unclosed = new Set<string | undefined>();
  const literals: StringLiteral[] = [];
  for (let match = opening.exec(source); match; match = opening.exec(source)) {
    // A quote that never closes has only escaped ones behind it, which cannot close either.
    const literal = unclosed.has(match[1]) ? null : literalAt(source, opening.lastIndex - 1);
    if (literal) {
      literals.push(literal);
      opening.lastIndex = literal.end;
    } else unclosed.add(match[1]);
  }
  return literals;
}

/** The second literal of every `["…", "…"]`. */
export function secondsOfPairs(source: string): StringLiteral[] {
  return stringLiterals(source, /\[\s*/).flatMap(({ end }) => {
    const comma = matchAt(source, /\s*,\s*/y, end);
    const second = comma && literalAt(source, end + comma[0].length);
    return second && matchAt(source, /\s*\]/y, second.end) ? [second] : [];
  });
}

/** What a literal says, on one line. */
export function unquote({ content }: StringLiteral): string {
  return content.replace(/\\([n"'`\\])/g, (_, escaped: string) => (escaped === 'n' ? ' ' : escaped));
}

/** The patch that a script applies; null for none. */
export function scriptPatch(source: string): string | null {
  if (!source.includes('apply_patch')) return null;
  const begin = source.indexOf('*** Begin Patch');
  const end = begin < 0 ? -1 : source.indexOf('*** End Patch', begin);
  if (end >= 0) return source.slice(begin, end).replaceAll('\\n', '\n');

  const call = /apply_patch\s*\(\s*\{/.exec(source);
  const [argument] = call ? stringLiterals(source.slice(call.index + call[0].length), /(?:patch|input)\s*:\s*/) : [];
  return argument ? argument.content.replaceAll('\\n', '\n').replaceAll('\\"', '"') : null;
}

/** The path of the first file that a script reads; null for none. */
export function scriptReadPath(source: string): string | null {
  for (const call of source.matchAll(/read_file\s*\(\s*\{[^}]*/g)) {
    const key = /path\s*:\s*(?=["'`])/.exec(call[0]);
    const path = key && literalAt(source, call.index + key.index + key[0].length)?.content;
    if (path) return path;
  }
  return null;
}

/** The first tool that a script calls; empty for none. */
export function scriptTool(source: string): string {
  for (const [, name = '', isCalled] of source.matchAll(/tools\.([A-Za-z_][\w.]*)(\s*\()?/g)) {
    if (isCalled) return name;
  }
  return '';
}

/** The list whose entries are handed to the command tool by name; empty for none. */
function commandList(source: string): string {
  const lastCall = [...source.matchAll(EXEC_CALL)].at(-1)?.index;
  const name = MAPPED_LIST.exec(source.slice(0, lastCall))?.[1]?.replaceAll('$', '\\$');
  return (name && assignedList(source, new RegExp(`(?<![\\w$])${name}\\s*=\\s*\\[`))) || assignedList(source, /=\s*\[/);
}

function assignedList(source: string, assignment: RegExp): string {
  const match = assignment.exec(source);
  const rest = match ? source.slice(match.index + match[0].length - 1) : '';
  return rest.slice(0, rest.search(/\]\s*;/) + 1);
}

/** Null where no literal begins, or where it never ends. */
function literalAt(source: string, start: number): StringLiteral | null {
  const quote = source.charAt(start);
  if (!QUOTES.includes(quote)) return null;
  for (let index = start + 1; index < source.length; index++) {
    if (source[index] === '\\') index++;
    else if (source[index] === quote) return { content: source.slice(start + 1, index), start, end: index + 1 };
  }
  return null;
}

function matchAt(source: string, sticky: RegExp, index: number): RegExpExecArray | null {
  sticky.lastIndex = index;
  return sticky.exec(source);
}
