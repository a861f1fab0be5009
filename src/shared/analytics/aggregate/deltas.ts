import { MINUTE_MS } from '../../base/time.js';
import { formatDuration } from '../../i18n/formatters.js';
import { t } from '../../i18n/texts.js';
import { formatDecimal, formatFinePercent } from './figureTexts.js';

// A change has a direction and nothing else: no figure is better for rising or worse for falling.

/** How a figure stands to the same figure of the previous period. */
export type PeriodDelta =
  { readonly kind: 'pending' | 'none' | 'new' | 'same' } | { readonly kind: 'change'; readonly ratio: number };

export interface DeltaText {
  readonly text: string;
  readonly direction: 'up' | 'down' | 'flat' | 'none';
}

/** `clock` compares minutes after midnight, `points` compares shares in percentage points. */
export type CompareKind = 'none' | 'ratio' | 'clock' | 'points';

export function compareValues(current: number, previous: number, previousHasData: boolean): PeriodDelta {
  if (!previousHasData || !Number.isFinite(current) || !Number.isFinite(previous)) return { kind: 'none' };
  if (previous === 0) return { kind: current === 0 ? 'same' : 'new' };
  const ratio = (current - previous) / Math.abs(previous);
  return Math.abs(ratio) < 0.005 ? { kind: 'same' } : { kind: 'change', ratio };
}

export function formatDelta(delta: PeriodDelta): DeltaText {
  switch (delta.kind) {
    case 'pending':
      return { text: t({ de: 'Vergleich …', en: 'Comparing …' }), direction: 'none' };
    case 'none':
      return { text: t({ de: 'kein Vergleich', en: 'no comparison' }), direction: 'none' };
    case 'new':
      return moved(1, t({ de: 'neu', en: 'new' }));
    case 'same':
      return flat(formatFinePercent(0));
    case 'change': {
      const size = Math.abs(delta.ratio);
      const factor = formatDecimal(delta.ratio + 1, 0) + t({ de: '-fach', en: '×' });
      return moved(delta.ratio, size < 10 ? formatFinePercent(size) : factor);
    }
  }
}

/** The line of change under a key figure. */
export function describeDelta(
  kind: CompareKind,
  current: number | null,
  previous: number | null,
  previousHasData: boolean,
): DeltaText {
  if (kind === 'none') return { text: '', direction: 'none' };
  if (!previousHasData || current === null || previous === null || !Number.isFinite(current - previous)) {
    return formatDelta({ kind: 'none' });
  }
  if (kind === 'ratio') return formatDelta(compareValues(current, previous, true));
  return kind === 'clock' ? clockDelta(current - previous) : pointsDelta((current - previous) * 100);
}

function clockDelta(minutes: number): DeltaText {
  if (Math.abs(minutes) < 1) return flat('0 min');
  const way = minutes > 0 ? t({ de: 'später', en: 'later' }) : t({ de: 'früher', en: 'earlier' });
  return moved(minutes, `${formatDuration(Math.abs(minutes) * MINUTE_MS)} ${way}`);
}

function pointsDelta(points: number): DeltaText {
  const unit = t({ de: 'Pp.', en: 'pp' });
  const size = Math.abs(points);
  return size < 0.5 ? flat(`0 ${unit}`) : moved(points, `${formatDecimal(size, size < 10 ? 1 : 0)} ${unit}`);
}

function moved(change: number, amount: string): DeltaText {
  return change > 0 ? { text: `▲ ${amount}`, direction: 'up' } : { text: `▼ ${amount}`, direction: 'down' };
}

function flat(amount: string): DeltaText {
  return { text: `± ${amount}`, direction: 'flat' };
}
