import { UI_TABS, type UiTab } from '../../shared/bridge/status.js';
import { isPlainObject } from '../../shared/model/validation.js';

// Where the window was, across a reload and across a restart. A storage that refuses only costs the place.

const RELOAD_TARGET_KEY = 'novlet.reloadTarget.v1';
const LAST_TAB_KEY = 'novlet.lastTab';

export interface ReloadTarget {
  readonly tab: UiTab;
  /** A section of the settings. */
  readonly section?: string;
}

/** Loads the page anew, for texts in another language, and opens it at that place. */
export function reloadInto(target: ReloadTarget): void {
  quietly(() => sessionStorage.setItem(RELOAD_TARGET_KEY, JSON.stringify(target)));
  location.reload();
}

/** The place that a reload left, once. */
export function takeReloadTarget(): ReloadTarget | null {
  return quietly(() => {
    const stored = sessionStorage.getItem(RELOAD_TARGET_KEY);
    sessionStorage.removeItem(RELOAD_TARGET_KEY);
    const target: unknown = JSON.parse(stored ?? 'null');
    if (!isPlainObject(target)) return null;
    const { tab, section } = target;
    if (!isUiTab(tab)) return null;
    return typeof section === 'string' && section !== '' ? { tab, section } : { tab };
  });
}

export function rememberTab(tab: UiTab): void {
  quietly(() => localStorage.setItem(LAST_TAB_KEY, tab));
}

/** The area shown last, also before a restart. */
export function lastTab(): UiTab | null {
  const tab = quietly(() => localStorage.getItem(LAST_TAB_KEY));
  return isUiTab(tab) ? tab : null;
}

export function isUiTab(value: unknown): value is UiTab {
  return (UI_TABS as readonly unknown[]).includes(value);
}

function quietly<Value>(use: () => Value): Value | null {
  try {
    return use();
  } catch {
    return null;
  }
}
