import { formatCount, formatDuration } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { attachTooltip } from '../../../shared/tooltip.js';
import { type AppLane, OTHER_LANE_KEY, otherLaneLabel, type WindowBlock } from '../../../shared/windowLanes.js';
import { paintWindowColour, REDACTED_FIELDS, rangeText, type TooltipField } from '../helpers.js';
import { placeInColumn, spanBar } from './bars.js';
import type { TrackDraw } from './track.js';

/** @param isFolded all windows share one column, each exactly as long as it was in front */
export function windowBar(
  block: WindowBlock,
  lane: AppLane | undefined,
  isFolded: boolean,
  draw: TrackDraw,
): HTMLElement | null {
  const { key, colorIndex, redacted, beginMs, endMs } = block;
  const bar = spanBar(redacted ? 'bar redacted' : 'bar', block, draw, isFolded ? 0 : undefined);
  if (!bar) return null;
  placeInColumn(bar, isFolded ? 0 : block.lane);
  if (!redacted) {
    paintWindowColour(bar, colorIndex);
    bar.dataset['legendKey'] = key;
  }
  const name = redacted
    ? t({ de: 'Fenster (geschwärzt)', en: 'Window (redacted)' })
    : key || t({ de: 'Fenster', en: 'Window' });
  const range = rangeText(beginMs, endMs);
  bar.tabIndex = 0;
  bar.ariaLabel = `${name}, ${range}`;
  attachTooltip(bar, () => ({ title: name, range, fields: windowFields(block, lane?.key === OTHER_LANE_KEY) }));
  return bar;
}

function windowFields(
  { foregroundMs, segmentCount, titles, redacted }: WindowBlock,
  isInOther: boolean,
): TooltipField[] {
  const fields: TooltipField[] = [
    [t({ de: 'im Vordergrund', en: 'in the foreground' }), formatDuration(foregroundMs)],
    [t({ de: 'Wechsel', en: 'Switches' }), formatCount(segmentCount)],
  ];
  if (redacted) return [...fields, ...REDACTED_FIELDS];
  if (isInOther) fields.push([t({ de: 'Spalte', en: 'Column' }), otherLaneLabel()]);
  const label = t({ de: 'Titel', en: 'Title' });
  return [...fields, ...titles.map(({ title, ms }): TooltipField => [label, `${title} · ${formatDuration(ms)}`])];
}
