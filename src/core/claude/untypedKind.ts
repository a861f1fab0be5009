import type { JsonRecord } from '../agents/parseHelpers.js';

/** Whether a note about a command is a request to the agent, says that one was handled locally, or neither. */
type CommandKind = 'asks' | 'answered' | 'none';

const COMMAND_TAGS: ReadonlyMap<string, CommandKind> = new Map([
  ['command-name', 'asks'],
  ['command-message', 'asks'],
  ['command-args', 'asks'],
  ['local-command-stdout', 'answered'],
  ['bash-input', 'answered'],
  ['bash-stdout', 'answered'],
  ['bash-stderr', 'answered'],
  ['local-command-caveat', 'none'],
  ['artifact-content-authored-by-others', 'none'],
]);

const USER_INTERRUPT = '[Request interrupted by user';
const COMPACT_SUMMARY = 'This session is being continued from a previous conversation';

/**
 * What Claude Code wrote in the user's name, given the trimmed text of a `user` record: a stop notice, the digest of a
 * compacted conversation, or a note about a command. Undefined for an ordinary message.
 */
export function untypedKind(record: JsonRecord, text: string): 'interrupt' | 'digest' | CommandKind | undefined {
  if (text.startsWith(USER_INTERRUPT)) return 'interrupt';
  if (record['isCompactSummary'] === true || text.startsWith(COMPACT_SUMMARY)) return 'digest';
  return COMMAND_TAGS.get(/^<([a-z-]+)/.exec(text)?.[1] ?? '');
}
