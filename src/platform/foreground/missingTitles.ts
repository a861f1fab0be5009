import { t } from '../../shared/i18n/texts.js';

export function missingTitlesHint(): string {
  return t({
    de: 'macOS: keine Fenstertitel, die Freigabe „Bildschirmaufnahme“ fehlt',
    en: 'macOS: no window titles, the “Screen Recording” permission is missing',
  });
}
