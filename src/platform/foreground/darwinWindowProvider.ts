import { brokenAnswer, withoutQuotedAnswer } from '../../core/providers/brokenAnswer.js';
import type { ActiveWindowInfo, ProviderStatus, WindowProvider } from '../../core/providers/ports.js';
import { errorText } from '../../shared/base/text.js';
import { parseHelperAnswer } from '../helpers.js';
import { NOT_SAMPLED, type ProviderState, reportStatus } from '../providerState.js';
import { readTool } from '../tools.js';
import { missingTitlesHint } from './missingTitles.js';
import { parseWindow } from './windowQuery.js';

export const WINDOW_HELPER_NAME = 'window-helper';

/** The helper answers in about 20 ms; anything longer is a hung process. */
const WINDOW_HELPER_TIMEOUT_MS = 4000;

/** The only read that may bring up the system's prompt. */
const REQUEST_PERMISSION_ARG = '--request-permission';

/** Reads the window in front through the program's own helper for macOS. Rejects when the helper fails. */
export class DarwinWindowProvider implements WindowProvider {
  #state: ProviderState = NOT_SAMPLED;
  #hasAnswered = false;

  constructor(private readonly helperPath: string) {}

  status(): ProviderStatus {
    return reportStatus(this.#state);
  }

  async getActiveWindow(): Promise<ActiveWindowInfo | null> {
    try {
      // A helper that failed may never have come to its request; the system asks the user only once anyway.
      const args = this.#hasAnswered ? [] : [REQUEST_PERMISSION_ARG];
      const limits = { timeoutMs: WINDOW_HELPER_TIMEOUT_MS, maxBytes: 1024 * 1024 };
      const { permitted, win } = parseWindowHelperOutput(await readTool(this.helperPath, args, limits));
      this.#hasAnswered = true;
      if (!permitted) {
        this.#state = { status: 'untested', detail: missingTitlesHint };
      } else if (win) {
        this.#state = { status: 'untested', detail: `darwin (${WINDOW_HELPER_NAME}): ${win.processName}` };
      }
      return win;
    } catch (error) {
      this.#state = { status: 'error', detail: withoutQuotedAnswer(errorText(error)) };
      throw error;
    }
  }
}

export interface WindowHelperAnswer {
  /** Without the Screen Recording permission every title is empty. */
  readonly permitted: boolean;
  readonly win: ActiveWindowInfo | null;
}

function parseWindowHelperOutput(text: string): WindowHelperAnswer {
  const { screenRecordingPermission: permitted } = parseHelperAnswer(WINDOW_HELPER_NAME, text);
  if (typeof permitted !== 'boolean') throw brokenAnswer(WINDOW_HELPER_NAME, 'unexpected answer', text);
  return { permitted, win: parseWindow(WINDOW_HELPER_NAME, text) };
}
