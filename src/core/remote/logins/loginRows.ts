import { DAY_MS } from '../../../shared/base/time.js';
import { sameJson } from '../../../shared/model/sameJson.js';
import type { SshSessionData, StoredSignal } from '../../../shared/model/signals.js';
import type { DeletedRange } from '../../agents/deletedRanges.js';
import { sshSessionId } from '../../model/signalIds.js';
import type { SignalStore } from '../../store/contract.js';
import type { LoginSession, LoginSessionsAnswer } from './loginRecords.js';

export interface SessionsToRecord {
  readonly sessions: readonly LoginSession[];
  readonly via: SshSessionData['via'];
  /** The user's logins that `who` lists. */
  readonly loggedIn: readonly LoginSession[];
}

export interface ApplyLoginsOptions {
  /** By the clock of this machine. */
  readonly nowMs: number;
  /** Nothing is recorded from before this. */
  readonly sinceMs: number;
  /** The answer cannot have left out older sessions. */
  readonly complete: boolean;
  readonly loggedIn?: readonly LoginSession[];
  /** The machine's records still hold what the user has deleted here. */
  readonly deleted?: readonly DeletedRange[];
}

export interface AppliedLogins {
  readonly written: number;
  readonly open: number;
  /** Rows that were open and that the machine no longer knows of. */
  readonly closed: number;
}

/** An interactive login from elsewhere: no local display, no window of a multiplexer, no connection like our own. */
export function isRemoteLogin({ tty, from }: LoginSession): boolean {
  return /^pts\/\d+$/.test(tty) && !/^(?:$|:|tmux\(|screen)/.test(from.trim());
}

export function sessionsToRecord({ user, tool, sessions, open }: LoginSessionsAnswer): SessionsToRecord {
  const isOwn = (session: LoginSession) => isRemoteLogin(session) && (user === '' || session.user === user);
  const loggedIn = (open ?? []).filter(isOwn);
  if (tool === undefined) return { sessions: loggedIn, via: 'who', loggedIn };
  const byId = new Map<string, LoginSession>();
  for (const session of sessions.filter(isOwn)) {
    // The records call a session without a logout open whenever they cannot prove the opposite.
    const isGone = session.endReason === null && open !== undefined && !loggedIn.some(onTerminalOf(session));
    if (!byId.has(idOf(session))) byId.set(idOf(session), isGone ? { ...session, endReason: 'gone' } : session);
  }
  return { sessions: [...byId.values()], via: tool, loggedIn };
}

/** Writes the rows that differ from the stored ones. An open session keeps its row, whose end moves with every poll. */
export function applyLoginSessions(
  store: SignalStore,
  sessions: readonly LoginSession[],
  via: SshSessionData['via'],
  options: ApplyLoginsOptions,
): AppliedLogins {
  const { nowMs, sinceMs, complete, loggedIn = [] } = options;
  const changed: StoredSignal[] = [];
  let open = 0;
  for (const session of sessions) {
    const stored = store.get(idOf(session));
    const row = rowOf(session, via, stored?.endMs ?? null, options);
    if (row === null) continue;
    if (session.endReason === null) open += 1;
    if (!sameJson(row, stored)) changed.push(row);
  }

  const listedIds = new Set(sessions.map(idOf));
  const oldestMs = complete ? Number.NEGATIVE_INFINITY : Math.min(...sessions.map(({ beginMs }) => beginMs));
  let closed = 0;
  for (const row of store.queryRange({ fromMs: sinceMs, toMs: nowMs + DAY_MS, types: ['ssh.session'] })) {
    if (row.data['endReason'] !== null || listedIds.has(row.id)) continue;
    const endMs = row.endMs ?? row.beginMs;
    const sharesTerminal = onTerminalOf({ user: row.data['user'], tty: row.data['tty'] });
    const wasTakenOver = sessions.some((session) => sharesTerminal(session) && session.beginMs > row.beginMs);
    // Systems start a new file of records every month or so, and a login that lasts is in none of them then.
    if (via !== 'who' && loggedIn.some(sharesTerminal) && !wasTakenOver) {
      open += 1;
      if (nowMs > endMs) changed.push({ ...row, endMs: nowMs });
    } else if (row.beginMs >= oldestMs) {
      closed += 1;
      changed.push({ ...row, endMs, data: { ...row.data, endReason: 'gone' } });
    }
  }
  store.upsertMany(changed);
  return { written: changed.length, open, closed };
}

/** Null for a session that was over before it is wanted. */
function rowOf(
  session: LoginSession,
  via: SshSessionData['via'],
  lastEndMs: number | null,
  { nowMs, sinceMs, deleted = [] }: ApplyLoginsOptions,
): StoredSignal | null {
  const { user, tty, from, beginMs: loginMs, endReason } = session;
  const endMs = endReason === null ? Math.max(nowMs, lastEndMs ?? nowMs) : (session.endMs ?? lastEndMs ?? loginMs);
  const reached = deleted.filter(({ fromMs, untilMs }) => loginMs < untilMs && endMs > fromMs);
  const firstMs = Math.max(sinceMs, ...reached.map(({ untilMs }) => untilMs));
  if (endMs < firstMs || (endMs === firstMs && loginMs < firstMs)) return null;
  const beginMs = Math.max(loginMs, firstMs);
  const data: SshSessionData = { user, tty, ...(from !== '' && { from }), via, endReason };
  return { id: idOf(session), type: 'ssh.session', beginMs, endMs: Math.max(beginMs, endMs), data };
}

function idOf({ user, tty, beginMs }: LoginSession): string {
  return sshSessionId(user, tty, beginMs);
}

function onTerminalOf({ user, tty }: { readonly user: unknown; readonly tty: unknown }) {
  return (other: LoginSession) => other.user === user && other.tty === tty;
}
