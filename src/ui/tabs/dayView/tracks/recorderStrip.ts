import type { UiSignal } from '../../../../shared/bridge/day.js';
import {
  type BriefErrorGroup,
  classifyTrackerErrors,
  trackerErrorCollector,
} from '../../../../shared/day/trackerErrorSplit.js';
import { formatCount, formatDuration, formatRange, signalLabel } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { errorTexts, technicalLine } from '../../../shared/recordingGaps.js';
import { attachTooltip } from '../../../shared/tooltip.js';
import type { TooltipContent } from '../../../shared/tooltipContent.js';
import { MIN_BAR_PX } from '../constants.js';
import { byType, dataFields, rangeText } from '../helpers.js';
import { spanBar } from './bars.js';
import type { TrackDraw } from './track.js';

interface Mark {
  readonly kind: 'paused' | 'trackererror' | 'trackererror-brief' | 'trackererror-brief is-band';
  readonly beginMs: number;
  readonly endMs: number | null;
  readonly content: () => TooltipContent;
}

/**
 * The program's own pauses and failures at the left edge of the Aktiv column, where presence and gaps are read against
 * each other. A failure during a pause lies on top of it.
 */
export function drawTracker(column: HTMLElement, draw: TrackDraw): void {
  const { day, counters } = draw;
  const { serious, briefGroups } = classifyTrackerErrors(byType(day.signals, 'tracker.error'), day.nowMs);
  const marks = [
    ...byType(day.signals, 'tracker.paused').map(pauseMark),
    ...serious.map(failureMark),
    ...briefGroups.map(briefMark),
  ];
  let drawn = 0;
  let brief = 0;
  for (const { kind, beginMs, endMs, content } of marks) {
    // A tick too can be hovered and focused.
    const bar = spanBar(`bar is-recording ${kind}`, { beginMs, endMs }, draw, MIN_BAR_PX + 1);
    if (!bar) continue;
    bar.tabIndex = 0;
    attachTooltip(bar, content);
    column.append(bar);
    drawn += 1;
    if (kind.startsWith('trackererror-brief')) brief += 1;
  }
  counters['tracker'] = drawn;
  counters['trackerBrief'] = brief;
}

function pauseMark(pause: UiSignal): Mark {
  const { beginMs, endMs } = pause;
  return {
    kind: 'paused',
    beginMs,
    endMs,
    content: () => ({
      title: signalLabel('tracker.paused'),
      range: rangeText(beginMs, endMs),
      fields: dataFields(pause),
    }),
  };
}

function failureMark(error: UiSignal): Mark {
  const { beginMs, endMs } = error;
  return {
    kind: 'trackererror',
    beginMs,
    endMs,
    content: () => {
      const { title, consequence, remedy } = errorTexts(trackerErrorCollector(error));
      return {
        title,
        range: rangeText(beginMs, endMs),
        footnotes: [consequence, remedy, technicalLine(dataFields(error))].filter((line) => line !== ''),
      };
    },
  };
}

function briefMark({ collector, beginMs, endMs, errors, totalMs }: BriefErrorGroup<UiSignal>): Mark {
  const [single, ...others] = errors;
  if (single && others.length === 0) {
    return {
      kind: 'trackererror-brief',
      beginMs,
      endMs,
      content: () => {
        const { briefTitle, consequence } = errorTexts(collector);
        const brief = t({ de: 'Unter einer Minute.', en: 'Under a minute.' });
        return {
          title: briefTitle,
          range: rangeText(beginMs, endMs),
          footnotes: [consequence, brief, technicalLine(dataFields(single))].filter((line) => line !== ''),
        };
      },
    };
  }
  return {
    kind: 'trackererror-brief is-band',
    beginMs,
    endMs,
    content: () => {
      const { briefTitle, consequence } = errorTexts(collector);
      return {
        title: briefTitle,
        range: formatRange(beginMs, endMs),
        fields: [
          [t({ de: 'Unterbrechungen', en: 'Interruptions' }), formatCount(errors.length)],
          [t({ de: 'Dauer zusammen', en: 'Total duration' }), formatDuration(totalMs)],
        ],
        footnotes: [consequence, t({ de: 'Jede unter einer Minute.', en: 'Each under a minute.' })],
      };
    },
  };
}
