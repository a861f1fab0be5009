import { keepRunningSettings } from '../../src/core/config/configChanges.js';
import { validateConfigPayload } from '../../src/core/ipc/configPayload.js';
import { fieldOf } from '../../src/core/ipc/payload.js';
import type { ConfigSaveAnswer } from '../../src/shared/bridge/trackerApi.js';
import { onlyDisplayChanged, parseConfig, type TrackerConfig } from '../../src/shared/config/schema.js';
import type { StagedPage } from '../support/pages.js';
import { STATUS } from '../support/trackerAnswers.js';

/** The main process as the settings see it, with its real rules for what may be saved. */
export class SavedSettings {
  config: TrackerConfig;
  /** A save answers once this has settled. */
  delay: Promise<unknown> = Promise.resolve();

  constructor(stored: object = {}) {
    this.config = parseConfig({ telemetry: { asked: true }, ...stored });
  }

  get answers() {
    return {
      'tracker:config-get': () => this.config,
      'tracker:config-save': (payload: unknown) => this.#save(payload),
      'tracker:note-shortcut': () => ({ accelerator: this.config.notes.shortcut, state: 'registered' }) as const,
    };
  }

  async #save(payload: unknown): Promise<ConfigSaveAnswer> {
    const checked = validateConfigPayload(keepRunningSettings(fieldOf(payload, 'config'), this.config));
    if (!checked.ok) return checked;
    const restarted = !onlyDisplayChanged(this.config, checked.config);
    this.config = checked.config;
    await this.delay;
    return { ok: true, config: checked.config, status: STATUS, restarted };
  }
}

/** Settles when that area is drawn. */
export async function openSettings(page: StagedPage, section = 'presence'): Promise<void> {
  await page.appears('.tab.is-active');
  await click(page, '#tabbutton-einstellungen');
  await page.appears('.settings-nav');
  await showSection(page, section);
}

export function showSection(page: StagedPage, section: string): Promise<void> {
  return click(page, `.nav-item[data-section="${section}"]`);
}

/** As the pointer does it: the focus goes there first. */
export function click(page: StagedPage, selector: string): Promise<void> {
  return page.run((wanted) => {
    const element = document.querySelector<HTMLElement>(wanted);
    if (element === null) throw new Error(`the page has no ${wanted}`);
    element.focus();
    element.click();
  }, selector);
}

/** Puts a value into the control with that focus key and commits it. */
export function enter(page: StagedPage, key: string, value: string): Promise<void> {
  return page.run(
    (wanted, text) => {
      const control = document.querySelector<HTMLInputElement>(`[data-focus="${wanted}"]`);
      if (control === null) throw new Error(`the page has no control ${wanted}`);
      control.value = text;
      for (const edit of ['input', 'change']) control.dispatchEvent(new Event(edit, { bubbles: true }));
    },
    key,
    value,
  );
}

/** Settles with what the bar says afterwards. */
export async function save(page: StagedPage): Promise<string> {
  await click(page, '.settings-bar .btn-primary');
  await page.appears('.settings-bar .btn-primary:enabled');
  return barText(page);
}

export function barText(page: StagedPage): Promise<string> {
  return page.run(() => document.querySelector('.settings-bar-text')?.textContent ?? '');
}
