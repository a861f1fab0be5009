import path from 'node:path';
import { formatFields } from '../../core/log/logFields.js';
import { TRACKER_LOG_FILE_NAME, TrackerLog } from '../../core/log/processLog.js';
import { describeError } from '../../core/log/redactPaths.js';
import { NOTHING_MIGRATED } from '../../core/update/pendrelMigration.js';
import { acquireInstanceLock, type InstanceLock } from '../../core/update/takeover.js';
import {
  type BlockingTime,
  UNINSTALL_REQUEST,
  UNINSTALL_WAIT_MS,
  waitForOtherInstance,
} from '../../core/update/uninstall.js';
import { blockingSleep } from '../../shared/base/blockingSleep.js';
import { resolveLanguage, setLanguage, t } from '../../shared/i18n/texts.js';
import type { DesktopShell, StartCommand } from '../../shell/contract.js';
import type { Autostart } from '../channels/ipcContext.js';
import { AUTOSTART_FLAG, type DevProfile, profileFlags } from '../commandLine.js';
import { menuIconPath } from '../icons/iconFiles.js';
import { TRAY_TOOLTIP } from '../tray.js';
import { type AutostartSetup, autostartFolder, isAutostartLost, readAutostart, writeAutostart } from './autostart.js';
import { findCopiesOnThisMac, LegacyMacCopies } from './legacyMacCopies.js';
import { applicationsFolder, hasMenuEntry, writeMenuEntry } from './menuEntry.js';
import { hasMigrationFailed, migratePendrel, migrationFailureText } from './predecessor.js';
import {
  createVelopackEngine,
  type EngineResult,
  type Framework,
  type InstallerStartup,
  noUpdatesReason,
  runVelopackStartup,
  usesVelopack,
} from './velopack.js';

export interface InstallationOptions {
  readonly shell: DesktopShell;
  readonly profile: DevProfile;
  /** The demo runs no hook, least of all the uninstaller's, and takes nothing over. */
  readonly isDemo: boolean;
  /** In place of the installer framework. */
  readonly loadFramework?: () => Framework;
  readonly time?: BlockingTime;
}

/** The framework ends the hook before an update after 15 s. */
const UPDATE_WAIT_MS = 10_000;
/** A request to quit need not wait longer: it is repeated until the running copy is gone. */
const QUIT_REQUEST_MS = 1_000;

/** Monotonic: right after a login the wall clock is often set. */
const REAL_TIME: BlockingTime = { sleep: blockingSleep, now: () => Math.round(performance.now()) };

/** How this copy came onto the machine, and what follows from that: hooks, takeovers, autostart and updates. */
export class Installation {
  readonly platform: NodeJS.Platform;
  readonly isDemo: boolean;
  readonly autostart: Autostart;
  readonly legacyCopies: LegacyMacCopies;
  readonly #autostartSetup: AutostartSetup;
  readonly #hasInstaller: boolean;
  /** Starts this copy with its profile, as the user would. */
  readonly #command: StartCommand;
  readonly #time: BlockingTime;
  #startup: InstallerStartup = { firstRun: false, error: null };
  #migration = NOTHING_MIGRATED;
  #lock: InstanceLock | null = null;

  constructor(private readonly options: InstallationOptions) {
    const { shell, profile, isDemo, time = REAL_TIME } = options;
    const { app, desktop, loginItem } = shell;
    const { platform } = app;
    this.platform = platform;
    this.isDemo = isDemo;
    this.#hasInstaller = !isDemo && usesVelopack(app.packaged, platform);
    this.#time = time;

    const { executable, args } = app.startCommand();
    this.#command = { executable, args: [...args, ...profileFlags(profile)] };
    const command = { executable, args: [...this.#command.args, AUTOSTART_FLAG] };
    const setup = { platform, packaged: app.packaged, command, loginItem, folder: autostartFolder() };
    this.#autostartSetup = setup;
    this.autostart = { read: () => readAutostart(setup), write: (enabled) => writeAutostart(setup, enabled) };
    this.legacyCopies = new LegacyMacCopies(this.#hasInstaller && platform === 'darwin', {
      find: () => findCopiesOnThisMac(app.path('exe')),
      trashItem: (copy) => desktop.trash(copy),
    });
  }

  /** The first start after an installation; never after an update. */
  get isFirstRun(): boolean {
    return this.#startup.firstRun;
  }

  /** The first thing of a start, before any file is made in the data folder. Blocks, and may end the process. */
  prepare(): void {
    const { shell, profile, loadFramework } = this.options;
    if (this.#hasInstaller) {
      const hooks = {
        beforeUninstall: () => this.#prepareUninstall(),
        // A second start hands a waiting update over while the first still records, and the updater would kill that.
        beforeUpdate: () => this.#endRunningCopy('update', UPDATE_WAIT_MS),
      };
      this.#startup = runVelopackStartup(hooks, loadFramework);
    }
    // A profile is meant to begin empty.
    if (this.isDemo || profile.kind !== 'none') return;
    this.#migration = migratePendrel(shell.app, this.platform, this.#time);
    if (hasMigrationFailed(this.#migration)) this.#refuseStart(() => migrationFailureText(this.#migration));
  }

  /** Returns only when this process is the one that runs. */
  takeLock(): void {
    const { app, instance } = this.options.shell;
    this.#lock = acquireInstanceLock({
      ...this.#time,
      firstRun: this.isFirstRun,
      tryLock: () => instance.tryLock(),
      requestQuit: () => this.#requestQuit(),
    });
    // The running instance was told and shows its window.
    if (this.#lock.kind === 'running') app.exit(0);
    if (this.#lock.kind === 'unreached') this.#refuseStart(() => t(NOT_REACHED));
    if (this.#lock.kind === 'timeout') this.#refuseStart(() => t(OLDER_VERSION_RUNS));
  }

  /** Tells the log what was taken over before there was one. */
  reportTakeovers(log: TrackerLog): void {
    if (this.#lock?.kind === 'took-over')
      log.write('info', 'takeover', formatFields({ waitedMs: this.#lock.waitedMs }));
    const { uninstall, data, errors } = this.#migration;
    if (uninstall === 'none' && data === 'none') return;
    const fields = formatFields({ uninstall, data, errors: errors.join('; ') || null });
    log.write(errors.length > 0 ? 'warn' : 'info', 'pendrel-migration', fields);
  }

  /** On Linux, and before the shell is ready: that is when the desktop looks who we are. */
  enterMenu(log: TrackerLog): void {
    if (this.isDemo || this.platform !== 'linux') return;
    const { profile, shell } = this.options;
    const folder = applicationsFolder();
    // A profile is a trial beside the usual data, to which the menu goes on leading.
    if (profile.kind !== 'none' && hasMenuEntry(folder)) return;
    try {
      writeMenuEntry(folder, this.#command, menuIconPath(shell.app.path('userData')));
    } catch (error) {
      log.write('warn', 'menu-entry', describeError(error));
    }
  }

  /**
   * Once the program runs. Only an installation switches the autostart on, so an update leaves the user's choice alone;
   * one that was on before the program was moved stays on.
   */
  finishStart(log: TrackerLog): void {
    const { error } = this.#startup;
    if (error !== null) log.write('warn', 'update', `the Velopack startup failed: ${error}`);
    const isNew = this.isFirstRun && this.platform === 'win32';
    const isLost = !this.isDemo && isAutostartLost(this.#autostartSetup);
    if (!isNew && !isLost) return;
    const { enabled, hint } = this.autostart.write(true);
    const reason = isNew ? 'first run' : 'program moved';
    log.write(enabled ? 'info' : 'warn', 'autostart', formatFields({ enabled, reason, hint: hint || null }));
  }

  createUpdateEngine(source: () => string): EngineResult {
    const { shell, loadFramework } = this.options;
    const { platform } = shell.app;
    if (this.isDemo) return { engine: null, reason: () => t(NOT_IN_DEMO) };
    if (!this.#hasInstaller) return { engine: null, reason: () => noUpdatesReason(shell.app.packaged) };
    return createVelopackEngine({ source, platform, restartArgs: shell.app.startCommand().args }, loadFramework);
  }

  #prepareUninstall(): void {
    // First, since the entry is the one thing that would outlive the installation.
    this.autostart.write(false);
    this.#endRunningCopy('uninstall', UNINSTALL_WAIT_MS);
  }

  /** Blocks, because the framework ends the process as soon as a hook returns. */
  #endRunningCopy(event: 'uninstall' | 'update', timeoutMs: number): void {
    const { app } = this.options.shell;
    const { outcome, waitedMs } = waitForOtherInstance({
      ...this.#time,
      timeoutMs,
      tryLock: () => this.#requestQuit(),
    });
    const log = new TrackerLog({ path: path.join(app.path('userData'), TRACKER_LOG_FILE_NAME) });
    log.write(
      outcome === 'timeout' ? 'warn' : 'info',
      event,
      formatFields({ lock: outcome, waitedMs, version: app.version }),
    );
  }

  /** Whether this process has the lock now. */
  #requestQuit(): boolean {
    return this.options.shell.instance.tryLock(UNINSTALL_REQUEST, QUIT_REQUEST_MS) === 'locked';
  }

  /** In the language of the system, as the configuration is not read yet. The next start tries again. */
  #refuseStart(text: () => string): never {
    const { app, dialogs, look } = this.options.shell;
    setLanguage(resolveLanguage('system', [...look.languages(), Intl.DateTimeFormat().resolvedOptions().locale]));
    dialogs.errorBox(TRAY_TOOLTIP, text());
    return app.exit(1);
  }
}

const NOT_IN_DEMO = { de: 'Die Demo sucht keine Updates.', en: 'The demo does not look for updates.' };

const NOT_REACHED = {
  de: 'Das Fenster ließ sich nicht öffnen: Novlet läuft schon, antwortet aber nicht. Starte es in einer Minute noch einmal.',
  en: 'The window could not be opened: Novlet is already running but does not answer. Start it again in a minute.',
};

const OLDER_VERSION_RUNS = {
  de: 'Eine ältere Version von Orvane Novlet läuft noch und hat sich nicht beenden lassen. Bitte beende sie (Novlet-Symbol › „Beenden“) und starte Novlet erneut; die aufgezeichneten Daten bleiben erhalten.',
  en: 'An older version of Orvane Novlet is still running and could not be stopped. Please quit it (Novlet icon › “Quit”) and start Novlet again; the recorded data is kept.',
};
