import { shorten } from '../../shared/base/text.js';
import { keptText, PARSE_TEXT_LIMIT, type ParsedLine } from '../agents/parsedLine.js';

const MAX_CLIENT_LENGTH = 64;

/** What a session's `workspace.yaml` says, of what is read. */
export interface CopilotWorkspace {
  readonly name?: string | undefined;
  readonly client?: string | undefined;
  /** A value has a form that is not read, so nothing can be said about what it replaced. */
  readonly unreadable: boolean;
}

/** Reads the small part of YAML in which the file is written. The last of several equal keys counts. */
export function parseCopilotWorkspace(text: string): CopilotWorkspace {
  let name: string | undefined;
  let client: string | undefined;
  let unreadable = false;
  for (const line of text.split(/\r?\n/)) {
    const [, key, rest = ''] = /^(name|client_name):(.*)$/s.exec(line) ?? [];
    if (key === undefined) continue;
    const value = yamlScalar(rest);
    if (value === undefined) unreadable = true;
    else if (value === null) continue;
    else if (key === 'name') name = shorten(value, PARSE_TEXT_LIMIT);
    else client = shorten(value, MAX_CLIENT_LENGTH);
  }
  return { name, client, unreadable };
}

/** The text after a key's colon: null for no value, undefined for a form that is not read. */
function yamlScalar(rest: string): string | null | undefined {
  const value = rest.trim();
  if (value === '' || value === '~' || value === 'null') return null;
  if (value.startsWith('"')) return jsonString(value);
  if (value.startsWith("'")) {
    return value.length >= 2 && value.endsWith("'") ? value.slice(1, -1).replaceAll("''", "'") : undefined;
  }
  if (value.startsWith('|') || value.startsWith('>')) return undefined;
  // A comment begins at a number sign after white space, also right after the colon.
  return rest.replace(/\s#.*$/s, '').trim() || null;
}

function jsonString(value: string): string | undefined {
  try {
    const text: unknown = JSON.parse(value);
    return typeof text === 'string' ? text : undefined;
  } catch {
    return undefined;
  }
}

/** The file is the session's whole metadata: a title or client it leaves out was removed. */
export function workspaceSnapshot({ name, client }: Pick<CopilotWorkspace, 'name' | 'client'>): ParsedLine {
  return {
    type: 'custom-title',
    isSidechain: false,
    isMeta: false,
    hasToolResult: false,
    snapshot: true,
    customTitle: keptText(name?.split(/\r?\n/, 1)[0]),
    client,
  };
}
