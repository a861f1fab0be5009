/** Prints the time over there, for `parseRemoteTimeMs`. */
export const REMOTE_TIME_COMMAND = 'date +%s%N';

/** From this difference between the two clocks on, the user is told. No recorded time is ever corrected. */
export const CLOCK_SKEW_WARN_MS = 5_000;

export function parseRemoteTimeMs(text: string): number | undefined {
  const time = text.trim();
  if (/^\d{16,}$/.test(time)) return Number(time.slice(0, -6));
  // A `date` without nanoseconds leaves their place holder standing.
  const seconds = /^(\d{9,11})(?:%?N)?$/.exec(time)?.[1];
  return seconds === undefined ? undefined : Number(seconds) * 1000;
}

/** How far the clock over there is ahead. It was read somewhere between the two local times. */
export function clockSkewMs(localBeforeMs: number, localAfterMs: number, remoteTime: string): number | undefined {
  const remoteMs = parseRemoteTimeMs(remoteTime);
  return remoteMs === undefined ? undefined : Math.round(remoteMs - (localBeforeMs + localAfterMs) / 2);
}
