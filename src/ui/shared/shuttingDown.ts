import { t } from '../../shared/i18n/texts.js';

/** Stands in the place of an error that `isShuttingDownError` recognises. */
export const SHUTTING_DOWN_TEXT = t({ de: 'Novlet wird beendet.', en: 'Novlet is shutting down.' });
