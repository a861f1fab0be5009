import { setTimeout as wait } from 'node:timers/promises';
import { failureText } from '../../core/ipc/failureText.js';
import type { TrackerRuntime } from '../../core/runtime/trackerRuntime.js';
import type { BilingualText } from '../../shared/i18n/texts.js';
import type { ValidationResult } from '../../shared/model/validation.js';
import type { DesktopShell } from '../../shell/contract.js';
import type { RuntimeHost } from '../runtimeHost.js';

/** How long a reader waits for the next runtime, which first looks at all repositories. */
const LONGEST_SWAP_MS = 10_000;

/** The value of a payload. A channel without a form for failures rejects the request with the sentence. */
export function accept<Value>(result: ValidationResult<Value>): Value {
  if (!result.ok) throw new Error(result.error.message);
  return result.value;
}

export function refusal(message: string): { readonly ok: false; readonly message: string } {
  return { ok: false, message };
}

/**
 * The runtime to read from. Right after a save the old one has stopped already, and an error that goes away by itself
 * helps nobody. Whoever writes waits for `host.settled()`.
 */
export async function readableRuntime(host: RuntimeHost): Promise<TrackerRuntime> {
  if (host.isSwapping) {
    const done = new AbortController();
    const tooLong = wait(LONGEST_SWAP_MS, undefined, { ref: false, signal: done.signal }).catch(() => {});
    await Promise.race([host.settled(), tooLong]);
    done.abort();
  }
  return host.runtime;
}

/** Opens an address outside the program; answers an empty text, or why it did not open. */
export async function openOutside(desktop: DesktopShell['desktop'], url: string, problem = BROWSER): Promise<string> {
  try {
    await desktop.openUrl(url);
    return '';
  } catch (error) {
    return failureText(problem, error);
  }
}

const BROWSER: BilingualText = { de: 'Der Browser ließ sich nicht öffnen', en: 'The browser could not be opened' };
