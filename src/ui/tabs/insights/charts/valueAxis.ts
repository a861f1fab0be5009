import { formatDecimal } from '../../../../shared/analytics/aggregate/figureTexts.js';
import { HOUR_MS, MINUTE_MS } from '../../../../shared/base/time.js';

/** Durations, whole counts, or rates with one decimal. */
export type ChartUnit = 'ms' | 'count' | 'rate';

const LONGEST_STEP_MS = 1000 * HOUR_MS;
const MS_STEPS = [
  ...[1, 2, 5, 10, 15, 30].map((minutes) => minutes * MINUTE_MS),
  ...[1, 2, 3, 4, 5, 6, 8, 10, 12, 15, 20, 25, 30, 40, 50, 100, 200, 500].map((hours) => hours * HOUR_MS),
];

/** The distance of the grid lines: a round value that reaches the largest one in at most that many steps. */
export function niceStep(largest: number, unit: ChartUnit, mostSteps = 4): number {
  if (!(largest > 0)) return unit === 'ms' ? HOUR_MS : 1;
  const raw = largest / mostSteps;
  if (unit === 'ms') return MS_STEPS.find((step) => step >= raw) ?? LONGEST_STEP_MS;
  // One decimal cannot write 0.25 or 0.05.
  if (unit === 'rate' && raw < 1) return [0.1, 0.2, 0.5].find((step) => step >= raw) ?? 1;
  const power = 10 ** Math.floor(Math.log10(raw));
  const step = power * ([1, 2, 2.5, 5].find((factor) => factor * power >= raw) ?? 10);
  return unit === 'count' ? Math.ceil(step) : step;
}

export function axisLabel(value: number, unit: ChartUnit, step: number): string {
  if (unit !== 'ms') return formatDecimal(value, unit === 'rate' ? 1 : 0);
  if (value === 0) return '0';
  return step < HOUR_MS ? `${Math.round(value / MINUTE_MS)} min` : `${formatDecimal(value / HOUR_MS, 0)} h`;
}
