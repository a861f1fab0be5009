import { DAY_MS, HOUR_MS, MINUTE_MS, parseTime } from '../../../shared/base/time.js';
import type { SshSessionData } from '../../../shared/model/signals.js';

export const LOGIN_SESSIONS_MAX_BYTES = 1024 * 1024;
const WHO_MAX_LINES = 500;

/** No line of `last` starts like this. */
const WHO_MARKER = '@@WHO';
const PSEUDO_USERS = ['reboot', 'shutdown', 'runlevel'];

/** Far more than user, terminal and host name take. */
const LONGEST_LINE = 1024;

const ISO_TIME = String.raw`\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(?:[.,]\d+)?(?:Z|[+-]\d\d:?\d\d)`;
const LAST_LINE = new RegExp(
  String.raw`^(?<user>\S+)\s+(?<tty>\S+)\s+(?:(?<from>\S+)\s+)?(?<login>${ISO_TIME})\s+` +
    String.raw`(?:-\s+(?<end>${ISO_TIME}|crash|down)|(?:-\s+)?(?<open>still logged in|still running|gone - no logout))` +
    String.raw`(?:\s+\((?<negative>-)?(?:(?<days>\d+)\+)?(?<hours>\d+):(?<minutes>\d+)\))?$`,
);
/** Newer releases of `who` name the service before the terminal, and the service alone where there is none. */
const WHO_LINE =
  /^(\S+)\s+(?:\S+\s+(?=pts\/))?(\S+)\s+(\d{4}-\d\d-\d\d|[A-Z][a-z]{2}\s+\d\d?) (\d\d:\d\d)(?:\s+\((.*)\))?$/;
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/** One login, in the times of the machine's own clock. */
export interface LoginSession {
  readonly user: string;
  readonly tty: string;
  /** The client; empty for a login at the machine itself. */
  readonly from: string;
  readonly beginMs: number;
  /** Null while logged in, and for a session that is gone without a logout. */
  readonly endMs: number | null;
  readonly endReason: SshSessionData['endReason'];
}

export interface LoginSessionsAnswer {
  /** Empty when the machine did not tell. */
  readonly user: string;
  readonly remoteNowMs: number | undefined;
  /** What read the login records; undefined when nothing could. */
  readonly tool: 'last' | 'wtmpdb' | undefined;
  /** Newest first. */
  readonly sessions: readonly LoginSession[];
  /** How many records the tool printed, understood or not. */
  readonly recordCount: number;
  /** The terminals that are open now; undefined without `who`. */
  readonly open: readonly LoginSession[] | undefined;
}

/** Asks for the user's newest login records, from whichever tool works, and for the terminals that are open now. */
export function buildLoginSessionsScript(options: { readonly limit: number; readonly maxBytes?: number }): string {
  const maxBytes = Math.max(1024, Math.floor(options.maxBytes ?? LOGIN_SESSIONS_MAX_BYTES));
  // Without -w the names are cut.
  const wanted = `--time-format iso -w -n ${Math.max(1, Math.floor(options.limit))}`;
  const attempt = (tool: string, command: string) =>
    `[ -n "$u" ] && command -v ${tool} >/dev/null && records=$(${command} "$u"); ` +
    `then echo TOOL=${tool}; printf '%s\\n' "$records" | head -c ${maxBytes}`;
  return [
    'exec 2>/dev/null',
    'u=$(id -un)',
    `printf 'USER=%s\\nNOW=%s\\nTZ=%s\\n' "$u" "$(date +%s)" "$(date +%z)"`,
    `if ${attempt('last', `last ${wanted} --`)}`,
    `elif ${attempt('wtmpdb', `wtmpdb last ${wanted}`)}`,
    'else echo TOOL=none; fi',
    // On a line of its own also behind records that were cut.
    `if command -v who >/dev/null; then printf '\\n${WHO_MARKER}\\n'; who | head -n ${WHO_MAX_LINES}; fi`,
  ].join('\n');
}

export function parseLoginSessionsAnswer(stdout: Buffer): LoginSessionsAnswer {
  const lines = stdout.toString('utf8').split(/\r?\n/);
  const header = new Map<string, string>();
  while (!header.has('TOOL')) {
    const [, key, value = ''] = /^(USER|NOW|TZ|TOOL)=(.*)$/s.exec(lines[0] ?? '') ?? [];
    if (key === undefined) break;
    header.set(key, value.trim());
    lines.shift();
  }
  const marker = lines.indexOf(WHO_MARKER);
  const tool = (['last', 'wtmpdb'] as const).find((name) => name === header.get('TOOL'));
  const records = tool === undefined ? [] : lines.slice(0, marker === -1 ? undefined : marker).filter(isRecord);
  const now = header.get('NOW') ?? '';
  const remoteNowMs = /^\d{9,11}$/.test(now) ? Number(now) * 1000 : undefined;
  const offsetMinutes = parseUtcOffsetMinutes(header.get('TZ') ?? '');
  return {
    user: header.get('USER') ?? '',
    remoteNowMs,
    tool,
    sessions: parseLastOutput(records.join('\n')),
    recordCount: records.length,
    open: marker === -1 ? undefined : parseWhoOutput(lines.slice(marker + 1).join('\n'), offsetMinutes, remoteNowMs),
  };
}

/** Skips every line that it does not understand. */
export function parseLastOutput(text: string): LoginSession[] {
  return linesOf(text).flatMap((line) => {
    const fields = LAST_LINE.exec(line)?.groups ?? {};
    const { user = '', tty = '', from = '', login = '' } = fields;
    const beginMs = parseIsoTime(login);
    if (beginMs === undefined || PSEUDO_USERS.includes(user)) return [];
    return { user, tty, from, beginMs, ...endOf(fields, beginMs) };
  });
}

/** `who` prints the machine's wall time, and in the C locale no year. */
export function parseWhoOutput(text: string, offsetMinutes = 0, remoteNowMs = Date.now()): LoginSession[] {
  const offsetMs = offsetMinutes * MINUTE_MS;
  const year = new Date(remoteNowMs + offsetMs).getUTCFullYear();
  return linesOf(text).flatMap((line) => {
    const [, user, tty = '', date = '', time, from = ''] = WHO_LINE.exec(line) ?? [];
    if (user === undefined) return [];
    const timeIn = (assumedYear: number) => Date.parse(`${isoDate(date, assumedYear)}T${time}:00Z`) - offsetMs;
    const beginMs = timeIn(year) <= remoteNowMs + DAY_MS ? timeIn(year) : timeIn(year - 1);
    return Number.isFinite(beginMs) ? { user, tty, from: from.trim(), beginMs, endMs: null, endReason: null } : [];
  });
}

export function parseIsoTime(text: string): number | undefined {
  const time = text.trim();
  if (!new RegExp(`^${ISO_TIME}$`).test(time)) return undefined;
  return parseTime(time.replace(',', '.').replace(/([+-]\d\d)(\d\d)$/, '$1:$2'));
}

/** Minutes east of UTC. */
export function parseUtcOffsetMinutes(text: string): number | undefined {
  const [, sign, hours, minutes] = /^([+-])(\d\d):?(\d\d)$/.exec(text.trim()) ?? [];
  return sign === undefined ? undefined : (sign === '-' ? -1 : 1) * (Number(hours) * 60 + Number(minutes));
}

/** Neither an empty line nor the footer. */
function isRecord(line: string): boolean {
  return line.trim() !== '' && !/^\S+ (?:begins|has no entries)\b/.test(line);
}

function linesOf(text: string): string[] {
  return text
    .split('\n')
    .map((line) => line.trimEnd())
    .filter((line) => line.length <= LONGEST_LINE);
}

function endOf(
  { open, end = '', negative, days = '0', hours = '0', minutes = '0' }: Readonly<Record<string, string | undefined>>,
  beginMs: number,
): Pick<LoginSession, 'endMs' | 'endReason'> {
  if (open !== undefined) return { endMs: null, endReason: open.startsWith('gone') ? 'gone' : null };
  if (end === 'crash' || end === 'down') {
    const durationMs = Number(days) * DAY_MS + Number(hours) * HOUR_MS + Number(minutes) * MINUTE_MS;
    return { endMs: beginMs + (negative === undefined ? durationMs : 0), endReason: end };
  }
  return { endMs: Math.max(beginMs, parseIsoTime(end) ?? beginMs), endReason: 'logout' };
}

/** An unknown month makes a date that does not parse. */
function isoDate(date: string, year: number): string {
  const [month = '', day] = date.split(/\s+/);
  if (day === undefined) return date;
  return `${year}-${String(MONTHS.indexOf(month) + 1).padStart(2, '0')}-${day.padStart(2, '0')}`;
}
