import type { UiDataInfo } from '../../src/shared/bridge/data.js';
import type { StagedPage } from '../support/pages.js';
import { STATUS } from '../support/trackerAnswers.js';
import { click } from './settingsPage.js';

const FOLDER = '/home/mara/.config/orvane-novlet';

export const DATA_INFO: UiDataInfo = {
  databasePath: `${FOLDER}/signals.sqlite`,
  databaseBytes: 48_300_000,
  walBytes: 98_000,
  userDataPath: FOLDER,
  journalMode: 'wal',
  totalRows: 61_480,
  countsByType: {
    'user.active': 1420,
    'window.active': 21_300,
    'file.changed': 38_000,
    'git.commit': 760,
    'wifi.scan': 0,
  },
  oldestMs: Date.UTC(2026, 5, 18, 6, 12),
  newestMs: STATUS.nowMs,
  retentionDays: 90,
  collectors: [
    { id: 'computerActive', status: 'ok' },
    { id: 'sessionLocked', status: 'untested' },
    { id: 'windows', status: 'unsupported', detail: 'XDG_SESSION_TYPE=wayland' },
    { id: 'wifi', status: 'disabled' },
    { id: 'git', status: 'error', detail: 'git: command not found (git_unavailable)' },
    { id: 'claude', status: 'ok', detail: '/home/mara/werkzeuge/claude/projects' },
    { id: 'remote:buildbox', status: 'ok', detail: 'Buildbox' },
    { id: 'api', status: 'ok', detail: '127.0.0.1:41337' },
  ],
  platform: 'linux',
  stateKeys: 412,
  backupsPath: `${FOLDER}/backups`,
  latestBackup: { fileName: 'signals-2026-09-16.sqlite', dayKey: '2026-09-16', atMs: STATUS.nowMs, bytes: 47_900_000 },
};

/** Settles when the area is drawn. */
export async function openData(page: StagedPage): Promise<void> {
  await page.appears('.tab.is-active');
  await click(page, '#tabbutton-daten');
  await page.appears('#panel-daten .card');
}
