import { DEFAULT_AGENT_OPTIONS } from '../../../../core/agents/agentOptions.js';
import { deriveSession } from '../../../../core/agents/deriveSession.js';
import { sessionBlockSignals } from '../../../../core/agents/sessionBlocks.js';
import { SESSION_KV_PREFIX } from '../../../../core/claude/claudeSource.js';
import { CODEX_SESSION_KV_PREFIX } from '../../../../core/codex/codexSource.js';
import { sshSessionId } from '../../../../core/model/signalIds.js';
import { createScopedStore } from '../../../../core/remote/scopedStore.js';
import type { NoteStore, SignalStore } from '../../../../core/store/contract.js';
import { keyBelow } from '../../../../core/store/kvKeys.js';
import type { SessionState } from '../../../../shared/agents/session.js';
import { startOfLocalDay } from '../../../../shared/attribution/localDays.js';
import { newNoteId } from '../../../../shared/model/notes.js';
import type { StoredSignal } from '../../../../shared/model/signals.js';
import { REDACTED_PROCESS_NAME } from '../../../../shared/model/signals.js';
import { type At, Dice, intervalRow, timesOf } from './dayGrid.js';
import {
  FIXTURE_COLOUR_CHECK,
  FIXTURE_COMMITTER,
  FIXTURE_NOTE_TEXTS,
  FIXTURE_REMOTE_SOURCE,
  FIXTURE_SSH_SESSION,
  REMOTE_REPO,
} from './facts.js';
import { machineRows } from './machineRows.js';
import { claudeSessions, codexSession, remoteSession } from './sessions.js';
import { windowRows } from './windowRows.js';
import { commitRow, fileRow, fileRows, gitRows } from './workRows.js';

/**
 * What was written: rows by type, windows by `window.active:<process>`, the remote host's rows as `remote.<id>`, and
 * `<agent>.sessions` and `<agent>.sessionWorkspaces`.
 */
export type Seeded = Readonly<Record<string, number>>;

/** The ids of the day's notes. */
export interface FixtureNotes {
  readonly morning: string;
  readonly review: string;
  readonly evening: string;
}

interface Day {
  readonly dayStartMs: number;
}

const PROCESS_PREFIX = 'window.active:';

/** Writes a working day with every kind of signal, the same one every time. */
export function seedSyntheticDay(store: SignalStore, { dayStartMs }: Day): Seeded {
  const at = timesOf(dayStartMs);
  // Windows, files, commits and prompts draw in this order. What is added to the day must not draw before them.
  const dice = new Dice();
  const rows = [...machineRows(at), ...windowRows(at, dice), ...fileRows(at, dice), ...gitRows(at, dice)];
  const claude = claudeSessions(at, dice);
  rows.push(...claude.flatMap((state) => storeSession(store, 'claude-code', state)));
  rows.push(...storeSession(store, 'codex', codexSession(at)));
  store.upsertMany(rows);

  const remote = remoteSession(at);
  const remoteRows = seedRemoteEvening(store, at, remote);
  return {
    ...countRows([...rows, ...remoteRows]),
    [`remote.${FIXTURE_REMOTE_SOURCE.id}`]: remoteRows.length,
    'claude.sessions': claude.length + 1,
    'claude.sessionWorkspaces': new Set([...claude, remote].map(({ project }) => project)).size,
    'codex.sessions': 1,
    'codex.sessionWorkspaces': 1,
  };
}

/** The two without an end can still get one. */
export function seedFixtureNotes(store: NoteStore, { dayStartMs }: Day): FixtureNotes {
  const at = timesOf(dayStartMs);
  const save = (time: number, endMs: number | null, text: string, workspace: string | null) => {
    const [id, writtenMs] = [newNoteId(), endMs ?? time];
    store.saveNote({ id, time, endMs, noEnd: false, text, workspace, createdMs: writtenMs, updatedMs: writtenMs });
    return id;
  };
  const [plan, review, verdict, stuck] = FIXTURE_NOTE_TEXTS;
  return {
    morning: save(at('08:05'), null, plan, FIXTURE_COLOUR_CHECK.aurora.context),
    review: save(at('13:20'), at('14:05'), `${review}\n${verdict}`, FIXTURE_COLOUR_CHECK.helios.context),
    evening: save(at('16:45'), null, stuck, null),
  };
}

/** Makes the synthetic day the second one of the recording. */
export function seedDayBefore(store: SignalStore, { dayStartMs }: Day): void {
  const at = timesOf(startOfLocalDay(dayStartMs - 1));
  store.upsert(intervalRow('computer.active', at('09:00'), at('17:00'), { endReason: 'quit', beginSource: 'boot' }));
}

/** The applications of the day that have a name. */
export function seededProcessNames(seeded: Seeded): string[] {
  return Object.keys(seeded)
    .filter((key) => key.startsWith(PROCESS_PREFIX))
    .map((key) => key.slice(PROCESS_PREFIX.length))
    .filter((name) => name !== '' && name !== REDACTED_PROCESS_NAME);
}

/** Answers the rows of its blocks, which are still to be written. */
function storeSession(store: SignalStore, agent: 'claude-code' | 'codex', state: SessionState): StoredSignal[] {
  store.kvSet(keyBelow(agent === 'codex' ? CODEX_SESSION_KV_PREFIX : SESSION_KV_PREFIX, state.sessionId), state);
  return sessionBlockSignals(deriveSession(state, DEFAULT_AGENT_OPTIONS, agent), DEFAULT_AGENT_OPTIONS);
}

/** After this machine was shut down and before 19:00: apart from all that is counted, and inside the day's axis. */
function seedRemoteEvening(base: SignalStore, at: At, session: SessionState): StoredSignal[] {
  const store = createScopedStore(base, FIXTURE_REMOTE_SOURCE.id);
  const change = (time: string, name: string, count: number) => {
    const file = `${REMOTE_REPO}/src/${name}`;
    return fileRow(file, at(time), { FilePath: file, count, burst: false });
  };
  const rows: StoredSignal[] = [
    ...storeSession(store, 'claude-code', session),
    change('18:42', 'health.ts', 4),
    change('18:49', 'routes.ts', 2),
    commitRow(at('18:57'), {
      Id: 'd'.repeat(40),
      ChangeSetComment: 'Healthcheck-Endpunkt',
      Committer: FIXTURE_COMMITTER,
      Changes: 2,
      ArtifactUri: REMOTE_REPO,
      branch: 'feat/4712-healthcheck',
    }),
    {
      id: sshSessionId('demo', FIXTURE_SSH_SESSION.tty, at('18:41')),
      type: 'ssh.session',
      beginMs: at('18:41'),
      endMs: at('18:58'),
      data: { user: 'demo', ...FIXTURE_SSH_SESSION, via: 'last', endReason: 'logout' },
    },
  ];
  store.upsertMany(rows);
  return rows;
}

function countRows(rows: readonly StoredSignal[]): Seeded {
  const keys = rows.flatMap(({ type, data }) =>
    type === 'window.active' ? [type, PROCESS_PREFIX + data['ProcessName']] : [type],
  );
  return Object.fromEntries([...Map.groupBy(keys, (key) => key)].map(([key, each]) => [key, each.length]));
}
