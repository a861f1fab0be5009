import path from 'node:path';
import { createAssistant } from '../../../core/brain/assistant.js';
import { DisplaySettings, type SystemLocale } from '../../../core/config/displaySettings.js';
import { seedDatabase } from '../../../core/demo/seedDemo.js';
import { DATABASE_FILE_NAME } from '../../../core/runtime/runtimeOptions.js';
import { createMachinePlatform } from '../../../platform/machinePlatform.js';
import type { DemoDay } from '../../../shared/bridge/status.js';
import { parseConfig } from '../../../shared/config/schema.js';
import { DEMO_TITLE_SUFFIX } from '../../../shared/day/demoTexts.js';
import type { DesktopShell } from '../../../shell/contract.js';
import { bridgeFile, PAGES_FOLDER } from '../../builtFiles.js';
import { registerIpcHandlers } from '../../channels/registerIpcHandlers.js';
import { DemoSwitches } from '../../demo/demoSwitches.js';
import { demoOfSeed } from '../../demo/prepareDemo.js';
import { machineOf } from '../../machineOf.js';
import { TrackerWindow, UI_INDEX_URL } from '../../mainWindow.js';
import { RuntimeHost } from '../../runtimeHost.js';
import { TRAY_TOOLTIP } from '../../tray.js';
import type { AtEnd } from '../checkMode.js';
import { freeLoopbackPort } from '../loopback.js';
import type { DemoShotsRequest } from './launch.js';

/** Dates and numbers look the same whichever machine takes the pictures. */
const SYSTEM_LOCALE: SystemLocale = { preferredLanguages: ['de-AT'] };

export interface DemoShotsOptions extends DemoShotsRequest {
  /** A temporary folder: neither the user's data nor those of a running demo are touched. */
  readonly userDataPath: string;
  readonly demoDir: string;
}

export interface Stage {
  /** Not yet shown, and never on a screen. */
  readonly mainWindow: TrackerWindow;
  readonly days: readonly DemoDay[];
  /** What went wrong in the page, and from now on whatever else does. */
  readonly errors: string[];
}

/** The demo without tray and shortcuts, in light colours. It has no service for remote hosts, so it reaches none. */
export async function openStage(shell: DesktopShell, options: DemoShotsOptions, atEnd: AtEnd): Promise<Stage> {
  const { anchor, demoDir, language, userDataPath } = options;
  const config = parseConfig({
    ui: { language, theme: 'light' },
    telemetry: { enabled: false, asked: true },
    api: { port: await freeLoopbackPort() },
  });
  const display = new DisplaySettings(shell.look);
  display.applyUiSettings(config, SYSTEM_LOCALE);
  const seed = await seedDatabase(path.join(userDataPath, DATABASE_FILE_NAME), { demoDir, anchor, language });
  const demo = demoOfSeed(seed, options, config);

  const host = await RuntimeHost.create({
    ...demo.runtime,
    userDataPath,
    appVersion: shell.app.version,
    platform: createMachinePlatform(machineOf(shell)),
  });
  atEnd(() => Promise.all([host.stop('quit'), shell.windows.close()]));
  await host.use((runtime) => runtime.whenServing());

  const errors: string[] = [];
  shell.pages.serve(PAGES_FOLDER);
  const mainWindow = new TrackerWindow({
    shell,
    bridge: bridgeFile('tracker'),
    title: TRAY_TOOLTIP + DEMO_TITLE_SUFFIX,
    headless: true,
    onConsoleMessage: (level, message) => {
      if (level === 'error') errors.push(`renderer: ${message}`);
    },
    onGone: (reason) => errors.push(`renderer gone: ${reason}`),
  });
  atEnd(() => mainWindow.destroy());
  atEnd(
    registerIpcHandlers({
      shell,
      host,
      locale: () => display.currentUiLocale(),
      trustedUrls: [UI_INDEX_URL],
      getWindow: () => mainWindow.window,
      assistant: createAssistant(userDataPath, shell.secrets),
      demo: demo.window,
      demoPairing: new DemoSwitches(demo.window, {
        host,
        toWindow: (channel, payload) => mainWindow.send(channel, payload),
      }),
    }),
  );
  return { mainWindow, days: seed.days, errors };
}
