import { errorText } from '../../shared/base/text.js';
import { type BilingualText, t } from '../../shared/i18n/texts.js';

/** What did not work, and why: a sentence for the user with the failure's own message behind it. */
export function failureText(what: BilingualText, error: unknown): string {
  return `${t(what)}: ${errorText(error)}`;
}
