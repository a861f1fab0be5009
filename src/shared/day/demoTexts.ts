import { t } from '../i18n/texts.js';

/**
 * Ends the window title in the demo. It is never put in front: a real tracker beside the demo recognises its window by
 * the name that the title begins with, and does not record it.
 */
export const DEMO_TITLE_SUFFIX = ' – Demo';

/** The tray's status line in the demo. */
export function demoStatusLine(): string {
  return t({ de: 'Demo – nichts wird aufgezeichnet', en: 'Demo – nothing is recorded' });
}
