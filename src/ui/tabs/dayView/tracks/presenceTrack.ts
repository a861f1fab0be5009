import type { MeetingSpan } from '../../../../shared/attribution/meetings.js';
import type { UiSignal } from '../../../../shared/bridge/day.js';
import { mergeSpans, PRESENCE_JOIN_MS, type TimelineSpan } from '../../../../shared/day/timeline.js';
import { formatCount, formatDuration, formatRange, signalLabel } from '../../../../shared/i18n/formatters.js';
import { contextDisplayLabel, t, tf } from '../../../../shared/i18n/texts.js';
import type { SignalType } from '../../../../shared/model/signals.js';
import type { DayModel } from '../../../shared/dayModel.js';
import { dayTotals } from '../../../shared/dayTotals.js';
import { px } from '../../../shared/elements.js';
import { formatLegendDuration } from '../../../shared/legendTimes.js';
import { attachTooltip } from '../../../shared/tooltip.js';
import type { TooltipContent } from '../../../shared/tooltipContent.js';
import { LIVE_EDGE_MS } from '../constants.js';
import type { DayViewHost } from '../contract.js';
import {
  byType,
  dataFields,
  isLiveDay,
  meetingNameNote,
  meetingTitleFields,
  rangeText,
  type TooltipField,
} from '../helpers.js';
import { spanBar } from './bars.js';
import { drawSum } from './subHead.js';
import type { Track, TrackDraw } from './track.js';

/** From the bottom to the top. A later layer stands further in, so that the ones below it show at its sides. */
const LAYERS: readonly { readonly type: SignalType; readonly className: string; readonly insetPx: number }[] = [
  { type: 'computer.active', className: 'computer', insetPx: 6 },
  { type: 'session.locked', className: 'locked', insetPx: 8 },
  { type: 'user.active', className: 'active', insetPx: 10 },
];

/** Whether somebody was at this computer, and whether an application held the microphone. */
export function presenceTrack(view: DayViewHost): Track {
  return {
    drawHead(head, { day }) {
      const { activeMs } = dayTotals(day);
      const hint = {
        de: (time: string) => `${time} aktiv (Eingaben) an diesem Tag`,
        en: (time: string) => `${time} active (input) on this day`,
      };
      drawSum(head, formatLegendDuration(activeMs), tf(hint, formatDuration(activeMs)));
    },

    draw(column, draw) {
      const bars = [...presenceBars(draw), ...microphoneBars(draw)];
      column.append(...bars.map(({ bar }) => bar));
      view.drawn.snapSpans.push(...bars.map(({ span }) => span));
      draw.counters['aktiv'] = bars.length;
    },

    expected: ({ day }) =>
      ['computer.active', 'user.active', 'audio.capture'].reduce(
        (sum, type) => sum + byType(day.signals, type).length,
        0,
      ),
  };
}

interface SpanBar {
  readonly bar: HTMLElement;
  readonly span: TimelineSpan;
}

/** A stretch of one layer. */
export interface MergedRows {
  readonly span: { readonly beginMs: number; readonly endMs: number };
  /** The latest row of the stretch, whose data its tooltip shows. */
  readonly source: UiSignal;
  readonly parts: number;
}

export function mergeSpansWithSource(rows: readonly UiSignal[]): MergedRows[] {
  return mergeSpans(rows, PRESENCE_JOIN_MS).flatMap((span) => {
    const inside = rows.filter(({ beginMs, endMs }) => beginMs >= span.beginMs && (endMs ?? beginMs) <= span.endMs);
    const source = inside.at(-1) ?? rows[0];
    return source ? [{ span, source, parts: Math.max(1, inside.length) }] : [];
  });
}

function presenceBars(draw: TrackDraw): SpanBar[] {
  const { day } = draw;
  const isLive = isLiveDay(day);
  return LAYERS.flatMap(({ type, className, insetPx }) =>
    mergeSpansWithSource(byType(day.signals, type)).flatMap((merged): SpanBar[] => {
      const { span, source } = merged;
      const bar = spanBar(`band ${className}`, span, draw);
      if (!bar) return [];
      bar.style.left = px(insetPx);
      bar.style.right = px(insetPx);
      bar.tabIndex = 0;
      const goesOn = source.endMs === null || span.endMs >= day.nowMs - LIVE_EDGE_MS;
      if (isLive && type === 'user.active' && goesOn) bar.classList.add('is-live');
      attachTooltip(bar, () => presenceTooltip(merged));
      return [{ bar, span }];
    }),
  );
}

function presenceTooltip({ span, source, parts }: MergedRows): TooltipContent {
  const merged = {
    de: (count: string) => `${count} Einträge, Lücken unter 1 min`,
    en: (count: string) => `${count} entries, gaps under 1 min`,
  };
  const mergedField: TooltipField = [t({ de: 'zusammengefasst', en: 'merged' }), tf(merged, formatCount(parts))];
  return {
    title: signalLabel(source.type),
    range: rangeText(span.beginMs, span.endMs),
    fields: [...(parts > 1 ? [mergedField] : []), ...dataFields(source)],
  };
}

function microphoneBars(draw: TrackDraw): SpanBar[] {
  const captures = byType(draw.day.signals, 'audio.capture');
  return mergeSpans(captures).flatMap((span): SpanBar[] => {
    const bar = spanBar('band mic', span, draw);
    if (!bar) return [];
    bar.dataset['micBegin'] = String(span.beginMs);
    bar.dataset['micEnd'] = String(span.endMs);
    bar.tabIndex = 0;
    attachTooltip(bar, () => microphoneTooltip(span, captures, draw.model));
    return [{ bar, span }];
  });
}

/** Explains a stretch in which any application held the microphone. */
export function microphoneTooltip(
  span: { readonly beginMs: number; readonly endMs: number },
  captures: readonly UiSignal[],
  { meetings, briefCaptures }: Pick<DayModel, 'meetings' | 'briefCaptures'>,
): TooltipContent {
  const isInside = (other: { readonly beginMs: number; readonly endMs: number }) =>
    other.beginMs < span.endMs && other.endMs > span.beginMs;
  const named = meetings.filter(isInside);
  const nameOf = ({ key, label }: MeetingSpan) => contextDisplayLabel(key, label);
  const [first] = named;
  const note = meetingNameNote(named);
  return {
    title: first ? nameOf(first) : t({ de: 'Mikrofon aktiv', en: 'Microphone active' }),
    range: rangeText(span.beginMs, span.endMs),
    ...(note !== undefined && { note }),
    fields: [
      [t({ de: 'Dauer', en: 'Duration' }), formatDuration(span.endMs - span.beginMs)],
      ...applicationFields(span, captures),
      ...named.flatMap((meeting): TooltipField[] => [
        [
          t({ de: 'Besprechung', en: 'Meeting' }),
          `${nameOf(meeting)} · ${formatRange(meeting.beginMs, meeting.endMs)}`,
        ],
        ...meetingTitleFields(meeting),
      ]),
      ...briefCaptures.filter(isInside).map(({ app, beginMs, endMs }): TooltipField => {
        const text = {
          de: (time: string) => `kurz (${time}), keine Besprechung`,
          en: (time: string) => `short (${time}), no meeting`,
        };
        return [
          app || t({ de: 'Besprechungsanwendung', en: 'Meeting application' }),
          tf(text, formatDuration(endMs - beginMs)),
        ];
      }),
      [
        t({ de: 'aufgezeichnet', en: 'recorded' }),
        t({ de: 'nur welche Anwendung, niemals Ton', en: 'only which application, never sound' }),
      ],
    ],
  };
}

/** How long each application held the microphone, the longest first. */
function applicationFields(
  span: { readonly beginMs: number; readonly endMs: number },
  captures: readonly UiSignal[],
): TooltipField[] {
  const msByName = new Map<string, number>();
  for (const { beginMs, endMs, data } of captures) {
    const ms = Math.min(endMs ?? beginMs, span.endMs) - Math.max(beginMs, span.beginMs);
    if (!(ms > 0)) continue;
    const name = applicationName(data['ProcessName']);
    msByName.set(name, (msByName.get(name) ?? 0) + ms);
  }
  return [...msByName].sort((a, b) => b[1] - a[1]).map(([name, ms]) => [name, formatDuration(ms)]);
}

function applicationName(processName: unknown): string {
  if (processName === 'redacted') return t({ de: 'geschwärzt', en: 'redacted' });
  return typeof processName === 'string' && processName !== ''
    ? processName
    : t({ de: 'unbekannte Anwendung', en: 'unknown application' });
}
