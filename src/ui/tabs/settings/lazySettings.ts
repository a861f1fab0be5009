import type { TelemetryConsent } from '../../../shared/bridge/trackerApi.js';
import type { SettingsArea } from '../../areaContract.js';
import { buildLoading } from '../../shared/message.js';
import type { SettingsTab } from './settingsTab.js';

type StartFacts = Parameters<SettingsArea['setEnvironment']>[0];

/** Loads the settings with their first use: cards and notes are long texts that most openings of the window never show. */
export class LazySettings implements SettingsArea {
  onRendered: SettingsArea['onRendered'] = null;
  onDirtyChange: SettingsArea['onDirtyChange'] = null;
  onTelemetryChange: SettingsArea['onTelemetryChange'] = null;
  onDeleted: (() => void) | null = null;
  #tab: SettingsTab | null = null;
  #environment: StartFacts | null = null;
  #isSelected = false;
  #isWindowHidden = false;

  constructor(private readonly panel: HTMLElement) {}

  async activate(): Promise<void> {
    this.#isSelected = true;
    if (this.#tab === null) {
      this.panel.replaceChildren(buildLoading('settings-loading'));
      const { SettingsTab } = await import('./settingsTab.js');
      this.#tab ??= this.#connect(new SettingsTab(this.panel));
    }
    if (this.#isSelected) await this.#tab.activate();
  }

  deactivate(): void {
    this.#isSelected = false;
    this.#tab?.deactivate();
  }

  setWindowHidden(hidden: boolean): void {
    this.#isWindowHidden = hidden;
    this.#tab?.setWindowHidden(hidden);
  }

  forgetRecorded(): void {
    this.#tab?.forgetRecorded();
  }

  setEnvironment(environment: StartFacts): void {
    this.#environment = environment;
    this.#tab?.setEnvironment(environment);
  }

  setTelemetry(consent: TelemetryConsent): void {
    this.#tab?.setTelemetry(consent);
  }

  show(section: string): void {
    this.#tab?.show(section);
  }

  #connect(tab: SettingsTab): SettingsTab {
    tab.onRendered = (result) => this.onRendered?.(result);
    tab.onDirtyChange = (isDirty) => this.onDirtyChange?.(isDirty);
    tab.onTelemetryChange = (consent) => this.onTelemetryChange?.(consent);
    tab.onDeleted = () => this.onDeleted?.();
    tab.setWindowHidden(this.#isWindowHidden);
    if (this.#environment) tab.setEnvironment(this.#environment);
    return tab;
  }
}
