import { clipLine, detached } from '../../../shared/base/text.js';
import type { ToolLine, ToolVerb } from '../../../shared/taskboard/board.js';
import { asArray, asRecord, type JsonRecord, parseJsonRecord } from '../../agents/parseHelpers.js';
import { execCommands, scriptPatch, scriptReadPath, scriptTool, stringLiterals } from './codeModeScript.js';

// A raw tool call of either agent in a few words. Every input, however odd, gives a line.

/** Stands for a whole text rather than risk showing part of a credential. */
export const HIDDEN_TARGET = '[…]';

const TARGET_MAX = 80;
/** Leaves room for the number of the other commands. */
const FIRST_COMMAND_MAX = 72;
const QUERY_MAX = 48;
const QUESTION_MAX = 300;

/** An address that carries a user, or the prefix of a well-known kind of token. */
const CREDENTIAL = /https?:\/\/[^\s/]+@|\b(?:sk-|gh[pousr]_|github_pat_|AKIA|xox[baprs]-)/i;
/** Also a word about one, even inside a longer word. */
const SENSITIVE = new RegExp(
  `password|passwd|secret|token|authorization|credential|api[_-]?key|private[_ -]?key|${CREDENTIAL.source}`,
  'i',
);

const QUESTION_TOOL = /askuserquestion|request_user_input/i;
/** The next-step box with which Claude's desktop app closes a turn. */
const CLOSING_TOOL = /(?:^|__)wrap_up$/;

/** The first match wins. */
const TOOL_VERBS: readonly (readonly [RegExp, ToolVerb])[] = [
  [QUESTION_TOOL, 'run'],
  [/apply_patch|multiedit|notebookedit|str_replace|^edit$|_edit$/i, 'edit'],
  [/^write|write_file|create_file|save/i, 'write'],
  [/grep|glob|search|find|fetch|rg$/i, 'search'],
  [/^read|read_file|view|list|get_|describe|browse|cat$|^ls$/i, 'read'],
];

const COMMAND_VERBS: readonly (readonly [RegExp, ToolVerb])[] = [
  [/^\s*(?:cat|type|Get-Content|head|tail|ls|dir|Get-ChildItem|sed -n)\b/i, 'read'],
  [/^\s*(?:rg|grep|Select-String|find|findstr)\b/i, 'search'],
];

export function describeToolCall(call: JsonRecord): ToolLine {
  const name = plainText(call['name']);
  const { input } = call;
  if (/(?:^|\.)exec$/i.test(name) && typeof input === 'string') return describeScript(input);
  if (/apply_patch/i.test(name)) return patchSummary(plainText(patchOf(call)));

  const args = argumentsOf(call);
  const verb = verbOf(TOOL_VERBS, name);
  const file = shortPath(plainText(firstOf(args, 'file_path', 'path', 'filePath', 'notebook_path')));
  switch (verb) {
    case 'edit':
      return { verb, target: file || clip(name), ...editDiff(args) };
    case 'write':
      return { verb, target: file || clip(name), ...diffOf(lineCount(firstOf(args, 'content', 'new_source')), 0) };
    case 'read':
      return { verb, target: file || clip(firstOf(args, 'url', 'query', 'entityName', 'listName') ?? name) };
    case 'search': {
      const query = plainText(firstOf(args, 'pattern', 'query', 'url', 'q'));
      return { verb, target: clip(query === '' ? name : `“${clip(query, QUERY_MAX)}”${file && ` · ${file}`}`) };
    }
    case 'run': {
      const command = commandText(firstOf(args, 'command', 'cmd', 'script'));
      return { verb, target: clip(command || (firstOf(args, 'skill', 'action') ?? name.replace(/^mcp__/, ''))) };
    }
  }
}

/** Empty for a call that asks nothing. A question is prose: only a credential itself hides it. */
export function extractQuestion(call: JsonRecord): string {
  if (!QUESTION_TOOL.test(plainText(call['name']))) return '';
  const args = argumentsOf(call);
  const listed = asArray(args['questions'])
    .map((item) => (typeof item === 'string' ? item : firstOf(asRecord(item) ?? {}, 'question', 'prompt', 'text')))
    .find((question) => plainText(question) !== '');
  return clip(listed ?? firstOf(args, 'question', 'prompt', 'message'), QUESTION_MAX, CREDENTIAL);
}

/** Of a next-step box, empty for one without a question; null for every other call. */
export function extractClosingQuestion(call: JsonRecord): string | null {
  return CLOSING_TOOL.test(plainText(call['name'])) ? clip(argumentsOf(call)['ask'], QUESTION_MAX, CREDENTIAL) : null;
}

/** An agent writes them as an object or as the JSON text of one. */
export function argumentsOf(call: JsonRecord): JsonRecord {
  return asArguments(call['input']) ?? asArguments(call['arguments']) ?? {};
}

/** A command given as a text or as a list of words; empty for anything else. */
export function commandText(command: unknown): string {
  if (Array.isArray(command)) return command.map(plainText).join(' ');
  return typeof command === 'string' ? command : '';
}

/** Windows may write a long path with a prefix that nobody wants to read. */
export function withoutLongPathPrefix(path: string): string {
  return path.replace(/^\\\\\?\\/, '');
}

function describeScript(source: string): ToolLine {
  const patch = scriptPatch(source);
  if (patch !== null) return patchSummary(patch);
  const [command, ...others] = execCommands(source);
  if (command !== undefined) {
    const target = others.length > 0 ? `${clip(command, FIRST_COMMAND_MAX)} +${others.length}` : clip(command);
    return { verb: verbOf(COMMAND_VERBS, command), target };
  }
  const path = scriptReadPath(source);
  if (path !== null) return { verb: 'read', target: shortPath(path) };
  const tool = scriptTool(source);
  const [title] = stringLiterals(source, /\btitle\s*:\s*/);
  return { verb: verbOf(TOOL_VERBS, tool), target: clip(title?.content) || clip(tool) || 'exec' };
}

function patchOf(call: JsonRecord): unknown {
  const inside = (value: unknown) => firstOf(asArguments(value) ?? {}, 'input', 'patch');
  return typeof call['input'] === 'string' ? call['input'] : (inside(call['input']) ?? inside(call['arguments']));
}

/** Names the first file and counts the lines of all. */
function patchSummary(patch: string): ToolLine {
  const file = /\*\*\*\s*(?:Update|Add|Delete)\s+File:\s*(.*)/.exec(patch)?.[1] ?? '';
  const count = (line: RegExp) => patch.match(line)?.length ?? 0;
  return { verb: 'edit', target: shortPath(file), ...diffOf(count(/^\+(?!\+\+)/gm), count(/^-(?!--)/gm)) };
}

function editDiff(args: JsonRecord): Pick<ToolLine, 'diff'> {
  const { edits } = args;
  if (!Array.isArray(edits)) {
    return diffOf(lineCount(firstOf(args, 'new_string', 'new_str')), lineCount(firstOf(args, 'old_string', 'old_str')));
  }
  const lines = (key: string) =>
    asArray(edits).reduce((sum: number, edit) => sum + lineCount(asArguments(edit)?.[key]), 0);
  return { diff: { added: lines('new_string'), removed: lines('old_string') } };
}

function diffOf(added: number, removed: number): Pick<ToolLine, 'diff'> {
  return added > 0 || removed > 0 ? { diff: { added, removed } } : {};
}

function lineCount(value: unknown): number {
  const text = plainText(value);
  return text === '' ? 0 : text.split('\n').length;
}

function verbOf(table: readonly (readonly [RegExp, ToolVerb])[], text: string): ToolVerb {
  return table.find(([pattern]) => pattern.test(text))?.[1] ?? 'run';
}

/** The last three parts of a path. */
function shortPath(path: string): string {
  const unified = withoutLongPathPrefix(path).replaceAll('\\', '/').trim();
  return clip(unified.split('/').filter(Boolean).slice(-3).join('/') || unified);
}

function clip(value: unknown, max = TARGET_MAX, hide = SENSITIVE): string {
  const text = plainText(value);
  // A copy: a few words out of a script would keep all of it in memory.
  return hide.test(text) ? HIDDEN_TARGET : detached(clipLine(text, max));
}

function asArguments(value: unknown): JsonRecord | undefined {
  return typeof value === 'string' ? parseJsonRecord(value) : asRecord(value);
}

/** The first of these fields that is there, even if it is empty. */
function firstOf(args: JsonRecord, ...keys: readonly string[]): unknown {
  return keys.map((key) => args[key]).find((value) => value !== undefined && value !== null);
}

/** An object has no text worth showing, and one with a field named `toString` would throw. */
function plainText(value: unknown): string {
  return value === undefined || typeof value === 'object' ? '' : String(value);
}
