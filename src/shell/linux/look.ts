import { ThemedLook } from '../common/themedLook.js';
import type { Bus } from './bus.js';
import { PORTAL_TIMEOUT_MS, portalObject } from './portal.js';

const SETTINGS = portalObject('Settings');
const SCHEME = ['org.freedesktop.appearance', 'color-scheme'] as const;
const PREFERS_DARK = 1;

/** Languages and regional format of the environment, and the light or dark colours that the settings portal reports. */
export class LinuxLook extends ThemedLook {
  /** Follows the system's colours from here on; settles when the first answer is there. Never rejects. */
  async follow(bus: Bus): Promise<void> {
    bus.onSignal(SETTINGS, 'SettingChanged', (namespace, key, value) => {
      if (namespace === SCHEME[0] && key === SCHEME[1]) this.setSystemDark(value === PREFERS_DARK);
    });
    try {
      const scheme = await bus.call<unknown>(SETTINGS, 'Read', 'ss', SCHEME, PORTAL_TIMEOUT_MS);
      this.setSystemDark(scheme === PREFERS_DARK);
    } catch {
      // A desktop without this portal has no such preference: light.
    }
  }

  languages(): readonly string[] {
    const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env;
    const names = [...(LANGUAGE ?? '').split(':'), LC_ALL || LC_MESSAGES || LANG || ''];
    return [...new Set(names.map(languageTag).filter((tag) => tag !== undefined))];
  }

  regionalFormat(): string | undefined {
    const { LC_ALL, LC_TIME, LANG } = process.env;
    return languageTag(LC_ALL || LC_TIME || LANG || '');
  }
}

/** `de_AT.UTF-8@euro` names a locale of the C library; the language tag is its beginning. */
function languageTag(locale: string): string | undefined {
  const tag = locale.replace(/[.@].*$/, '').replace('_', '-');
  return tag === '' || tag === 'C' || tag === 'POSIX' ? undefined : tag;
}
