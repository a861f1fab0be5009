import { shorten } from '../../../shared/base/text.js';
import { asText, type JsonRecord } from '../../agents/parseHelpers.js';
import { execCommands, secondsOfPairs, stringLiterals, unquote } from './codeModeScript.js';
import { MESSAGE_MAX } from './sessionHistory.js';
import { argumentsOf, commandText } from './toolLines.js';

const ESCALATED =
  /sandbox_permissions["'`]?\s*:\s*["'`]require_escalated["'`]|with_escalated_permissions["'`]?\s*:\s*true/;
const SETTING_NAME = /^(?:sandbox_permissions|with_escalated_permissions)$/;
const BEFORE_SETTING_VALUE = /sandbox_permissions["'`]?\s*:\s*$/;
const SETTING_REACH = 40;

/** A call that wants to run commands outside Codex's sandbox. Its output is written once the user has decided on all. */
export class CodexApproval {
  readonly #commands: readonly string[];
  readonly #reasons: readonly string[];
  /** The positions of the commands that have run. */
  readonly #done = new Set<number>();

  /** Null for an ordinary call. */
  static of(call: JsonRecord, turnId: string | null, at: number): CodexApproval | null {
    const { input } = call;
    if (typeof input === 'string') {
      return isEscalatedScript(input) ? new CodexApproval(turnId, at, execCommands(input), input) : null;
    }
    const args = argumentsOf(call);
    if (args['sandbox_permissions'] !== 'require_escalated' && args['with_escalated_permissions'] !== true) return null;
    const command = commandText(args['command'] ?? args['cmd']);
    const source = JSON.stringify({ justification: asText(args['justification']) });
    return new CodexApproval(turnId, at, command === '' ? [] : [command], source);
  }

  private constructor(
    readonly turnId: string | null,
    readonly at: number,
    commands: readonly string[],
    source: string,
  ) {
    this.#commands = commands.map((command) => command.trim());
    this.#reasons = escalationReasons(source);
  }

  /** Why Codex wants to run the command that it asks about now. */
  get openReason(): string {
    if (this.#reasons.length !== this.#commands.length) return this.#reasons[0] ?? '';
    return this.#reasons.find((_, index) => !this.#done.has(index)) ?? this.#reasons.at(-1) ?? '';
  }

  /** True when the command that ran is one of this call's. It may have run inside a wrapper. */
  markRun(ran: string): boolean {
    const open = [...this.#commands.entries()].filter(([index]) => !this.#done.has(index));
    const contained = open.filter(([, command]) => command !== '' && ran.includes(command));
    const found = open.find(([, command]) => command === ran) ?? (contained.length === 1 ? contained[0] : undefined);
    if (found) this.#done.add(found[0]);
    return found !== undefined;
  }
}

function escalationReasons(source: string): string[] {
  const named = stringLiterals(source, /justification["'`]?\s*:\s*/);
  // A script may loop over pairs of a command and its reason.
  const literals = named.length === 0 && source.includes('justification') ? secondsOfPairs(source) : named;
  return literals.map((literal) => shorten(unquote(literal).trim(), MESSAGE_MAX));
}

/** A script that only mentions the setting inside a string, say to search for it, asks nothing. */
function isEscalatedScript(source: string): boolean {
  if (!ESCALATED.test(source)) return false;
  let code = '';
  let copied = 0;
  for (const { content, start, end } of stringLiterals(source)) {
    const before = source.slice(Math.max(0, start - SETTING_REACH), start);
    if (SETTING_NAME.test(content) || BEFORE_SETTING_VALUE.test(before)) continue;
    code += source.slice(copied, start + 1);
    copied = end - 1;
  }
  return ESCALATED.test(code + source.slice(copied));
}
