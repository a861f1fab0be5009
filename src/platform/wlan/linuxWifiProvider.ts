import type { ProviderStatus, WifiConnection, WifiProvider, WifiScanEntry } from '../../core/providers/ports.js';
import { WIFI_UNSUPPORTED, wifiError } from '../../core/wlan/wifiError.js';
import { errorText } from '../../shared/base/text.js';
import { t } from '../../shared/i18n/texts.js';
import { readTool, ToolError } from '../tools.js';

const LIMITS = { timeoutMs: 8000, maxBytes: 4 * 1024 * 1024 };

/** Their order is the order in every line. */
const NMCLI_FIELDS = 'ACTIVE,SSID,SIGNAL,SECURITY';

/** The terse output says "yes" in every language; older versions translated it. */
const ACTIVE_VALUE = /^(?:yes|ja|oui|s[ií])$/i;

export interface WifiList {
  readonly connection: WifiConnection | null;
  readonly entries: readonly WifiScanEntry[];
}

/** Reads networks through the command-line client of NetworkManager. */
export class LinuxWifiProvider implements WifiProvider {
  #status: ProviderStatus = { status: 'untested', detail: 'no sample taken yet' };

  status(): ProviderStatus {
    return this.#status;
  }

  async current(): Promise<WifiConnection | null> {
    // Never a radio scan for the poll of every minute.
    return (await this.#list('no')).connection;
  }

  async scan(): Promise<readonly WifiScanEntry[]> {
    return (await this.#list('auto')).entries;
  }

  async #list(rescan: 'no' | 'auto'): Promise<WifiList> {
    if (this.#status.status === 'unsupported') return { connection: null, entries: [] };
    try {
      const args = ['-t', '-f', NMCLI_FIELDS, 'dev', 'wifi', 'list', '--rescan', rescan];
      const list = parseNmcliWifi(await readTool('nmcli', args, LIMITS));
      this.#status = { status: 'untested', detail: 'nmcli answered' };
      return list;
    } catch (error) {
      if (error instanceof ToolError && error.failure === 'missing') {
        this.#status = { status: 'unsupported', detail: 'nmcli is not installed (NetworkManager)' };
        throw wifiError(WIFI_UNSUPPORTED, missingText());
      }
      this.#status = { status: 'error', detail: errorText(error) };
      throw error;
    }
  }
}

export function parseNmcliWifi(text: string): WifiList {
  let connection: WifiConnection | null = null;
  const entries: WifiScanEntry[] = [];
  for (const line of text.split(/\r?\n/)) {
    const fields = splitTerseLine(line);
    const [active, ssid, signalText, security] = fields;
    if (fields.length !== 4 || active === undefined || ssid === undefined || !signalText?.trim()) continue;
    const signal = Number(signalText);
    if (!Number.isFinite(signal)) continue;
    const auth = security?.trim() ?? '';
    const network = { ssid, ...(auth !== '' && auth !== '--' && { auth }) };
    entries.push({ ...network, signal });
    if (connection === null && ACTIVE_VALUE.test(active.trim())) connection = network;
  }
  return { connection, entries };
}

/** The fields of a line, which colons separate; a backslash takes the meaning from the character behind it. */
export function splitTerseLine(line: string): string[] {
  const fields: string[] = [];
  let field = '';
  for (let index = 0; index < line.length; index++) {
    const character = line.charAt(index);
    if (character === '\\' && index + 1 < line.length) {
      index += 1;
      field += line.charAt(index);
    } else if (character === ':') {
      fields.push(field);
      field = '';
    } else {
      field += character;
    }
  }
  return [...fields, field];
}

function missingText(): string {
  return t({
    de: 'nmcli ist nicht installiert, WLANs können nicht gelesen werden.',
    en: 'nmcli is not installed, Wi-Fi networks cannot be read.',
  });
}
