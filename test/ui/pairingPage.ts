import type { UiOrigin, UiPairing, UiPairingRequest, UiToken } from '../../src/shared/bridge/pairing.js';
import {
  DEFAULT_ALLOWED_ORIGINS,
  isRemovableOrigin,
  originEnvironment,
  PRODUCTION_ORIGINS,
} from '../../src/shared/config/origins.js';
import type { Language } from '../../src/shared/i18n/texts.js';
import type { StagedPage } from '../support/pages.js';

const DAY_MS = 24 * 60 * 60_000;

export const [RELEASE = '', , PREVIEW = ''] = PRODUCTION_ORIGINS;

export function pairedToken(id: string, label: string, lastUsedMs: number | null): UiToken {
  return { id, label, createdAtMs: Date.now() - 9 * DAY_MS, lastUsedMs };
}

export function pairingOrigin(origin: string, tokens: readonly UiToken[] = [], language: Language = 'de'): UiOrigin {
  const { label, isTestEnvironment } = originEnvironment(origin);
  const environment = label?.[language] ?? null;
  return { origin, removable: isRemovableOrigin(origin), environment, testEnvironment: isTestEnvironment, tokens };
}

/** A question with the id `aaaa…`, asked twelve seconds ago. */
export function pairingQuestion(letter: string, origin = RELEASE, language: Language = 'de'): UiPairingRequest {
  const { environment, testEnvironment } = pairingOrigin(origin, [], language);
  return {
    request: letter.repeat(22),
    origin,
    client: 'Chrome',
    createdAtMs: Date.now() - 12_000,
    expiresInMs: 108_000,
    environment,
    testEnvironment,
  };
}

/** The API is on, and nothing is paired. */
export function pairingView(different: Partial<UiPairing> = {}, language: Language = 'de'): UiPairing {
  return {
    origins: DEFAULT_ALLOWED_ORIGINS.map((origin) => pairingOrigin(origin, [], language)),
    apiEnabled: true,
    apiAddress: 'http://127.0.0.1:41337',
    apiPort: 41337,
    accessLog: [],
    requests: [],
    ...different,
  };
}

/** Settles when the area is drawn. */
export async function openPairing(page: StagedPage): Promise<void> {
  await page.until(() => document.querySelector('.tab.is-active'));
  await page.run(() => document.getElementById('tabbutton-koppeln')?.click());
  await page.until(() => document.querySelector('#panel-koppeln .calendars'));
}

/** The `data-focus` of the control that has the focus. */
export function focusedKey(page: StagedPage): Promise<string | undefined> {
  return page.run(() => (document.activeElement as HTMLElement | null)?.dataset['focus']);
}

export function focus(page: StagedPage, key: string): Promise<void> {
  return page.run((wanted) => document.querySelector<HTMLElement>(`[data-focus="${wanted}"]`)?.focus(), key);
}

export function press(page: StagedPage, key: string): Promise<void> {
  return page.run((wanted) => document.querySelector<HTMLElement>(`[data-focus="${wanted}"]`)?.click(), key);
}

/** Presses and reads in one go, for texts that stay only a moment. */
export function textsAfterPress(page: StagedPage, key: string, ...selectors: string[]) {
  return page.run(
    (wanted, read) => {
      document.querySelector<HTMLElement>(`[data-focus="${wanted}"]`)?.click();
      return read.map((selector) => document.querySelector(selector)?.textContent);
    },
    key,
    selectors,
  );
}

export function textOf(page: StagedPage, selector: string): Promise<string | null | undefined> {
  return page.run((wanted) => document.querySelector(wanted)?.textContent, selector);
}

/** Stops the clock that the buttons of a question look at, so much later than now. */
export function passSeconds(page: StagedPage, seconds: number): Promise<void> {
  return page.run((ms) => {
    const nowMs = performance.now() + ms;
    performance.now = () => nowMs;
  }, seconds * 1000);
}
