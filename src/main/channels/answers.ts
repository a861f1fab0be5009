import { failureText } from '../../core/ipc/failureText.js';
import type { BilingualText } from '../../shared/i18n/texts.js';
import type { ValidationResult } from '../../shared/model/validation.js';
import type { DesktopShell } from '../../shell/contract.js';

/** The value of a payload. A channel without a form for failures rejects the request with the sentence. */
export function accept<Value>(result: ValidationResult<Value>): Value {
  if (!result.ok) throw new Error(result.error.message);
  return result.value;
}

export function refusal(message: string): { readonly ok: false; readonly message: string } {
  return { ok: false, message };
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
