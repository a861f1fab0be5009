import type { ErrorInterval } from './trackerErrors.js';

/** One line of the collector list. */
export interface CollectorStatus {
  readonly id: string;
  readonly status: 'ok' | 'error' | 'disabled' | 'unsupported' | 'untested';
  readonly detail?: string;
}

/** What the tracker is doing right now. */
export interface TrackerStatus {
  readonly recording: boolean;
  readonly paused: boolean;
  /** Null for a pause without an end, and when not paused. */
  readonly pausedUntilMs: number | null;
  readonly pauseReason: string | null;
  readonly apiEnabled: boolean;
  /** The port the API listens on; null while it doesn't. */
  readonly apiPort: number | null;
  readonly databasePath: string;
  readonly collectors: readonly CollectorStatus[];
  /** Open failures, sorted by collector. */
  readonly errors: readonly ErrorInterval[];
  /** Rows of today by signal type. */
  readonly countsToday: ReadonlyMap<string, number>;
  readonly idleSeconds: number | null;
  /** Absent when the platform cannot tell. */
  readonly locked?: boolean;
}

/** The live state of one configured remote host. */
export interface RemoteHostStatus {
  readonly id: string;
  readonly label: string;
  readonly state: 'disabled' | 'connected' | 'connecting' | 'error' | 'disconnected';
  /** One line in the language of the moment. */
  readonly text: string;
  readonly hint?: string;
  readonly lastOkMs?: number;
  readonly clockSkewMs?: number;
  readonly repos?: number;
}

/** Who records here, as the API tells it. */
export interface TrackerInfo {
  readonly name: string;
  readonly version: string;
  readonly deviceName: string;
  readonly platform: string;
  /** IANA name. */
  readonly timeZone: string;
  readonly collectors: readonly CollectorStatus[];
  readonly sources: readonly InfoSource[];
}

/** A machine whose signals are recorded. */
export interface InfoSource {
  /** `local`, or the id of a remote host. */
  readonly id: string;
  readonly label: string;
  readonly kind: 'local' | 'ssh';
  readonly state: 'ok' | 'paused' | RemoteHostStatus['state'];
  /** The last answered request. */
  readonly lastOkMs?: number;
  /** The clock over there minus the one here. */
  readonly clockSkewMs?: number;
}
