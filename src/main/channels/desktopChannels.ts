import { existsSync } from 'node:fs';
import path from 'node:path';
import { fieldOf, validateBooleanField } from '../../core/ipc/payload.js';
import { validateDayKey } from '../../core/ipc/rangeRequests.js';
import { pairedCalendarOrigin } from '../../core/ipc/uiPairing.js';
import type { UiUpdateStatus } from '../../shared/bridge/data.js';
import { MAX_CLIPBOARD_LENGTH } from '../../shared/clipboardLimits.js';
import { WEBSITE_HOST } from '../../shared/config/origins.js';
import { t, tf } from '../../shared/i18n/texts.js';
import { noUpdatesReason } from '../install/velopack.js';
import { openOutside } from './answers.js';
import type { IpcContext, TrackerHandlers } from './ipcContext.js';
import { CALENDAR_PATH } from './pairingChannels.js';

const THIRD_PARTY_NOTICES_FILE = 'THIRD-PARTY-NOTICES.txt';

/** Names only where the visit comes from. No window can name another address. */
const WEBSITE_URL = `https://${WEBSITE_HOST}/?utm_source=novlet&utm_medium=app`;

/** What happens outside the window: other programs, the clipboard, updates. */
export function desktopChannels({ getWindow, host, legacyCopies, shell, updates }: IpcContext) {
  const { app, desktop } = shell;
  const updateStatus = () => updates?.status() ?? unavailableUpdates(app.version);
  const listCopies = async () => (await legacyCopies?.list()) ?? [];

  return {
    'tracker:data-folder-open': async () => {
      await desktop.openPath(host.userDataPath);
    },

    'tracker:licenses-open': async () => {
      const folder = app.packaged ? app.path('resources') : path.join(app.path('app'), 'dist');
      const file = path.join(folder, THIRD_PARTY_NOTICES_FILE);
      if (!existsSync(file)) return tf(FILE_MISSING, file);
      const problem = await desktop.openPath(file);
      return problem === '' ? '' : tf(FILE_NOT_OPENED, problem);
    },

    'tracker:website-open': () => openOutside(desktop, WEBSITE_URL),

    'tracker:calendar-open': async (payload) => {
      const dayKey = validateDayKey(fieldOf(payload, 'dayKey'));
      if (!dayKey.ok) return dayKey.error.message;
      const origin = pairedCalendarOrigin(host.tokens.list(), host.config.api.allowedOrigins);
      if (origin === null) return t(NO_CALENDAR);
      return openOutside(desktop, `${origin}${CALENDAR_PATH}?date=${dayKey.value}`);
    },

    'tracker:clipboard-write': async (payload) => {
      const text = fieldOf(payload, 'text');
      const window = getWindow();
      if (typeof text !== 'string' || text === '' || text.length > MAX_CLIPBOARD_LENGTH || window === null)
        return false;
      return desktop.writeClipboard(text, window).then(
        () => true,
        () => false,
      );
    },

    'tracker:legacy-copies': async () => ({ copies: await listCopies(), error: '' }),

    'tracker:legacy-copy-trash': async (payload) => {
      const copy = fieldOf(payload, 'path');
      return typeof copy === 'string' && legacyCopies !== undefined
        ? legacyCopies.trash(copy)
        : { copies: await listCopies(), error: 'invalid request' };
    },

    'tracker:update-status': updateStatus,
    'tracker:update-check': () => updates?.check() ?? updateStatus(),
    'tracker:update-apply': () => updates?.apply() ?? false,
    'tracker:update-preview': (payload) => {
      const preview = validateBooleanField(payload, 'preview');
      return preview.ok && updates !== undefined ? updates.setPreview(preview.value) : updateStatus();
    },
  } satisfies Partial<TrackerHandlers>;
}

function unavailableUpdates(currentVersion: string): UiUpdateStatus {
  return {
    phase: 'unavailable',
    currentVersion,
    availableVersion: null,
    progress: null,
    lastCheckMs: null,
    message: noUpdatesReason(false),
    preview: false,
    feed: '',
    feedOverridden: false,
  };
}

const FILE_MISSING = {
  de: (file: string) => `Die Datei ${file} fehlt.`,
  en: (file: string) => `The file ${file} is missing.`,
};
const FILE_NOT_OPENED = {
  de: (problem: string) => `${THIRD_PARTY_NOTICES_FILE} konnte nicht geöffnet werden: ${problem}`,
  en: (problem: string) => `${THIRD_PARTY_NOTICES_FILE} could not be opened: ${problem}`,
};
const NO_CALENDAR = {
  de: 'Kein Kalender gekoppelt. Unter „Koppeln“ verbindest du den Orvane Kalender.',
  en: 'No calendar is paired. Pair the Orvane calendar under “Pairing”.',
};
