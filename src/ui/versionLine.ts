import type { UiBootstrap, UiStatus } from '../shared/bridge/status.js';
import { t } from '../shared/i18n/texts.js';
import { el } from './shared/elements.js';
import { attachHint } from './shared/tooltip.js';
import { setText } from './shared/update.js';

/** The last line of the rail: the version, and in its hint what a support request needs to say. */
export class VersionLine {
  readonly element = el('p', 'rail-meta');
  #details = '';

  constructor() {
    this.element.tabIndex = 0;
    attachHint(this.element, () => this.#details);
  }

  draw({ appName, appVersion, platform, userDataPath }: UiBootstrap, status: UiStatus): void {
    setText(this.element, `Novlet ${appVersion}`);
    this.#details = [`${appName} ${appVersion} · ${platform}`, apiLine(status), userDataPath].join('\n');
  }
}

function apiLine({ apiEnabled, apiAddress }: UiStatus): string {
  if (!apiEnabled) return t({ de: 'API aus', en: 'API off' });
  return `API ${apiAddress ?? t({ de: 'hört nicht', en: 'not listening' })}`;
}
