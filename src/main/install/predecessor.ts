import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, rmdirSync } from 'node:fs';
import path from 'node:path';
import { moveDataFolder } from '../../core/update/moveDataFolder.js';
import {
  type MigrationResult,
  migrateFromPendrel,
  PENDREL_USER_DATA_FOLDER,
} from '../../core/update/pendrelMigration.js';
import type { BlockingTime } from '../../core/update/uninstall.js';
import { t } from '../../shared/i18n/texts.js';
import type { ShellPaths } from '../../shell/contract.js';

/** Its uninstaller waits up to 20 s for a running copy; the rest takes seconds. */
const UNINSTALL_TIMEOUT_MS = 120_000;

/** To be run before anything creates a file in the data folder. */
export function migratePendrel(app: ShellPaths, platform: NodeJS.Platform, time: BlockingTime): MigrationResult {
  const userData = app.path('userData');
  const result = migrateFromPendrel({
    ...time,
    // It was only ever installed on Windows.
    localAppData: (app.packaged && platform === 'win32' && process.env['LOCALAPPDATA']) || null,
    oldUserDataPath: path.join(app.path('appData'), `${PENDREL_USER_DATA_FOLDER}${app.packaged ? '' : '-dev'}`),
    newUserDataPath: userData,
    exists: existsSync,
    list: (folder) => readdirSync(folder),
    uninstall: (updateExe) =>
      execFileSync(updateExe, ['uninstall', '--silent'], {
        stdio: 'ignore',
        windowsHide: true,
        timeout: UNINSTALL_TIMEOUT_MS,
      }),
    rename: moveDataFolder,
    removeEmptyFolder: rmdirSync,
  });
  // The folder came with the permissions that the predecessor gave it.
  if (result.data === 'moved') app.setUserData(userData);
  return result;
}

export function hasMigrationFailed({ uninstall, data }: MigrationResult): boolean {
  return uninstall === 'failed' || data === 'failed';
}

/** What the user can do about a failed migration, and below it what exactly failed. */
export function migrationFailureText({ uninstall, errors }: MigrationResult): string {
  return [t(uninstall === 'failed' ? NOT_UNINSTALLED : STILL_IN_USE), '', ...errors].join('\n');
}

const NOT_UNINSTALLED = {
  de: 'Orvane Pendrel konnte nicht deinstalliert werden. Bitte Pendrel unter „Einstellungen“ › „Apps“ deinstallieren und Novlet erneut starten; die aufgezeichneten Daten bleiben erhalten.',
  en: 'Orvane Pendrel could not be uninstalled. Please uninstall Pendrel under “Settings” › “Apps” and start Novlet again; the recorded data is kept.',
};

/** The predecessor's menu spoke only German. */
const STILL_IN_USE = {
  de: 'Die Daten von Orvane Pendrel konnten nicht übernommen werden, weil sie noch verwendet werden. Bitte Orvane Pendrel beenden (Symbol im Infobereich, „Beenden“) und Novlet erneut starten.',
  en: 'The data of Orvane Pendrel could not be taken over because it is still in use. Please quit Orvane Pendrel (icon in the notification area, “Beenden”) and start Novlet again.',
};
