// Loaded only there: it brings a native module.
const windows = process.platform === 'win32' ? await import('./windowsTimeZone.js') : null;

/** What moves this process into a new zone of the machine. Null where Node.js can be made to look itself. */
export function createZoneWatch(): { catchUp(): Promise<void> } | null {
  return windows && new windows.WindowsTimeZone();
}
