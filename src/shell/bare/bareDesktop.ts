import os from 'node:os';
import path from 'node:path';
import type { WindowSystem } from '../browser/nativeWindows.js';
import { becomeShell } from '../common/becomeShell.js';
import { ProgramPaths } from '../common/paths.js';
import { SingleInstance } from '../common/singleInstance.js';
import type { SystemDesktop } from '../contract.js';
import { LinuxLook } from '../linux/look.js';

/**
 * A desktop whose services nobody has connected yet: macOS. Paths, the single instance and the choice of
 * colours work, and with them the windows; everything else says once that it is missing.
 */
export function createBareDesktop(log: (message: string) => void): SystemDesktop & WindowSystem {
  const paths = new ProgramPaths(() => path.join(os.homedir(), 'Library', 'Application Support'));
  const instance = new SingleInstance(() => paths.path('userData'), log);
  const missing = (what: string) => log(`${what}: not supported on this system yet`);
  const refuse = (what: string) => Promise.reject(new Error(`${what} is not supported on this system yet`));
  return {
    paths,
    instance,
    look: new BareLook(),
    screen: {
      pointer: () => ({ x: 640, y: 360 }),
      workAreas: () => [{ x: 0, y: 0, width: 1280, height: 720 }],
      frontWindow: () => refuse('reading the window in front'),
    },
    tray: {
      isMissing: async () => true,
      create: () => {
        missing('tray icon');
        return { setTooltip: () => {}, setMenu: () => {}, destroy: () => {} };
      },
    },
    shortcuts: {
      register: () => {
        throw new Error('global shortcuts are not supported on this system yet');
      },
      unregister: () => {},
    },
    dialogs: {
      errorBox: (title, text) => process.stderr.write(`${title}: ${text}\n`),
      pickFolders: () => refuse('the folder picker'),
    },
    desktop: {
      notify: () => missing('notifications'),
      openUrl: () => refuse('opening an address'),
      openPath: async () => 'not supported on this system yet',
      trash: () => refuse('the trash'),
    },
    power: {
      idleSeconds: () => {
        throw new Error('the idle time is not supported on this system yet');
      },
      idleState: () => 'unknown',
      on: () => () => {},
      onSessionEnd: () => () => {},
    },
    loginItem: { get: noLoginItem, set: noLoginItem },
    secrets: {
      available: () => false,
      encrypt: noVault,
      decrypt: noVault,
    },
    start: async () => missing('idle time, power events and notifications'),
    hidesWindows: false,
    connectWindows: async () => null,
    endProcess: becomeShell,
    close: () => instance.close(),
  };
}

function noLoginItem(): never {
  throw new Error('starting with the session is not supported on this system yet');
}

function noVault(): never {
  throw new Error('this system keeps no secrets yet');
}

class BareLook extends LinuxLook {
  override languages(): readonly string[] {
    return [this.regionalFormat()];
  }

  override regionalFormat(): string {
    return Intl.DateTimeFormat().resolvedOptions().locale;
  }
}
