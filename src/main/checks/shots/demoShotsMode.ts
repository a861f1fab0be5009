import path from 'node:path';
import type { DesktopShell } from '../../../shell/contract.js';
import { demoDirOrExit } from '../../demo/demoDirOrExit.js';
import { USER_DATA_FOLDER_DEMO } from '../../userDataFolder.js';
import { type CheckMode, sweepRunFolders } from '../checkMode.js';
import type { DemoShotsRequest } from './launch.js';

export const DEMO_SHOTS_TIMEOUT_MS = 300_000;
const FOLDER_PREFIX = 'ov-signal-demoshots-';
const SCALE_FACTOR = 2;

/** Called before the shell is ready. The run itself is loaded when it begins. */
export function demoShotsMode(shell: DesktopShell, request: DemoShotsRequest): CheckMode {
  const { app } = shell;
  const demoDir = demoDirOrExit(app, request.demoDir);
  const outDir = path.resolve(app.path('app'), request.outDir);
  app.setIdentity(USER_DATA_FOLDER_DEMO, '.demoshots');
  app.forceScaleFactor(SCALE_FACTOR);
  sweepRunFolders(FOLDER_PREFIX);
  return {
    tag: 'DEMO_SHOTS_RESULT',
    folderPrefix: FOLDER_PREFIX,
    timeoutMs: DEMO_SHOTS_TIMEOUT_MS,
    timeoutError: 'demo shots timed out',
    run: async (userDataPath, atEnd) => {
      const { runDemoShots } = await import('./runDemoShots.js');
      return runDemoShots(shell, { ...request, demoDir, outDir, userDataPath }, atEnd);
    },
  };
}
