import path from 'node:path';
import { brokenAnswer, withoutQuotedAnswer } from '../../core/providers/brokenAnswer.js';
import type { ProviderStatus, WifiConnection, WifiProvider, WifiScanEntry } from '../../core/providers/ports.js';
import { WIFI_LOCATION_DENIED, WIFI_UNSUPPORTED, type WifiErrorCode, wifiError } from '../../core/wlan/wifiError.js';
import { errorText } from '../../shared/base/text.js';
import { t } from '../../shared/i18n/texts.js';
import { type HelperFolders, locateHelper, parseHelperAnswer } from '../helpers.js';
import { readTool } from '../tools.js';

const WIFI_HELPER_NAME = 'wifi-helper';

/**
 * A bundle of its own, because only a bundle can be given location access, without which macOS hands out no network
 * names. The user finds this name in the system settings.
 */
const WIFI_HELPER_BUNDLE = 'Orvane Novlet Wi-Fi.app';

const READ_TIMEOUT_MS = 4000;

/** The helper waits up to 60 s for the user's decision. */
const PROMPT_TIMEOUT_MS = 75_000;

const REQUEST_PERMISSION_ARG = '--request-permission';

const LOCATIONS = ['authorized', 'denied', 'restricted', 'notDetermined', 'servicesOff'] as const;
const WIFI_STATES = ['connected', 'disconnected', 'off', 'none'] as const;

export interface WifiHelperAnswer {
  /** Whether the helper may know where the machine is. */
  readonly location: (typeof LOCATIONS)[number];
  /** `none`: this Mac has no WLAN hardware. */
  readonly wifi: (typeof WIFI_STATES)[number];
  /** Null unless connected. */
  readonly connection: WifiConnection | null;
}

/** Reads the connected network through the program's own helper for macOS; networks in reach are out of its reach. */
export class DarwinWifiProvider implements WifiProvider {
  readonly listsNearby = false;
  #status: ProviderStatus = { status: 'untested', detail: 'no sample taken yet' };
  #helperPath: string | null = null;
  /** Until the user has decided. */
  #prompts = true;

  constructor(private readonly folders: HelperFolders) {}

  status(): ProviderStatus {
    return this.#status;
  }

  async current(): Promise<WifiConnection | null> {
    if (this.#status.status === 'unsupported') return null;
    this.#helperPath ??= locateHelper(
      path.join(WIFI_HELPER_BUNDLE, 'Contents', 'MacOS', WIFI_HELPER_NAME),
      this.folders,
    );
    if (this.#helperPath === null) throw this.#refuse('unsupported', WIFI_UNSUPPORTED, notBuiltText());

    const answer = await this.#ask(this.#helperPath);
    this.#prompts = answer.location === 'notDetermined';
    if (answer.wifi === 'none') throw this.#refuse('unsupported', WIFI_UNSUPPORTED, noWifiText());
    if (answer.location !== 'authorized') throw this.#refuse('error', WIFI_LOCATION_DENIED, macLocationHint());
    const state = answer.connection ? 'connected' : 'not connected';
    this.#status = { status: 'untested', detail: `darwin (${WIFI_HELPER_NAME}): ${state}` };
    return answer.connection;
  }

  async scan(): Promise<readonly WifiScanEntry[]> {
    return [];
  }

  async #ask(helperPath: string): Promise<WifiHelperAnswer> {
    const args = this.#prompts ? [REQUEST_PERMISSION_ARG] : [];
    const timeoutMs = this.#prompts ? PROMPT_TIMEOUT_MS : READ_TIMEOUT_MS;
    try {
      return parseWifiHelperOutput(await readTool(helperPath, args, { timeoutMs, maxBytes: 64 * 1024 }));
    } catch (error) {
      this.#status = { status: 'error', detail: withoutQuotedAnswer(errorText(error)) };
      throw error;
    }
  }

  #refuse(status: ProviderStatus['status'], code: WifiErrorCode, detail: string): Error {
    this.#status = { status, detail };
    return wifiError(code, detail);
  }
}

/** An answer that does not fit is a failure and never "not connected". */
export function parseWifiHelperOutput(text: string): WifiHelperAnswer {
  const answer = parseHelperAnswer(WIFI_HELPER_NAME, text);
  const location = LOCATIONS.find((each) => each === answer['location']);
  const wifi = WIFI_STATES.find((each) => each === answer['wifi']);
  const { ssid, security } = answer;
  if (location && wifi && wifi !== 'connected') return { location, wifi, connection: null };
  if (!location || !wifi || typeof ssid !== 'string') throw brokenAnswer(WIFI_HELPER_NAME, 'unexpected answer', text);
  const auth = typeof security === 'string' && security !== '' ? { auth: security } : {};
  return { location, wifi, connection: { ssid, ...auth } };
}

function macLocationHint(): string {
  return t({
    de: `macOS gibt WLAN-Namen nur mit Ortungsdiensten heraus: Systemeinstellungen › Datenschutz & Sicherheit › „Ortungsdienste“ einschalten, und in der Liste darunter „${WIFI_HELPER_BUNDLE}“.`,
    en: `macOS only hands out Wi-Fi names with location access: turn on System Settings › Privacy & Security › “Location Services”, and “${WIFI_HELPER_BUNDLE}” in the list below it.`,
  });
}

function notBuiltText(): string {
  return t({
    de: `${WIFI_HELPER_BUNDLE} ist in dieser Anwendung nicht enthalten`,
    en: `${WIFI_HELPER_BUNDLE} was not built into this application`,
  });
}

function noWifiText(): string {
  return t({ de: 'kein WLAN auf diesem Mac', en: 'no Wi-Fi on this Mac' });
}
