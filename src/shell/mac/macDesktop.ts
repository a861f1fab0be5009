import { once } from 'node:events';
import os from 'node:os';
import path from 'node:path';
import { withDeadline } from '../../shared/base/deadline.js';
import type { WindowSystem } from '../browser/nativeWindows.js';
import { becomeShell } from '../common/becomeShell.js';
import { KeySecrets } from '../common/keySecrets.js';
import { ProgramPaths } from '../common/paths.js';
import { SingleInstance } from '../common/singleInstance.js';
import type { SystemDesktop } from '../contract.js';
import { DesktopHelper } from './desktopHelper.js';
import { macDialogs, macErrands, openInOwnProfile } from './errands.js';
import { macLoginItem } from './loginItem.js';
import { MacLook } from './look.js';
import { fetchMasterKey } from './masterKey.js';
import { MacPower } from './power.js';
import { MacScreen } from './screen.js';
import { MacShortcuts } from './shortcuts.js';
import { SystemTools } from './systemTools.js';
import { MacTray } from './tray.js';

const HELPER_NAME = 'desktop-helper';
/** A helper that has not spoken by then is taken up whenever it does. */
const START_TIMEOUT_MS = 2_000;

/** What macOS offers beside windows. `log` hears of each thing that is missing; the rest works without. */
export function createMacDesktop(
  log: (message: string) => void,
  { tools = new SystemTools(), helperFolder }: { readonly tools?: SystemTools; readonly helperFolder?: string } = {},
): SystemDesktop & WindowSystem {
  const paths = new ProgramPaths(() => path.join(os.homedir(), 'Library', 'Application Support'));
  const resources = paths.packaged ? paths.path('resources') : path.join(paths.path('app'), 'resources');
  const helper = new DesktopHelper(path.join(helperFolder ?? resources, HELPER_NAME), log);
  const instance = new SingleInstance(() => paths.path('userData'), log);
  const power = new MacPower(helper, tools, log);
  const secrets = new KeySecrets(() => fetchMasterKey(tools, paths.displayName));
  const look = new MacLook(tools);
  helper.on('state', ({ dark }) => look.setSystemDark(dark));

  return {
    paths,
    instance,
    look,
    power,
    secrets,
    screen: new MacScreen(helper),
    tray: new MacTray(helper),
    shortcuts: new MacShortcuts(helper, log),
    dialogs: macDialogs(tools),
    desktop: macErrands(tools),
    loginItem: macLoginItem,
    // No program may hide or raise the single windows of another.
    hiddenWindows: 'minimized',
    connectWindows: async () => null,
    passOnLink: (browserProgram, address) => openInOwnProfile(tools, browserProgram, address),

    async start() {
      secrets.prepare();
      if (!helper.isInstalled) {
        log(`${HELPER_NAME} was not built: no menu bar item and shortcuts; sleep and lock go unnoticed`);
        return power.doWithoutHelper();
      }
      helper.start();
      await withDeadline(once(helper, 'state'), START_TIMEOUT_MS).catch(() => power.doWithoutHelper());
    },
    close() {
      helper.close();
      power.close();
      instance.close();
    },
    endProcess: becomeShell,
  };
}
