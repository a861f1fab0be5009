import os from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { NativeWindows, WindowSystem } from '../browser/nativeWindows.js';
import { becomeShell } from '../common/becomeShell.js';
import { KeySecrets } from '../common/keySecrets.js';
import { ProgramPaths } from '../common/paths.js';
import { SingleInstance } from '../common/singleInstance.js';
import type { Notice, Off, ShellLoginItem, ShellShortcuts, SystemDesktop } from '../contract.js';
import { Bus, sessionBusAddress, systemBusAddress } from './bus.js';
import { onCompositorGone } from './compositor.js';
import { LinuxDialogs } from './dialogs.js';
import { DisplayWatch } from './displayWatch.js';
import { HeldKeys } from './heldKeys.js';
import { IdleService } from './idleService.js';
import { LinuxLook } from './look.js';
import { fetchMasterKey, unlockVault } from './masterKey.js';
import { showNotification } from './notifications.js';
import { openPath, openUrl } from './openers.js';
import { introduceProgram } from './portal.js';
import { PortalShortcuts } from './portalShortcuts.js';
import { LinuxPower } from './power.js';
import { LinuxTray } from './tray.js';
import { X11Display } from './x11Display.js';
import { X11Shortcuts } from './x11Shortcuts.js';
import { X11Windows } from './x11Windows.js';

/** A service that has not answered by then is taken up whenever it does. */
const START_TIMEOUT_MS = 2_000;

/** What a Linux desktop offers beside windows. `log` hears once of each thing that is missing; the rest works without. */
export function createLinuxDesktop(log: (message: string) => void): SystemDesktop & WindowSystem {
  return new LinuxDesktop(log);
}

class LinuxDesktop implements SystemDesktop, WindowSystem {
  readonly paths = new ProgramPaths(configFolder);
  readonly instance: SingleInstance;
  readonly screen = new DisplayWatch();
  readonly look = new LinuxLook();
  readonly tray: LinuxTray;
  readonly dialogs = new LinuxDialogs();
  readonly power: LinuxPower;
  readonly secrets: KeySecrets;
  /** Wayland lets no program hide a window or bring a minimized one back; most of its sessions offer X11 too. */
  readonly hiddenWindows = process.env['DISPLAY'] || !onWayland() ? 'hidden' : 'closed';

  readonly shortcuts: ShellShortcuts = {
    register: (accelerator, run, onLost) => {
      if (!this.#shortcuts) throw new Error('this desktop grants no shortcuts');
      return this.#shortcuts.register(accelerator, run, onLost);
    },
    unregister: (accelerator) => this.#shortcuts?.unregister(accelerator),
  };

  readonly desktop: SystemDesktop['desktop'] = {
    notify: (notice) => void this.#notify(notice),
    openUrl,
    openPath,
    trash: () => Promise.reject(new Error('nothing is moved to the trash on this system')),
  };

  readonly loginItem: ShellLoginItem = {
    get: () => noLoginItem(),
    set: () => noLoginItem(),
  };

  #display: X11Display | null = null;
  readonly #heldKeys = new HeldKeys();
  #leaveCompositor: Off | null = null;
  #sessionBus: Bus | null = null;
  #systemBus: Bus | null = null;
  #idleService: IdleService | null = null;
  #shortcuts: ShellShortcuts | null = null;
  #closed = false;

  constructor(private readonly log: (message: string) => void) {
    this.instance = new SingleInstance(() => this.paths.path('userData'), log);
    this.tray = new LinuxTray(
      () => this.paths.name,
      () => this.screen.look(),
      log,
    );
    this.power = new LinuxPower(() => this.#lastInputMs(), log);
    this.secrets = new KeySecrets(
      async () => fetchMasterKey(this.#requireSession(), this.paths.displayName),
      async () => unlockVault(this.#requireSession(), this.paths.displayName),
    );
  }

  async start(): Promise<void> {
    if (onWayland()) this.#leaveCompositor = onCompositorGone(() => this.power.sessionEnded());
    const joins = [this.#joinDisplay(), this.#joinSession(), this.#joinSystem()].map((join) =>
      join.catch((error: Error) => this.log(`a part of the desktop failed: ${error.message}`)),
    );
    const late = new AbortController();
    await Promise.race([
      Promise.all(joins),
      wait(START_TIMEOUT_MS, undefined, { ref: false, signal: late.signal }).catch(() => {}),
    ]);
    late.abort();
  }

  close(): void {
    this.#closed = true;
    this.power.close();
    this.#idleService?.close();
    this.instance.close();
    this.#leaveCompositor?.();
    this.#display?.close();
    this.#sessionBus?.close();
    this.#systemBus?.close();
  }

  endProcess(code: number): void {
    becomeShell(code);
  }

  async connectWindows(onGone: () => void): Promise<NativeWindows | null> {
    const display = await X11Display.connect();
    if (!display) {
      // It may only be starting anew.
      onGone();
      return null;
    }
    display.setup.client.stream.unref();
    display.onGone(onGone);
    this.#heldKeys.follow(display);
    return new X11Windows(display);
  }

  async #joinDisplay(): Promise<void> {
    const display = await X11Display.connect();
    if (!display) return this.log('no X11 display: pointer, work areas and idle time are unknown');
    if (this.#closed) return display.close();
    this.#display = display;
    // The first shortcut may come before any window.
    this.#heldKeys.follow(display);
    // Under Wayland the display may come and go within a session.
    if (!onWayland()) display.onGone(() => this.power.sessionEnded());
    await this.screen.follow(display);
    // On Wayland the display hears only the keys of the few programs that still use it.
    if (!onWayland()) this.#shortcuts = await X11Shortcuts.on(display, this.log);
  }

  async #joinSession(): Promise<void> {
    const bus = await Bus.connect(sessionBusAddress());
    if (!bus) return this.log('no session bus: no tray icon, notifications and encryption');
    if (this.#closed) return bus.close();
    this.#sessionBus = bus;
    this.tray.follow(bus);
    this.dialogs.follow(bus);
    // None of these is needed before the first window, and each may have to wake somebody first.
    this.secrets.prepare();
    const introduced = introduceProgram(bus);
    void introduced.then(() => this.look.follow(bus));
    if (!onWayland()) return;
    this.#shortcuts = new PortalShortcuts(bus, this.paths.displayName, introduced, this.#heldKeys, this.log);
    await this.#joinIdle(bus);
  }

  async #joinIdle(bus: Bus): Promise<void> {
    const idle = await IdleService.on(bus);
    if (!idle) return this.log('this desktop tells nobody the idle time');
    if (this.#closed) return idle.close();
    this.#idleService = idle;
  }

  async #joinSystem(): Promise<void> {
    const bus = await Bus.connect(systemBusAddress());
    if (!bus) return this.log('no system bus: sleep, shutdown and lock go unnoticed');
    if (this.#closed) return bus.close();
    this.#systemBus = bus;
    this.power.follow(bus, this.paths.displayName);
  }

  #requireSession(): Bus {
    if (!this.#sessionBus) throw new Error('there is no session bus');
    return this.#sessionBus;
  }

  #lastInputMs(): number | null {
    return onWayland() ? (this.#idleService?.lastInputMs ?? null) : this.screen.lastInputMs();
  }

  async #notify(notice: Notice): Promise<void> {
    if (!this.#sessionBus) return;
    try {
      await showNotification(this.#sessionBus, this.paths.displayName, notice);
    } catch (error) {
      const { dbusName, message } = error as { dbusName?: string; message: string };
      // A desktop without notifications is none that failed to show one.
      if (this.#closed || dbusName === 'org.freedesktop.DBus.Error.ServiceUnknown') return;
      process.stderr.write(`could not show a notification: ${message}\n`);
    }
  }
}

function configFolder(): string {
  const configured = process.env['XDG_CONFIG_HOME'] ?? '';
  return path.isAbsolute(configured) ? configured : path.join(os.homedir(), '.config');
}

function onWayland(): boolean {
  return Boolean(process.env['WAYLAND_DISPLAY']);
}

function noLoginItem(): never {
  throw new Error('this system starts programs by files in the autostart folder');
}
