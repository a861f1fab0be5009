import { DEMO_PRESETS, type DemoPreset, demoPresetOf } from '../../core/demo/launch.js';
import { isDemoPaired, setDemoPaired } from '../../core/demo/pairingSwitch.js';
import { formatFields } from '../../core/log/logFields.js';
import type { TrackerLog } from '../../core/log/processLog.js';
import { redactPaths } from '../../core/log/redactPaths.js';
import { errorText } from '../../shared/base/text.js';
import type { DemoDisplay, UiDemo } from '../../shared/bridge/status.js';
import { type BilingualText, getLanguage, t } from '../../shared/i18n/texts.js';
import type { MenuItem } from '../../shell/contract.js';
import type { DemoPairing } from '../channels/ipcContext.js';
import type { RuntimeHost } from '../runtimeHost.js';

export interface DemoSwitchesOptions {
  readonly host: Pick<RuntimeHost, 'config' | 'tokens'>;
  readonly log?: Pick<TrackerLog, 'write'>;
  readonly toWindow: (channel: string, payload: unknown) => void;
  /** A tick of the menu is no longer true. */
  readonly onChange?: () => void;
}

/** What the presenter switches while the demo runs: its marks in the window, and whether a calendar looks paired. */
export class DemoSwitches implements DemoPairing {
  /** The same object for every start of the window, so that a reload keeps the marks that were set last. */
  readonly description: Omit<UiDemo, 'display'> & { display: DemoDisplay };

  constructor(
    demo: UiDemo,
    private readonly options: DemoSwitchesOptions,
  ) {
    this.description = { ...demo };
  }

  isPaired(): boolean {
    return isDemoPaired(this.options.host.tokens);
  }

  setPaired(paired: boolean): boolean {
    const { host, onChange } = this.options;
    const { allowedOrigins } = host.config.api;
    const result = setDemoPaired(host.tokens, paired, { allowedOrigins, language: getLanguage(), nowMs: Date.now() });
    if ('message' in result) throw new Error(result.message);
    onChange?.();
    return result.paired;
  }

  /** The entries of the tray's submenu. */
  menu(): MenuItem[] {
    const { display } = this.description;
    const preset = (name: DemoPreset, label: BilingualText) => ({
      label: t(label),
      checked: demoPresetOf(display) === name,
      click: () => this.#show(DEMO_PRESETS[name]),
    });
    const mark = (name: keyof DemoDisplay, label: BilingualText) => ({
      label: t(label),
      checked: display[name],
      click: () => this.#show({ ...display, [name]: !display[name] }),
    });
    return [
      preset('live', { de: 'Live-Demo', en: 'Live demo' }),
      preset('website', { de: 'Website-Screenshots', en: 'Website screenshots' }),
      { type: 'separator' },
      mark('badge', { de: 'Demo-Badge', en: 'Demo badge' }),
      mark('bar', { de: 'Demo-Tage-Leiste', en: 'Demo days strip' }),
      {
        label: t({ de: 'Kalender gekoppelt', en: 'Calendar paired' }),
        checked: this.isPaired(),
        click: () => this.#togglePaired(),
      },
    ];
  }

  #show(display: DemoDisplay): void {
    const { log, onChange, toWindow } = this.options;
    this.description.display = display;
    log?.write('info', 'demo', formatFields({ ...display }));
    toWindow('tracker:demo-display-changed', display);
    onChange?.();
  }

  #togglePaired(): void {
    const { log, onChange, toWindow } = this.options;
    try {
      this.setPaired(!this.isPaired());
    } catch (error) {
      log?.write('warn', 'demo', formatFields({ pairing: redactPaths(errorText(error)) }));
      onChange?.();
    }
    toWindow('tracker:demo-paired-changed', this.isPaired());
  }
}
