import { ThemedLook } from '../common/themedLook.js';
import type { SystemTools } from './systemTools.js';

/** Languages and region are read once: the system itself has its programs started anew after a change. */
export class MacLook extends ThemedLook {
  readonly #settings = new Map<string, string>();

  constructor(private readonly tools: SystemTools) {
    super();
  }

  languages(): readonly string[] {
    return this.#setting('AppleLanguages').match(/[A-Za-z][\w-]*/g) ?? [];
  }

  /** `en_US@rg=atzzzz` is English with the formats of Austria. */
  regionalFormat(): string | undefined {
    const [locale = '', keywords = ''] = this.#setting('AppleLocale').split('@');
    const region = /\brg=([a-z]{2})/.exec(keywords)?.[1]?.toUpperCase();
    const tag = region ? `${locale.split('_')[0]}-${region}` : locale.replaceAll('_', '-');
    return tag || undefined;
  }

  #setting(name: string): string {
    const value = this.#settings.get(name) ?? this.tools.runNow('defaults', ['read', '-g', name])?.trim() ?? '';
    this.#settings.set(name, value);
    return value;
  }
}
