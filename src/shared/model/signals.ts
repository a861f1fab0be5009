import { trimEndOf } from '../base/text.js';
import { isPlainObject } from './validation.js';

/** Every signal type, in the order in which statistics and settings list them. */
export const SIGNAL_TYPES = [
  'computer.active',
  'user.active',
  'session.locked',
  'window.active',
  'file.changed',
  'git.commit',
  'git.checkout',
  'git.event',
  'agent.block',
  'audio.capture',
  'wifi.connected',
  'wifi.scan',
  'ssh.session',
  'tracker.paused',
  'tracker.error',
] as const;

export type SignalType = (typeof SIGNAL_TYPES)[number];

/** A point has no end, a duration covers the range from its begin up to its end. */
export type SignalKind = 'point' | 'duration';

export const SIGNAL_KIND_BY_TYPE: Readonly<Record<SignalType, SignalKind>> = {
  'computer.active': 'duration',
  'user.active': 'duration',
  'session.locked': 'duration',
  'window.active': 'duration',
  'file.changed': 'duration',
  'git.commit': 'point',
  'git.checkout': 'point',
  'git.event': 'point',
  'agent.block': 'duration',
  'audio.capture': 'duration',
  'wifi.connected': 'duration',
  'wifi.scan': 'point',
  'ssh.session': 'duration',
  'tracker.paused': 'duration',
  'tracker.error': 'duration',
};

/** The fields of a row, as its type defines them. A reader takes none of them for granted. */
export type SignalData = Readonly<Record<string, unknown>>;

/** One recorded observation. */
export interface StoredSignal {
  /** Derived from what the row describes: writing the same thing again replaces the row. */
  readonly id: string;
  /** A row of another program version may carry a type that is not in the list, so a lookup needs a fallback. */
  readonly type: SignalType;
  /** UTC epoch milliseconds, like every time of a row. */
  readonly beginMs: number;
  /** Exclusive end; null for a point. An interval that still grows ends at its last observation. */
  readonly endMs: number | null;
  readonly data: SignalData;
  /** Id of the remote host that the row comes from; absent for this machine. */
  readonly source?: string;
}

// The data records are type aliases, not interfaces: only those fit `SignalData` without a cast.

export type ComputerActiveData = {
  /** Null while the interval is open. */
  readonly endReason: 'suspend' | 'shutdown' | 'quit' | 'unclean' | null;
  readonly beginSource: 'boot' | 'trackerStart' | 'resume';
};

export type UserActiveData = {
  readonly idleThresholdSec: number;
  /** Null while the interval is open. */
  readonly endReason: 'idle' | 'lock' | 'suspend' | 'quit' | 'missedSuspend' | 'unclean' | null;
};

export type SessionLockedData = Readonly<Record<string, never>>;

/** The process name of a redacted window; no real process bears it. */
export const REDACTED_PROCESS_NAME = 'redacted';

export type WindowActiveData = {
  readonly ProcessId: number | null;
  readonly ProcessName: string;
  readonly WindowTitle: string;
  /** Path of the executable. */
  readonly FileName: string;
  /** An exclusion rule blacked the window out: the time is kept, the identity is not. */
  readonly redacted: boolean;
  readonly ProductName?: string;
  readonly bundleId?: string;
};

export type FileChangeKinds = {
  readonly create: number;
  readonly update: number;
  readonly delete: number;
};

/** A folder below a watched root in which many of the root's changes happened. */
export type BurstFolder = {
  readonly path: string;
  readonly count: number;
  readonly kinds: FileChangeKinds;
};

export type FileChangedData = {
  /** The changed file; the watched root for the collective row of a burst. */
  readonly FilePath: string;
  readonly count: number;
  readonly burst: boolean;
  readonly kinds: FileChangeKinds;
  /** Only in the collective row of a burst. */
  readonly folders?: readonly BurstFolder[];
};

/** A folder of a commit, relative to the work tree, with the changed files at any depth below it. */
export type CommitFolder = {
  readonly path: string;
  readonly count: number;
};

export type GitCommitData = {
  /** The full hash. */
  readonly Id: string;
  readonly ChangeSetComment: string;
  /** Name and e-mail of the author, despite the field's name. */
  readonly Committer: string;
  /** Changed files; null when git listed none. */
  readonly Changes: number | null;
  /** The work tree that made the commit. */
  readonly ArtifactUri: string;
  readonly branch?: string;
  readonly insertions?: number;
  readonly deletions?: number;
  readonly folders?: readonly CommitFolder[];
};

export type GitCheckoutData = {
  readonly from: string;
  readonly to: string;
  readonly ArtifactUri: string;
};

export type GitEventData = {
  readonly kind: GitEventKind;
  readonly ref: string;
  readonly detail: string;
  readonly ArtifactUri: string;
};

export type AgentBlockData = {
  readonly agent: AgentKind;
  readonly sessionId: string;
  readonly project: string;
  readonly promptCount: number;
  readonly title?: string;
};

export type AudioCaptureData = {
  readonly ProcessName: string;
  readonly FileName: string;
  readonly source: 'microphone';
  readonly packageId?: string;
};

export type WifiConnectedData = {
  /** Empty for a hidden network. */
  readonly SSID: string;
  readonly auth?: string;
};

export type WifiNetwork = {
  readonly SSID: string;
  /** 0 to 100. */
  readonly signal: number;
  readonly auth?: string;
};

export type WifiScanData = {
  readonly networks: readonly WifiNetwork[];
};

export type SshSessionData = {
  readonly user: string;
  readonly tty: string;
  /** The client of the login. Never described and never served by the API. */
  readonly from?: string;
  readonly via: 'last' | 'wtmpdb' | 'who';
  /** Null while the user is still logged in. */
  readonly endReason: 'logout' | 'crash' | 'down' | 'gone' | null;
};

export type TrackerPausedData = {
  readonly reason: string;
};

export type TrackerErrorData = {
  readonly collector: string;
  readonly code: string;
};

/** The source id of this machine in the database and in the API. */
export const LOCAL_SOURCE = 'local';

/** The shape of a remote host's id. `local` fits it and is reserved. */
export const SOURCE_ID_PATTERN = /^[a-z0-9][a-z0-9-]{0,31}$/;

export function isRemoteSourceId(value: unknown): value is string {
  return typeof value === 'string' && value !== LOCAL_SOURCE && SOURCE_ID_PATTERN.test(value);
}

/** The source as the database and the API spell it. */
export function sourceIdOf(signal: { readonly source?: string | null }): string {
  return signal.source ?? LOCAL_SOURCE;
}

/** Which network the machine was in says nothing about the work. */
export const CONTEXT_IGNORED_SIGNAL_TYPES: readonly SignalType[] = ['wifi.connected', 'wifi.scan'];

/** The types that work contexts and topics are computed from. */
export const CONTEXT_SIGNAL_TYPES: readonly SignalType[] = SIGNAL_TYPES.filter(
  (type) => !CONTEXT_IGNORED_SIGNAL_TYPES.includes(type),
);

/** Data fields that the API leaves out of a type it serves; the window still shows them. */
export const API_REDACTED_DATA_FIELDS: ReadonlyMap<SignalType, readonly string[]> = new Map([
  ['ssh.session', ['from']],
]);

/** In the order in which the API documents them. */
export const GIT_EVENT_KINDS = ['merge', 'pull', 'rebase', 'reset', 'cherry-pick', 'stash', 'push'] as const;

export type GitEventKind = (typeof GIT_EVENT_KINDS)[number];

/** In the order in which the API documents them. */
export const AGENT_KINDS = ['claude-code', 'codex', 'copilot'] as const;

export type AgentKind = (typeof AGENT_KINDS)[number];

export const AGENT_NAMES: Readonly<Record<AgentKind, string>> = {
  'claude-code': 'Claude Code',
  codex: 'Codex',
  copilot: 'Copilot',
};

/** The agent a stored or received value names. Rows from before there were several agents name none. */
export function asAgentKind(value: unknown): AgentKind {
  return value === 'codex' || value === 'copilot' ? value : 'claude-code';
}

/** Longest line of a commit message that a description shows whole, in UTF-16 code units. */
const MAX_COMMIT_LINE_LENGTH = 120;

/** One English line about a signal, as the API serves it. Takes anything and never fails. */
export function describeSignal(signal: unknown): string {
  if (!isPlainObject(signal)) return 'Signal';
  const data = isPlainObject(signal['data']) ? signal['data'] : {};
  const text = (field: string) => textOf(data[field]);
  switch (signal['type']) {
    case 'computer.active':
      return 'Computer running';
    case 'user.active':
      return 'User active';
    case 'session.locked':
      return 'Session locked';
    case 'window.active': {
      const process = text('ProcessName') || 'Unknown application';
      if (data['redacted'] === true) return `${process} (redacted)`;
      return [process, text('WindowTitle')].filter(Boolean).join(' – ');
    }
    case 'file.changed':
      return describeFileChange(data);
    case 'git.commit':
      return describeCommit(text('Id'), data['ChangeSetComment']);
    case 'git.checkout':
      return `checkout ${text('from') || '?'} → ${text('to') || '?'}`;
    case 'git.event':
      return [text('kind') || 'git', text('ref')].filter(Boolean).join(' ');
    case 'agent.block': {
      const agent = AGENT_NAMES[asAgentKind(data['agent'])];
      const label = text('title') || text('project');
      return label ? `${agent}: ${label}` : `${agent} session`;
    }
    case 'audio.capture': {
      const process = text('ProcessName');
      return process && process !== 'redacted' ? `Microphone in use by ${process}` : 'Microphone in use';
    }
    case 'wifi.connected':
      return text('SSID') ? `Connected to WLAN ${text('SSID')}` : 'Connected to a hidden WLAN';
    case 'wifi.scan': {
      const count = Array.isArray(data['networks']) ? data['networks'].length : 0;
      return `WLAN scan: ${count} ${count === 1 ? 'network' : 'networks'} in reach`;
    }
    case 'ssh.session': {
      const who = [text('user'), text('tty')].filter(Boolean).join(' on ');
      const login = who ? `SSH login ${who}` : 'SSH login';
      return data['endReason'] === null ? `${login}, still logged in` : login;
    }
    case 'tracker.paused':
      return text('reason') ? `Tracker paused: ${text('reason')}` : 'Tracker paused';
    case 'tracker.error': {
      if (!text('collector')) return 'Collector failed';
      const failure = `Collector ${text('collector')} failed`;
      return text('code') ? `${failure}: ${text('code')}` : failure;
    }
    default:
      return 'Signal';
  }
}

function textOf(value: unknown): string {
  if (typeof value === 'string') return value.trim();
  return typeof value === 'number' && Number.isFinite(value) ? String(value) : '';
}

function describeFileChange(data: SignalData): string {
  const count = data['count'];
  let line = textOf(data['FilePath']) || 'Unknown path';
  if (typeof count === 'number' && Number.isFinite(count)) line += count === 1 ? ' (1 change)' : ` (${count} changes)`;
  if (data['burst'] !== true) return line;
  const folders = burstFolderNames(data['folders'], textOf(data['FilePath']));
  return folders.length > 0 ? `${line}, burst in ${folders.join(', ')}` : `${line}, burst`;
}

/** The folders of a burst, each named by its part below the watched root. */
function burstFolderNames(folders: unknown, root: string): string[] {
  if (!Array.isArray(folders)) return [];
  const rootKey = trimEndOf(root.replaceAll('\\', '/'), '/').toLowerCase();
  return folders
    .map((folder) => (isPlainObject(folder) && typeof folder['path'] === 'string' ? folder['path'].trim() : ''))
    .filter((path) => path !== '')
    .map((path) => {
      const key = path.replaceAll('\\', '/').toLowerCase();
      // A letter that changes its length in lower case would shift the cut.
      const isBelowRoot = rootKey !== '' && key.length === path.length && key.startsWith(`${rootKey}/`);
      return isBelowRoot ? path.slice(rootKey.length + 1) : path;
    });
}

function describeCommit(hash: string, message: unknown): string {
  const line = textOf(message).split('\n', 1)[0]?.trimEnd();
  if (!line) return hash ? `Commit ${hash.slice(0, 8)}` : 'Commit';
  if (line.length <= MAX_COMMIT_LINE_LENGTH) return line;
  // The cut may fall into a character of two code units: drop its half.
  return `${line.slice(0, MAX_COMMIT_LINE_LENGTH - 1).replace(/\p{Cs}$/u, '')}…`;
}
