import { t } from '../shared/i18n/texts.js';
import { append, el } from './shared/elements.js';
import { errorText } from './shared/errorText.js';

/** Says above the areas that the window did not start, and why. */
export function showFatal(error: unknown): void {
  const text = t({ de: 'Das Fenster konnte nicht starten: ', en: 'The window could not start: ' });
  const retry = el('button', 'btn', t({ de: 'Erneut versuchen', en: 'Try again' }));
  retry.type = 'button';
  retry.addEventListener('click', () => location.reload());
  const banner = append(el('div', 'banner is-error page-fatal'), el('span', '', text + errorText(error)), retry);
  banner.role = 'alert';
  document.querySelector('main')?.before(banner);
  // Neither will ever come to an end.
  for (const waiting of document.querySelectorAll('.rec-card, #page-loading')) waiting.remove();
  // The reason is for the user; where it happened is for a developer.
  console.error(error);
}
