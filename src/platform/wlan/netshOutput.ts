import type { WifiConnection, WifiScanEntry } from '../../core/providers/ports.js';

// The tool prints its labels in the system's language. What is the same in every language: the words SSID and BSSID,
// the percent sign of a signal, and the place of a line in its block.

/**
 * The authentication of the connected network is the one line that only its label tells, in the five languages known
 * here; the order of the lines differs between versions of Windows. The accent depends on the code page.
 */
const AUTHENTICATION_LINE =
  /^\s*(?:Authentication|Authentifizierung|Authentification|Autenticaci.n|Autenticazione)\s*:\s?(.*)$/i;

/** The network of the first interface that names one; null when none is connected. */
export function parseNetshInterfaces(text: string): WifiConnection | null {
  const lines = text.split(/\r?\n/);
  const at = lines.findIndex((line) => /^\s*SSID\s*:/.test(line));
  if (at < 0) return null;
  const ssid = (lines[at] ?? '').replace(/^\s*SSID\s*:\s?/, '').trimEnd();
  for (const line of lines.slice(at + 1)) {
    // The next interface begins.
    if (/^\s*Name\s*:/i.test(line)) break;
    const auth = AUTHENTICATION_LINE.exec(line)?.[1]?.trim();
    if (auth !== undefined) return auth === '' ? { ssid } : { ssid, auth };
  }
  return { ssid };
}

/** One entry per access point that shows a signal. Their addresses are passed over. */
export function parseNetshNetworks(text: string): WifiScanEntry[] {
  const [, ...networks] = text.split(/^SSID\s+\d+\s*:[^\S\n]?/m);
  return networks.flatMap((network) => {
    const [header = '', ...accessPoints] = network.split(/^[ \t]*BSSID\s+\d+\s*:/m);
    const [ssid = '', ...headerLines] = header.split(/\r?\n/);
    // Network type, authentication, encryption.
    const auth = headerLines.flatMap(valueOfLine)[1] ?? '';
    return accessPoints.flatMap((lines) => {
      const [, ...rest] = lines.split(/\r?\n/);
      const percent = rest.flatMap(valueOfLine).find((value) => /^\d{1,3}\s*%$/.test(value));
      if (percent === undefined) return [];
      return { ssid: ssid.trimEnd(), signal: Number.parseInt(percent, 10), ...(auth !== '' && { auth }) };
    });
  });
}

/** Whether the tool withholds the names because location access is off. */
export function isNetshLocationError(text: string): boolean {
  return /location|standort/i.test(text);
}

export function isNetshWithoutWlan(text: string): boolean {
  return /wlansvc|no wireless interface|keine drahtlose schnittstelle/i.test(text);
}

/**
 * The tool writes in the code page of the console. Read byte by byte, a name with other letters may look wrong, but it
 * does so every time, and so it still tells one network from another.
 */
export function decodeNetshOutput(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}

/** The value of a line "label : value"; nothing for any other line. */
function valueOfLine(line: string): string[] {
  const colon = line.indexOf(':');
  return colon < 0 ? [] : [line.slice(colon + 1).trim()];
}
