import { formatCount } from '../../shared/i18n/formatters.js';

/** How long signals are kept. */
export const DAYS = {
  de: (days: number) => `${formatCount(days)} Tage`,
  en: (days: number) => (days === 1 ? '1 day' : `${formatCount(days)} days`),
};
