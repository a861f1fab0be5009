import path from 'node:path';
import { nameLocale } from '../shared/i18n/texts.js';
import { createBareDesktop } from './bare/bareDesktop.js';
import { BrowserHost } from './browser/browserHost.js';
import { BrowserWindows } from './browser/browserWindows.js';
import { ChannelRegistry } from './browser/channels.js';
import { findBrowser } from './browser/findBrowser.js';
import type { NativeWindows } from './browser/nativeWindows.js';
import { PageFolder } from './browser/pageFolder.js';
import type { DesktopShell, Rect, ShellScreen } from './contract.js';
import { createLinuxDesktop } from './linux/linuxDesktop.js';
import { X11Display } from './linux/x11Display.js';
import { X11Windows } from './linux/x11Windows.js';
import { ProcessApp } from './processApp.js';

/** Folder of the browser's profile in the user data folder: page storage and caches. */
const PROFILE_FOLDER = 'browser';

/** The desktop of this machine. Nothing is connected or started before it is needed. */
export function createShell(): DesktopShell {
  const createDesktop = process.platform === 'linux' ? createLinuxDesktop : createBareDesktop;
  const system = createDesktop((what) => app.tellMissing(what));
  const app = new ProcessApp(system);
  const channels = new ChannelRegistry();
  const pages = new PageFolder();

  const host = new BrowserHost(
    (headless) => {
      const program = findBrowser();
      if (program === null) throw new Error('no Chromium-family browser is installed; the windows need one');
      return {
        program,
        profile: path.join(app.path('userData'), PROFILE_FOLDER),
        headless,
        language: nameLocale(),
        scaleFactor: app.scaleFactor,
        crashDumps: app.crashDumps,
      };
    },
    (gone) => app.tellHelperGone(gone),
  );
  let nativeWindows: Promise<NativeWindows | null> | null = null;
  const windows: BrowserWindows = new BrowserWindows({
    host,
    channels,
    pages,
    look: system.look,
    nativeWindows: () => {
      nativeWindows ??= connectX11Windows();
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

/** Null where the browser's windows are not those of an X display. */
async function connectX11Windows(): Promise<NativeWindows | null> {
  if (process.platform !== 'linux') return null;
  const display = await X11Display.connect();
  display?.setup.client.stream.unref();
  return display && new X11Windows(display);
}

function areaOfPointer(screen: ShellScreen): Rect {
  const { x, y } = screen.pointer();
  const areas = screen.workAreas();
  const under = areas.find((area) => x >= area.x && x < area.x + area.width && y >= area.y && y < area.y + area.height);
  return under ?? areas[0] ?? { x: 0, y: 0, width: 1000, height: 700 };
}
