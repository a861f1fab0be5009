import { createMachinePlatform } from '../../platform/machinePlatform.js';
import type { DesktopShell } from '../../shell/contract.js';
import { selftestSeconds } from '../commandLine.js';
import { machineOf } from '../machineOf.js';
import { USER_DATA_FOLDER_DEV } from '../userDataFolder.js';
import { type CheckMode, sweepRunFolders } from './checkMode.js';

/** Called before the shell is ready. */
type DescribeCheck = (shell: DesktopShell, argv: readonly string[]) => CheckMode;

const SPIKE_TIMEOUT_MS = 15_000;
const SELFTEST_TIMEOUT_MS = 60_000;
const UITEST_TIMEOUT_MS = 120_000;
const UITEST_FOLDER_PREFIX = 'ov-signal-uitest-';

/** By flag; of several flags the first one here counts. A check is loaded when it runs, and costs the tracker nothing. */
const CHECK_MODES = new Map<string, DescribeCheck>([
  [
    '--spike',
    (shell) => ({
      tag: 'SPIKE_RESULT',
      timeoutMs: SPIKE_TIMEOUT_MS,
      timeoutError: 'spike timed out',
      run: async () => (await import('./spike.js')).runSpike(shell),
    }),
  ],
  [
    '--selftest',
    (shell, argv) => {
      const seconds = selftestSeconds(argv);
      return {
        tag: 'SELFTEST_RESULT',
        folderPrefix: 'ov-signal-selftest-',
        timeoutMs: SELFTEST_TIMEOUT_MS,
        timeoutError: 'self test timed out',
        failureFields: { seconds },
        run: async (userDataPath, atEnd) => {
          const { runSelftest } = await import('./selftest/runSelftest.js');
          const platform = createMachinePlatform(machineOf(shell));
          const program = { appVersion: shell.app.version, appFolder: shell.app.path('app') };
          return runSelftest({ userDataPath, seconds, platform, ...program }, atEnd);
        },
      };
    },
  ],
  [
    '--uitest',
    (shell) => {
      // Keeps its window off the task bar button of a tracker that runs from the same program.
      shell.app.setIdentity(USER_DATA_FOLDER_DEV, '.uitest');
      sweepRunFolders(UITEST_FOLDER_PREFIX);
      return {
        tag: 'UITEST_RESULT',
        folderPrefix: UITEST_FOLDER_PREFIX,
        timeoutMs: UITEST_TIMEOUT_MS,
        timeoutError: 'user interface test timed out',
        run: async (folder, atEnd) => (await import('./sweep/uitest.js')).runUitest(shell, folder, atEnd),
      };
    },
  ],
]);

/** The check that the command line asks for, if any. */
export function requestedCheck(argv: readonly string[]): DescribeCheck | undefined {
  return [...CHECK_MODES].find(([flag]) => argv.includes(flag))?.[1];
}
