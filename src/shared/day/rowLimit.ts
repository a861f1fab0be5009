/** How many rows a list of the right panel shows, and how its user changes that. */
export interface RowLimitSpec {
  readonly initial: number;
  readonly step: number;
  /** The fewest rows; need not be a whole step. */
  readonly min: number;
  /** A list of at most this many rows, all on screen, needs no line under it; `min` when absent. */
  readonly quiet?: number;
}

/** What the line under a list offers. The line is hidden when it offers neither. */
export interface RowLimitLine {
  readonly shown: number;
  readonly more: boolean;
  readonly fewer: boolean;
}

/** The window titles, the applications and the Wi-Fi networks. */
export const PANEL_ROW_LIMIT: RowLimitSpec = { initial: 10, step: 1, min: 1, quiet: 10 };

/** A stored limit as the list uses it: on the grid of its steps. */
export function normalizeRowLimit(stored: unknown, spec: RowLimitSpec): number {
  if (typeof stored !== 'number' || !Number.isFinite(stored)) return spec.initial;
  if (stored <= spec.min) return spec.min;
  return Math.max(spec.min, Math.round(stored / spec.step) * spec.step);
}

/** The limit after one step over a list: more rows for a positive direction, else fewer. */
export function stepRowLimit(limit: unknown, total: number, direction: number, spec: RowLimitSpec): number {
  const current = normalizeRowLimit(limit, spec);
  // Steps start from what is on screen: one down from a limit far beyond the total would otherwise change nothing.
  const shown = Math.min(current, total);
  if (direction > 0) return shown >= total ? current : (Math.floor(shown / spec.step) + 1) * spec.step;
  return Math.max(spec.min, (Math.ceil(shown / spec.step) - 1) * spec.step);
}

export function rowLimitLine(limit: unknown, total: number, spec: RowLimitSpec): RowLimitLine {
  const shown = Math.min(normalizeRowLimit(limit, spec), total);
  const more = shown < total;
  return { shown, more, fewer: shown > spec.min && (more || total > (spec.quiet ?? spec.min)) };
}
