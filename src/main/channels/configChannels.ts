import { keepRunningSettings } from '../../core/config/configChanges.js';
import { validateColourSettings, validateConfigPayload } from '../../core/ipc/configPayload.js';
import { fieldOf, validateBooleanField } from '../../core/ipc/payload.js';
import { toUiStatus } from '../../core/ipc/uiStatus.js';
import { t } from '../../shared/i18n/texts.js';
import { refusal } from './answers.js';
import type { ConfigWriter } from './configWriter.js';
import type { IpcContext, TrackerHandlers } from './ipcContext.js';
import { readAutostart } from './startChannels.js';

/** The settings, and what the settings area needs beside them. */
export function configChannels(context: IpcContext, config: ConfigWriter) {
  const { autostart, demo, locale, getWindow, host, noteShortcut, shell, telemetry } = context;
  return {
    'tracker:config-get': () => config.saved,
    'tracker:locale': () => locale(),

    'tracker:config-save': (payload) =>
      config.change(async (saved) => {
        const checked = validateConfigPayload(keepRunningSettings(fieldOf(payload, 'config'), saved));
        if (!checked.ok) return checked;
        const written = await config.write(checked.config);
        if (!written.ok) return { ok: false, issues: [{ path: '', message: written.message }] };
        return { ...written, config: config.saved, status: toUiStatus(host.status()) };
      }),

    // Without the rest of the schema: nothing else changes, and an old fault elsewhere must not keep a colour away.
    'tracker:colours-save': async (payload) => {
      const colours = validateColourSettings(payload);
      if (!colours.ok) return colours;
      return config.change(async (saved) => {
        const written = await config.write({ ...saved, colours: colours.value });
        return written.ok ? { ok: true, value: config.saved.colours } : written;
      });
    },

    'tracker:telemetry-consent': async (payload) => {
      const enabled = validateBooleanField(payload, 'enabled');
      if (!enabled.ok) return refusal(enabled.error.message);
      return config.change(async (saved) => {
        const written = await config.persist({ ...saved, telemetry: { enabled: enabled.value, asked: true } });
        return written.ok ? { ok: true, value: config.saved.telemetry } : written;
      });
    },

    'tracker:pick-folder': () =>
      shell.dialogs.pickFolders(t({ de: 'Ordner auswählen', en: 'Select folders' }), getWindow()),

    'tracker:autostart-set': (payload) => {
      const enabled = validateBooleanField(payload, 'enabled');
      const before = readAutostart(context);
      if (!enabled.ok || demo !== undefined || autostart === undefined) return before;
      const after = autostart.write(enabled.value);
      if (after.enabled !== before.enabled) {
        telemetry?.track('feature_toggled', { feature: 'autostart', enabled: after.enabled });
      }
      return after;
    },

    'tracker:note-shortcut': () => noteShortcut?.() ?? { accelerator: config.saved.notes.shortcut, state: 'off' },
  } satisfies Partial<TrackerHandlers>;
}
