import path from 'node:path';
import { validateBoardTaskId } from '../../core/ipc/windowRequests.js';
import { t } from '../../shared/i18n/texts.js';
import { demoBoardSnapshot, demoBoardTasks } from '../../shared/taskboard/demoBoard.js';
import { openOutside, refusal } from './answers.js';
import { type AgentsBoard, type IpcContext, NOT_AVAILABLE, NOT_IN_DEMO, type TrackerHandlers } from './ipcContext.js';

/** The board of the coding agents' sessions. */
export function boardChannels({ board: ownBoard, demo, host, nowMs = Date.now, shell, uitest = false }: IpcContext) {
  const isInvented = demo !== undefined || uitest;
  const board = isInvented ? demoBoard(nowMs) : ownBoard;
  return {
    'taskboard:list': () => {
      if (!board) throw new Error(t(NOT_AVAILABLE));
      const { claude, codex } = host.completedConfig;
      return board.snapshot({
        claudeProjectsDir: claude.enabled ? claude.projectsDir : null,
        codexHome: codex.enabled && codex.sessionsDir !== null ? path.dirname(codex.sessionsDir) : null,
      });
    },

    'taskboard:detail': async (payload) => {
      const id = validateBoardTaskId(payload);
      if (!id.ok) return refusal(id.error.message);
      const value = (await board?.detail(id.value)) ?? null;
      return value === null ? refusal(t(SESSION_GONE)) : { ok: true, value };
    },

    'taskboard:open': (payload) => {
      const id = validateBoardTaskId(payload);
      if (!id.ok) return id.error.message;
      // Invented sessions have no application that could show them.
      if (isInvented) return t(NOT_IN_DEMO);
      const url = board?.openUrl(id.value) ?? null;
      return url === null ? t(NO_DESKTOP_APP) : openOutside(shell.desktop, url, APP_NOT_OPENED);
    },
  } satisfies Partial<TrackerHandlers>;
}

function demoBoard(nowMs: () => number): AgentsBoard {
  return {
    snapshot: async () => demoBoardSnapshot(nowMs()),
    detail: async (id) => demoBoardTasks(nowMs()).find((task) => task.id === id) ?? null,
    openUrl: () => null,
  };
}

const SESSION_GONE = {
  de: 'Die Sitzung ist nicht mehr auf dem Board.',
  en: 'The session is no longer on the board.',
};
const NO_DESKTOP_APP = {
  de: 'Diese Sitzung lässt sich nicht in ihrer Desktop-App öffnen.',
  en: 'This session cannot be opened in its desktop app.',
};
const APP_NOT_OPENED = {
  de: 'Die Desktop-App ließ sich nicht öffnen',
  en: 'The desktop app could not be opened',
};
