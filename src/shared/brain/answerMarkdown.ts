import { trimEndOf } from '../base/text.js';

/** The part of Markdown that an answer about a day uses. Links, tables and HTML stay the text they are. */
export type MarkdownBlock =
  | { readonly kind: 'paragraph'; readonly lines: readonly (readonly MarkdownInline[])[] }
  | { readonly kind: 'heading'; readonly inlines: readonly MarkdownInline[] }
  | {
      readonly kind: 'list';
      readonly ordered: boolean;
      /** The number of the first item: whatever stands between two items ends a list. */
      readonly start: number;
      readonly items: readonly (readonly MarkdownInline[])[];
    }
  | { readonly kind: 'code'; readonly text: string };

export type MarkdownInline =
  | { readonly kind: 'text' | 'code'; readonly text: string }
  | { readonly kind: 'strong' | 'em'; readonly children: readonly MarkdownInline[] };

const FENCE = /^\s*(```|~~~)/;
const THEMATIC_BREAK = /^ {0,3}([-*_])(?:\s*\1){2,}\s*$/;
const HEADING = /^ {0,3}#{1,6}\s+(.*)$/s;
const ITEM = /^\s*(?:[-*+•]|(\d{1,3})[.)])\s+(.*)$/s;

/** Nested lists come out flat, and headings without their level. */
export function parseAnswer(answer: string): MarkdownBlock[] {
  const blocks: MarkdownBlock[] = [];
  const lines = answer.split(/\r\n?|\n/).values();
  let open: {
    readonly kind: 'paragraph' | 'bullets' | 'numbers';
    readonly start: number;
    readonly texts: string[];
  } | null = null;

  const close = () => {
    if (open === null) return;
    const pieces = open.texts.map(parseInline);
    blocks.push(
      open.kind === 'paragraph'
        ? { kind: 'paragraph', lines: pieces }
        : { kind: 'list', ordered: open.kind === 'numbers', start: open.start, items: pieces },
    );
    open = null;
  };
  const add = (kind: NonNullable<typeof open>['kind'], text: string, start = 1) => {
    if (open?.kind !== kind) close();
    open ??= { kind, start, texts: [] };
    open.texts.push(text);
  };
  const continueItem = (line: string) => {
    if (open === null || open.kind === 'paragraph' || !/^\s/.test(line)) return false;
    open.texts.push(`${open.texts.pop()} ${line.trim()}`);
    return true;
  };

  for (const line of lines) {
    const fence = FENCE.exec(line)?.[1];
    const heading = HEADING.exec(line)?.[1];
    const [, number, item] = ITEM.exec(line) ?? [];
    if (fence !== undefined) {
      close();
      blocks.push({ kind: 'code', text: takeCode(lines, fence) });
    } else if (line.trim() === '' || THEMATIC_BREAK.test(line)) {
      close();
    } else if (heading !== undefined) {
      close();
      blocks.push({ kind: 'heading', inlines: parseInline(trimEndOf(heading.trimEnd(), '#').trimEnd()) });
    } else if (item !== undefined) {
      add(number === undefined ? 'bullets' : 'numbers', item, Number(number ?? 1));
    } else if (!continueItem(line)) {
      add('paragraph', line.trim());
    }
  }
  close();
  return blocks;
}

/** Underscores are no markers, so that `__init__.py` stays what it is. */
export function parseInline(line: string): MarkdownInline[] {
  const pieces: MarkdownInline[] = [];
  let plainFrom = 0;
  let at = 0;
  while (at < line.length) {
    const marked = markedAt(line, at);
    if (marked === null) {
      at += 1;
      continue;
    }
    if (at > plainFrom) pieces.push({ kind: 'text', text: line.slice(plainFrom, at) });
    pieces.push(marked.piece);
    at = marked.end;
    plainFrom = at;
  }
  if (plainFrom < line.length) pieces.push({ kind: 'text', text: line.slice(plainFrom) });
  return pieces;
}

/** Takes the lines up to the closing fence, and that one too. */
function takeCode(lines: Iterator<string>, fence: string): string {
  const code: string[] = [];
  for (let line = lines.next(); !line.done && !line.value.trimStart().startsWith(fence); line = lines.next()) {
    code.push(line.value);
  }
  return code.join('\n');
}

function markedAt(line: string, at: number): { readonly piece: MarkdownInline; readonly end: number } | null {
  const between = (marker: string) => {
    const from = at + marker.length;
    const to = line.startsWith(marker, at) ? line.indexOf(marker, from) : -1;
    return to > from ? { text: line.slice(from, to), end: to + marker.length } : null;
  };
  const code = between('`');
  if (code) return { piece: { kind: 'code', text: code.text }, end: code.end };
  const strong = between('**');
  if (strong) return { piece: { kind: 'strong', children: parseInline(strong.text) }, end: strong.end };
  const em = between('*');
  if (em && em.text === em.text.trim()) return { piece: { kind: 'em', children: parseInline(em.text) }, end: em.end };
  return null;
}
