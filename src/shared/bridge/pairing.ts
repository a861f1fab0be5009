/** The origin of a calendar as the pairing views label it. */
export interface UiEnvironment {
  /** Text of the chip, in the language of the moment; null for none. */
  readonly environment: string | null;
  readonly testEnvironment: boolean;
}

/** A question to pair that waits for the user. */
export interface UiPairingRequest extends UiEnvironment {
  readonly request: string;
  readonly origin: string;
  /** The browser the question names. */
  readonly client: string;
  readonly createdAtMs: number;
  /** Time left when the list was made: the window counts on its own clock. */
  readonly expiresInMs: number;
}

export type PairingAnswer =
  { readonly ok: true; readonly granted: boolean } | { readonly ok: false; readonly message: string };

/** Everything the pairing area shows. */
export interface UiPairing {
  /** In the order of the configuration. */
  readonly origins: readonly UiOrigin[];
  readonly apiEnabled: boolean;
  /** Where the API listens; null while it doesn't. */
  readonly apiAddress: string | null;
  /** The configured port, which may differ from the one in `apiAddress`. */
  readonly apiPort: number;
  /** The newest first. */
  readonly accessLog: readonly UiAccess[];
  /** The oldest first. */
  readonly requests: readonly UiPairingRequest[];
}

export interface UiOrigin extends UiEnvironment {
  readonly origin: string;
  readonly removable: boolean;
  /** The newest first. */
  readonly tokens: readonly UiToken[];
}

/** A token without its value, which only its creation tells. */
export interface UiToken {
  readonly id: string;
  readonly label: string;
  readonly createdAtMs: number;
  readonly lastUsedMs: number | null;
}

/** One request to the API. */
export interface UiAccess {
  readonly atMs: number;
  readonly origin: string | null;
  readonly path: string;
  readonly status: number;
  readonly outcome: string;
  readonly detail?: string;
}

export interface TokenCreated {
  readonly origin: string;
  /** The value itself: it leaves the main process this one time. */
  readonly token: string;
  readonly record: UiToken;
  readonly apiAddress: string | null;
}

export interface OriginRemoved {
  readonly revokedTokens: number;
  readonly pairing: UiPairing;
  /** The address is gone, but something about it needs the user's attention. */
  readonly warning?: string;
}

/** What the pairing area changes of the API: its switch, its port or both. */
export interface ApiChange {
  readonly enabled?: boolean;
  readonly port?: number;
}
