/**
 * What the collectors want to know from the operating system. Implementations live under
 * `src/platform`. Times are UTC epoch milliseconds, durations are seconds unless the name says otherwise.
 */

/** Seconds since the last input, and the lock state, of the user's session. Synchronous. */
export interface IdleProvider {
  /** Seconds since the last keyboard or mouse input, never negative. */
  getIdleSeconds(): number;
  /** Null when the platform cannot tell, which is not the same as unlocked. */
  isLocked(): boolean | null;
}

export type PowerEvent = 'suspend' | 'resume' | 'lock' | 'unlock' | 'shutdown';

export interface PowerEvents {
  /** Answers a function that removes the listener again; calling it twice is harmless. */
  on(listener: (event: PowerEvent) => void): () => void;
}

/**
 * `ok`: delivers data on a verified platform. `untested`: no sample yet, an unverified platform, or
 * a permission is missing that empties part of every sample. `error`: the last sample failed.
 * `unsupported`: the platform cannot deliver.
 */
export interface ProviderStatus {
  readonly status: 'ok' | 'untested' | 'error' | 'unsupported';
  /** One line for the status list, in the language of the moment. */
  readonly detail?: string;
}

/** One sample of the window in front. */
export interface ActiveWindowInfo {
  /** Null when the platform gives none. */
  readonly processId: number | null;
  /** Empty when unknown. */
  readonly processName: string;
  /** Path of the owner's executable; empty when unknown. */
  readonly path: string;
  /** Empty when unknown or withheld. */
  readonly title: string;
  /** macOS only. */
  readonly bundleId?: string;
  readonly productName?: string;
}

export interface WindowProvider {
  /** Null when no window is in front. Rejects when it cannot tell. */
  getActiveWindow(): Promise<ActiveWindowInfo | null>;
  status(): ProviderStatus;
}

/** An application that holds a capture device right now. */
export interface CapturingApp {
  /** Empty where the platform names no process. */
  readonly processName: string;
  readonly pid?: number;
  readonly path?: string;
  /** Windows only: the package of a store application. */
  readonly packageId?: string;
}

export interface MicrophoneProvider {
  /** Who captures right now. Rejects when it cannot tell. */
  listCapturing(): Promise<readonly CapturingApp[]>;
  status(): ProviderStatus;
}

export interface WifiConnection {
  /** Empty for a hidden network. */
  readonly ssid: string;
  /** Label of the authentication, such as "WPA2-Personal". */
  readonly auth?: string;
}

/** An access point in reach. Hardware addresses are never read. */
export interface WifiScanEntry {
  readonly ssid: string;
  /** 0 to 100. */
  readonly signal: number;
  readonly auth?: string;
}

export interface WifiProvider {
  /** False when only the connected network can be read; `scan` is then never called. */
  readonly listsNearby?: boolean;
  /** Null when not connected. A rejection may carry a `code` that begins with "wifi_". */
  current(): Promise<WifiConnection | null>;
  scan(): Promise<readonly WifiScanEntry[]>;
  status(): ProviderStatus;
}

export type FileChangeKind = 'create' | 'update' | 'delete';

export interface FileChangeEvent {
  readonly path: string;
  readonly kind: FileChangeKind;
  /** When the change was delivered. */
  readonly atMs: number;
  /** The watched folder it came from, as it was passed to `watch`. */
  readonly root: string;
}

export interface WatcherStatus {
  readonly backend?: string;
  /** The folders with a live subscription. */
  readonly watching: readonly string[];
  readonly skipped: readonly { readonly root: string; readonly reason: string }[];
  readonly error?: string;
}

export interface FileWatcher {
  /**
   * Subscribes to each root and everything below it. Answers a function that ends every
   * subscription. Roots that cannot be watched are named by `status`.
   */
  watch(
    roots: readonly string[],
    ignoreGlobs: readonly string[],
    listener: (events: readonly FileChangeEvent[]) => void,
  ): Promise<() => Promise<void>>;
  status(): WatcherStatus;
}
