/** The platform hands out no network names until the user grants location access. */
export const WIFI_LOCATION_DENIED = 'wifi_location_denied';

/** There is nothing to read on this machine. */
export const WIFI_UNSUPPORTED = 'wifi_unsupported';

export type WifiErrorCode = typeof WIFI_LOCATION_DENIED | typeof WIFI_UNSUPPORTED;

/** What a provider rejects with when it knows the reason; the message is one sentence for the user. */
export function wifiError(code: WifiErrorCode, message: string): Error {
  return Object.assign(new Error(message), { code });
}
