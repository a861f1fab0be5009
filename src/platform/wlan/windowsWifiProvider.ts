import type { ProviderStatus, WifiConnection, WifiProvider, WifiScanEntry } from '../../core/providers/ports.js';
import { WIFI_LOCATION_DENIED, WIFI_UNSUPPORTED, wifiError } from '../../core/wlan/wifiError.js';
import { firstLine } from '../../shared/base/text.js';
import { t } from '../../shared/i18n/texts.js';
import { NOT_SAMPLED, type ProviderState, reportStatus } from '../providerState.js';
import { runTool, ToolError, type ToolOutput } from '../tools.js';
import {
  decodeNetshOutput,
  isNetshLocationError,
  isNetshWithoutWlan,
  parseNetshInterfaces,
  parseNetshNetworks,
} from './netshOutput.js';

const LIMITS = { timeoutMs: 8000, maxBytes: 4 * 1024 * 1024 };

/** Reads network names through the system's own tool. An adapter may come and go, so every sample asks again. */
export class WindowsWifiProvider implements WifiProvider {
  #state: ProviderState = NOT_SAMPLED;

  status(): ProviderStatus {
    return reportStatus(this.#state);
  }

  async current(): Promise<WifiConnection | null> {
    const text = await this.#read(['wlan', 'show', 'interfaces'], (each) => parseNetshInterfaces(each) !== null);
    if (text === null) return null;
    const connection = parseNetshInterfaces(text);
    this.#state = { status: 'ok', detail: connection ? 'connected' : 'not connected' };
    return connection;
  }

  async scan(): Promise<readonly WifiScanEntry[]> {
    const args = ['wlan', 'show', 'networks', 'mode=bssid'];
    const text = await this.#read(args, (each) => parseNetshNetworks(each).length > 0);
    return text === null ? [] : parseNetshNetworks(text);
  }

  /** What the tool printed; null when there is no WLAN here and that was already reported. */
  async #read(args: readonly string[], namesNetworks: (text: string) => boolean): Promise<string | null> {
    const { text, failure } = await netsh(args);
    if (failure === null && namesNetworks(text)) return text;
    if (isNetshLocationError(text)) {
      this.#state = { status: 'error', detail: windowsLocationHint };
      throw wifiError(WIFI_LOCATION_DENIED, windowsLocationHint());
    }
    if (isNetshWithoutWlan(text)) {
      if (this.#state.status === 'unsupported') return null;
      this.#state = { status: 'unsupported', detail: noWlanDetail };
      throw wifiError(WIFI_UNSUPPORTED, noWlanText());
    }
    if (failure !== null) {
      this.#state = { status: 'error', detail: failure.message };
      throw failure;
    }
    return text;
  }
}

/** Both streams as one text: the tool does not care where it explains a failure. */
async function netsh(args: readonly string[]): Promise<{ readonly text: string; readonly failure: Error | null }> {
  try {
    return { text: joined(await runTool('netsh', args, LIMITS)), failure: null };
  } catch (error) {
    if (!(error instanceof ToolError)) throw error;
    const text = joined(error.output);
    return { text, failure: new Error(`netsh: ${firstLine(text) || error.reason}`) };
  }
}

function joined({ stdout, stderr }: ToolOutput): string {
  return `${decodeNetshOutput(stdout)}\n${decodeNetshOutput(stderr)}`;
}

function windowsLocationHint(): string {
  return t({
    de: 'Windows gibt WLAN-Namen nur mit Standortzugriff heraus: Einstellungen › Datenschutz und Sicherheit › Standort › „Standortdienste“ und „Desktop-Apps den Zugriff auf Ihren Standort erlauben“ einschalten.',
    en: 'Windows only hands out Wi-Fi names with location access: turn on Settings › Privacy & security › Location › “Location services” and “Let desktop apps access your location”.',
  });
}

function noWlanDetail(): string {
  return t({
    de: 'kein WLAN-Adapter oder WLAN-Dienst auf diesem Rechner',
    en: 'no WLAN adapter or WLAN service on this machine',
  });
}

function noWlanText(): string {
  return t({
    de: 'Kein WLAN-Adapter oder WLAN-Dienst auf diesem Rechner.',
    en: 'No Wi-Fi adapter or Wi-Fi service on this machine.',
  });
}
