import { t } from '../../shared/i18n/texts.js';
import { isShuttingDownError } from '../../shared/model/shuttingDown.js';
import { append, el } from './elements.js';
import { errorText } from './errorText.js';
import { keyedButton } from './focusKeys.js';

/** The outcome of an action. */
export interface Message {
  readonly kind: 'ok' | 'warn' | 'error';
  readonly text: string;
}

/** What a rejected request tells the user. That the program quits is no error. */
export function failureMessage(error: unknown): Message {
  return { kind: isShuttingDownError(error) ? 'warn' : 'error', text: errorText(error) };
}

/** Stands in an area until its first answer. */
export function buildLoading(className = ''): HTMLElement {
  const loading = el('p', `empty page-loading ${className}`.trim(), t({ de: 'wird geladen…', en: 'loading…' }));
  loading.role = 'status';
  return loading;
}

/** Stands in an area whose first answer was a failure. */
export function buildLoadFailure({ kind, text }: Message, retry: () => void): HTMLElement {
  const button = keyedButton('btn', t({ de: 'Erneut versuchen', en: 'Try again' }), 'retry', retry);
  return append(el('div', `banner is-${kind}`), el('p', '', text), button);
}
