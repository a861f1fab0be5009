import { HOUR_MS, MINUTE_MS } from '../../base/time.js';
import { formatDuration, formatNumber, formatTimeOfDay } from '../../i18n/formatters.js';
import { numberFormat } from '../../i18n/texts.js';

export function formatDecimal(value: number, digits = 1): string {
  return formatNumber(value, digits);
}

/** A percentage without an upper bound, and with a decimal below ten so that a small share does not read as nothing. */
export function formatFinePercent(share: number): string {
  if (!Number.isFinite(share)) return '–';
  const percent = share * 100;
  if (percent > 0 && percent < 0.5) return `< ${formatFinePercent(0.01)}`;
  const digits = Math.abs(percent) < 10 ? 1 : 0;
  const factor = 10 ** digits;
  const rounded = (Math.sign(percent) * Math.round(Math.abs(percent) * factor)) / factor || 0;
  return numberFormat({ style: 'percent', maximumFractionDigits: digits }).format(rounded / 100);
}

/** No time is a value, not a missing one. */
export function formatDurationOrZero(ms: number): string {
  return Number.isFinite(ms) && ms > 0 ? formatDuration(ms) : '0 min';
}

/** A duration that fits a tile: "7 h 14 min", and "45:30" from ten hours on. */
export function formatKpiDuration(ms: number): string {
  if (!Number.isFinite(ms) || ms < 10 * HOUR_MS) return formatDurationOrZero(ms);
  const minutes = Math.round(ms / MINUTE_MS);
  return `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`;
}

/** The clock text of some minutes after midnight. */
export function formatMinutesOfDay(minutes: number | null): string {
  if (minutes === null || !Number.isFinite(minutes)) return '–';
  const whole = Math.round(minutes);
  return formatTimeOfDay(Math.floor(whole / 60) % 24, whole % 60);
}
