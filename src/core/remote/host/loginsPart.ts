import { DAY_MS } from '../../../shared/base/time.js';
import type { SshSessionData } from '../../../shared/model/signals.js';
import {
  buildLoginSessionsScript,
  LOGIN_SESSIONS_MAX_BYTES,
  parseLoginSessionsAnswer,
} from '../logins/loginRecords.js';
import { type AppliedLogins, applyLoginSessions, sessionsToRecord } from '../logins/loginRows.js';
import { isFirstStart, isSeedPending, markSeeded, markStarted, REMOTE_KV, readHostDeletions } from '../remoteState.js';
import type { HostAccess } from './hostAccess.js';

/** Far more records than the minutes between two polls can bring. */
export const LOGIN_SESSIONS_POLL_LIMIT = 100;
/** The first poll may have days to catch up on, or the history. */
export const LOGIN_SESSIONS_HISTORY_LIMIT = 2_000;
export const LOGIN_SESSIONS_BACKFILL_DAYS = 90;

/** With room for what `who` says. */
const ANSWER_MAX_BYTES = LOGIN_SESSIONS_MAX_BYTES + 128 * 1024;

export interface LoginsPollResult extends AppliedLogins {
  readonly via: SshSessionData['via'];
}

/** The user's logins on a remote host. */
export class LoginsPart {
  #wasRead = false;

  constructor(
    private readonly host: HostAccess,
    private readonly retentionDays: number,
  ) {}

  async tick(): Promise<LoginsPollResult> {
    const { clock, executor, store } = this.host;
    const sinceMs = this.#startTimeMs();
    const limit = this.#wasRead ? LOGIN_SESSIONS_POLL_LIMIT : LOGIN_SESSIONS_HISTORY_LIMIT;
    const { stdout } = await executor.exec(buildLoginSessionsScript({ limit }), { maxBytes: ANSWER_MAX_BYTES });
    executor.throwIfFailed();
    const answer = parseLoginSessionsAnswer(stdout);
    if (answer.tool === undefined && answer.open === undefined) {
      throw new Error('neither last, wtmpdb nor who is available on the machine');
    }
    const nowMs = clock.now();
    const { sessions, via, loggedIn } = sessionsToRecord(answer);
    // What the daily clean-up has taken would come back with every poll.
    const retained = sessions.filter(({ beginMs, endMs, endReason }) => {
      return endReason === null || (endMs ?? beginMs) >= nowMs - this.retentionDays * DAY_MS;
    });
    const options = {
      nowMs,
      sinceMs,
      loggedIn,
      complete: answer.recordCount < limit,
      deleted: readHostDeletions(store),
    };
    const applied = applyLoginSessions(store, retained, via, options);
    this.#wasRead = true;
    markStarted(store, 'sessions', nowMs);
    return { ...applied, via };
  }

  /** From when on logins are recorded. Decided once, and again after the deletion of everything. */
  #startTimeMs(): number {
    const { clock, config, store } = this.host;
    const isWiped = isSeedPending(store, 'sessions');
    const stored = store.kvGet(REMOTE_KV.sessionsSince);
    if (!isWiped && typeof stored === 'number') return stored;
    const withHistory = !isWiped && config.importHistory && isFirstStart(store, 'sessions');
    const sinceMs = clock.now() - (withHistory ? LOGIN_SESSIONS_BACKFILL_DAYS * DAY_MS : 0);
    store.kvSet(REMOTE_KV.sessionsSince, sinceMs);
    markSeeded(store, 'sessions');
    return sinceMs;
  }
}
