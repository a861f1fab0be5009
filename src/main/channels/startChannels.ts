import { toUiStatus } from '../../core/ipc/uiStatus.js';
import { APP_NAME } from '../../core/runtime/statusReport.js';
import type { AutostartState } from '../../shared/bridge/status.js';
import { t } from '../../shared/i18n/texts.js';
import type { ConfigWriter } from './configWriter.js';
import { type IpcContext, NOT_IN_DEMO, type TrackerHandlers } from './ipcContext.js';

/** What the page reads when it starts, and the status that it reads again. */
export function startChannels(context: IpcContext, config: ConfigWriter) {
  const { demo, host, shell, telemetry, uitest = false } = context;
  return {
    'tracker:bootstrap': () => {
      const status = host.status();
      return {
        appName: APP_NAME,
        appVersion: shell.app.version,
        platform: shell.app.platform,
        isPackaged: shell.app.packaged,
        userDataPath: host.userDataPath,
        databasePath: status.databasePath,
        uitest,
        status: toUiStatus(status),
        // Nobody is asked about usage data that nothing would send.
        config: telemetry ? config.saved : { ...config.saved, telemetry: { ...config.saved.telemetry, asked: true } },
        autostart: readAutostart(context),
        ...(demo !== undefined && { demo }),
      };
    },
    'tracker:status': () => toUiStatus(host.status()),
  } satisfies Partial<TrackerHandlers>;
}

export function readAutostart({ autostart, demo }: IpcContext): AutostartState {
  if (demo !== undefined) return { supported: false, enabled: false, hint: t(NOT_IN_DEMO) };
  return autostart?.read() ?? { supported: false, enabled: false, hint: t(ONLY_INSTALLED) };
}

const ONLY_INSTALLED = {
  de: 'Nur in der installierten Version verfügbar.',
  en: 'Only available in the installed version.',
};
