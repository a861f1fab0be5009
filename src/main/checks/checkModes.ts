import type { DesktopShell } from '../../shell/contract.js';
import type { CheckMode } from '../checkMode.js';

/** Called before the shell is ready. */
type DescribeCheck = (shell: DesktopShell, argv: readonly string[]) => CheckMode;

const SPIKE_TIMEOUT_MS = 15_000;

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
]);

/** The check that the command line asks for, if any. */
export function requestedCheck(argv: readonly string[]): DescribeCheck | undefined {
  return [...CHECK_MODES].find(([flag]) => argv.includes(flag))?.[1];
}
