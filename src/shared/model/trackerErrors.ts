/** The sources of this machine that can fail, as error rows, the status and the log name them. */
export const LOCAL_COLLECTORS = [
  'config',
  'computerActive',
  'userActive',
  'sessionLocked',
  'windows',
  'files',
  'git',
  'claude',
  'codex',
  'copilot',
  'microphone',
  'wifi',
  'api',
  'store',
] as const;

/** The parts of a remote host, each a collector of its own beside the host's connection. */
export const REMOTE_PARTS = ['git', 'claude', 'codex', 'copilot', 'sessions', 'files'] as const;

export type LocalCollectorId = (typeof LOCAL_COLLECTORS)[number];
export type RemotePart = (typeof REMOTE_PARTS)[number];

/** `remote:<host id>` is the connection of a remote host, `remote:<host id>:<part>` one of its parts. */
export type CollectorId = LocalCollectorId | `remote:${string}`;

/** Every error code of the program, by the collector that raises it. */
export type ErrorCode =
  // config
  | 'invalid_config'
  // store
  | 'database_locked'
  | 'start_failed'
  | 'database_recovered'
  | 'write_failed'
  | 'integrity_check_failed'
  | 'integrity_check_unfinished'
  | 'checkpoint_failed'
  | 'backup_failed'
  | 'prune_failed'
  // api
  | 'listen_failed'
  // computerActive
  | 'heartbeat_failed'
  | 'power_event_failed'
  // userActive, which also polls for sessionLocked
  | 'idle_poll_failed'
  // windows
  | 'window_poll_failed'
  // files
  | 'watch_failed'
  | 'aggregate_failed'
  | 'flush_failed'
  // git
  | 'git_unavailable'
  | 'discover_failed'
  // microphone
  | 'microphone_poll_failed'
  // polls of git, microphone, wifi and remote hosts; scans of agents and wifi
  | 'poll_failed'
  | 'scan_failed'
  // wifi: the provider's own codes
  | `wifi_${string}`
  // the connection of a remote host: the kind of failure
  | `ssh_${string}`;

/** One condition in which a collector could not work, from its first failure to its last. */
export interface ErrorInterval {
  readonly collector: CollectorId;
  readonly code: ErrorCode;
  readonly beginMs: number;
  /** The last failure while the interval is open, the close time afterwards. */
  readonly endMs: number;
  readonly failureCount: number;
  /** The latest explanation for the user. It may name paths and is never stored. */
  readonly detail?: string;
}

export interface ErrorIntervalChange {
  readonly kind: 'opened' | 'closed';
  readonly interval: ErrorInterval;
}

/** What the machine does not have is no failure of today: only the data area tells of it. */
export function isFailure({ code }: { readonly code?: unknown }): boolean {
  return code !== 'wifi_unsupported';
}
