import path from 'node:path';
import { nameLocale } from '../shared/i18n/texts.js';
import { BrowserHost } from './browser/browserHost.js';
import { BrowserWindows } from './browser/browserWindows.js';
import { ChannelRegistry } from './browser/channels.js';
import { findBrowsers, profileOfSnap } from './browser/findBrowsers.js';
import type { NativeWindows, WindowSystem } from './browser/nativeWindows.js';
import { PageFolder } from './browser/pageFolder.js';
import type { DesktopShell, Rect, ShellScreen, SystemDesktop } from './contract.js';
import { ProcessApp } from './processApp.js';

/** Folder of the browser's profile in the user data folder: page storage and caches. */
const PROFILE_FOLDER = 'browser';

type CreateDesktop = (log: (message: string) => void) => SystemDesktop & WindowSystem;

const createOwnDesktop = await loadDesktop();

/** The desktop of this machine. Nothing is connected or started before it is needed. */
export function createShell(createDesktop: CreateDesktop = createOwnDesktop): DesktopShell {
  const system = createDesktop((what) => app.tellMissing(what));
  const app = new ProcessApp(system);
  const channels = new ChannelRegistry();
  const pages = new PageFolder();

  const host = new BrowserHost(
    (headless) =>
      findBrowsers().map((program) => {
        const userData = app.path('userData');
        const elsewhere = profileOfSnap(program, userData);
        return {
          program,
          profile: elsewhere ?? path.join(userData, PROFILE_FOLDER),
          headless,
          language: nameLocale(),
          scaleFactor: app.scaleFactor,
          // Whoever cannot write a profile there cannot write dumps there either.
          crashDumps: elsewhere === null ? app.crashDumps : null,
        };
      }),
    (gone) => app.tellHelperGone(gone),
    system.passOnLink,
  );
  let nativeWindows: Promise<NativeWindows | null> | null = null;
  const windows: BrowserWindows = new BrowserWindows({
    host,
    channels,
    pages,
    look: system.look,
    hiddenWindows: system.hiddenWindows,
    nativeWindows: () => {
      nativeWindows ??= system.connectWindows(() => {
        nativeWindows = null;
      });
      return nativeWindows;
    },
    timeZone: () => windows.timeZone,
    workArea: () => areaOfPointer(system.screen),
    onPageGone: (gone) => app.tellPageGone(gone),
    hasDevTools: !app.packaged,
  });

  return {
    app,
    pages,
    channels,
    windows,
    instance: system.instance,
    screen: system.screen,
    look: system.look,
    tray: system.tray,
    shortcuts: system.shortcuts,
    dialogs: system.dialogs,
    desktop: { ...system.desktop, writeClipboard: (text, from) => windows.writeClipboard(text, from) },
    power: system.power,
    loginItem: system.loginItem,
    secrets: system.secrets,
  };
}

/** Only the code for this system is loaded. Whatever is neither Windows nor macOS has the desktop of Linux. */
async function loadDesktop(): Promise<CreateDesktop> {
  if (process.platform === 'win32') return (await import('./windows/windowsDesktop.js')).createWindowsDesktop;
  if (process.platform === 'darwin') return (await import('./mac/macDesktop.js')).createMacDesktop;
  return (await import('./linux/linuxDesktop.js')).createLinuxDesktop;
}

function areaOfPointer(screen: ShellScreen): Rect {
  const { x, y } = screen.pointer();
  const areas = screen.workAreas();
  const under = areas.find((area) => x >= area.x && x < area.x + area.width && y >= area.y && y < area.y + area.height);
  return under ?? areas[0] ?? { x: 0, y: 0, width: 1000, height: 700 };
}
