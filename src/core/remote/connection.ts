import { t } from '../../shared/i18n/texts.js';

/** Runs scripts in a POSIX shell of a remote machine. Everything that reads such a machine is written against this. */
export interface RemoteExecutor {
  /** A script that fails is an answer. Rejects only with a `RemoteShellError`. */
  exec(script: string, limits?: ExecLimits): Promise<ShellResponse>;
}

export interface ExecLimits {
  /** Counted from the moment the request is sent. */
  readonly timeoutMs?: number;
  /** Of the standard output. */
  readonly maxBytes?: number;
}

export interface ShellResponse {
  /** Byte for byte. */
  readonly stdout: Buffer;
  /** Only its start. */
  readonly stderr: string;
  readonly exitCode: number;
}

/** One lasting connection to a machine. Its requests run one at a time, and the first one connects. */
export interface RemoteConnection extends RemoteExecutor {
  /** The home folder over there; undefined before the first connection. */
  readonly home: string | undefined;
  status(): RemoteShellStatus;
  /** Tells every change of the status; answers the function that ends this. */
  onStatus(listener: (status: RemoteShellStatus) => void): () => void;
  /** Forgets the pause after failures: the next request connects at once. */
  resetBackoff(): void;
  /** Ends the connection and every request made until now. A later one connects again. */
  close(): void;
}

export interface RemoteShellStatus {
  readonly state: 'idle' | 'connecting' | 'connected' | 'error';
  readonly errorKind?: RemoteErrorKind;
  /** In the language of the moment of the failure, like the hint. */
  readonly message?: string;
  readonly hint?: string;
  readonly detail?: string;
  /** The last answered request. */
  readonly lastOkMs?: number;
  readonly home?: string;
  /** The clock over there minus the one here. */
  readonly clockSkewMs?: number;
  /** The end of the pause after a failure. */
  readonly retryAtMs?: number;
}

/** `overflow` is an answer that grew too large: the connection itself was fine. */
export type RemoteErrorKind =
  'closed' | 'timeout' | 'protocol' | 'overflow' | 'hostKey' | 'config' | 'auth' | 'network' | 'unknown';

export interface ConnectionFailure {
  readonly kind: RemoteErrorKind;
  readonly message: string;
  /** What the user can do. */
  readonly hint?: string | undefined;
  /** What the client or the system said. */
  readonly detail?: string | undefined;
  /** Only when the request was refused without an attempt. */
  readonly retryAtMs?: number | undefined;
}

export class RemoteShellError extends Error implements ConnectionFailure {
  override readonly name = 'RemoteShellError';
  readonly kind: RemoteErrorKind;
  readonly hint: string | undefined;
  readonly detail: string | undefined;
  readonly retryAtMs: number | undefined;

  constructor({ kind, message, hint, detail, retryAtMs }: ConnectionFailure) {
    super(message);
    this.kind = kind;
    this.hint = hint;
    this.detail = detail || undefined;
    this.retryAtMs = retryAtMs;
  }
}

export function connectionClosedError(): RemoteShellError {
  const message = t({ de: 'Die Verbindung wurde geschlossen.', en: 'The connection was closed.' });
  return new RemoteShellError({ kind: 'closed', message });
}

/** Whether the connection is to blame, and not the one request. */
export function isConnectionFailure(error: unknown): error is RemoteShellError {
  return error instanceof RemoteShellError && error.kind !== 'overflow';
}

/** Stands in for the message of a failure that left none. */
export function noConnectionText(): string {
  return t({ de: 'Keine Verbindung.', en: 'No connection.' });
}
