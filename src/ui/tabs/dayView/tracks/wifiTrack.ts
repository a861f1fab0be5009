import { formatDuration } from '../../../../shared/i18n/formatters.js';
import { t, tf } from '../../../../shared/i18n/texts.js';
import { el } from '../../../shared/elements.js';
import { formatLegendDuration } from '../../../shared/legendTimes.js';
import { attachHint } from '../../../shared/tooltip.js';
import type { TooltipContent } from '../../../shared/tooltipContent.js';
import type { WifiBlock } from '../../../shared/wifi.js';
import { FENSTER_COLUMN_PX } from '../constants.js';
import type { DayViewHost } from '../contract.js';
import { trackEmptyNote } from '../emptyNotes.js';
import { byType, rangeText } from '../helpers.js';
import { isOnAxis, placeInColumn, spanBar, wireBlock } from './bars.js';
import { drawColumnBands } from './nameBands.js';
import { columnTrackWidth, oncePerDraw, type TrackColumn } from './subColumns.js';
import { drawSubHead } from './subHead.js';
import type { Track } from './track.js';

/** Where the machine was: a sub-column per network, a bar per connection. */
export function wifiTrack(view: DayViewHost): Track {
  const columnsOfDraw = oncePerDraw(({ model }) =>
    model.legend.wifi.entries.map(({ key, label, durationMs, colour }): TrackColumn => {
      const title = {
        de: (name: string, time: string) => `${name} · ${time} verbunden`,
        en: (name: string, time: string) => `${name} · ${time} connected`,
      };
      const head = formatLegendDuration(durationMs);
      return { key, label, colour, head, title: tf(title, label, formatDuration(durationMs)) };
    }),
  );

  return {
    width: (draw) => columnTrackWidth(columnsOfDraw(draw).length),

    drawHead(head, draw) {
      const cells = columnsOfDraw(draw).map(({ key, head: label, title }) => {
        return { label, hint: title, legendKey: key, widthPx: FENSTER_COLUMN_PX };
      });
      drawSubHead(head, cells);
    },

    draw(column, draw) {
      const { legendPart, drawn } = view;
      const columns = columnsOfDraw(draw);
      legendPart.addFilterTarget('wlan', column);
      if (columns.length > 0) drawColumnBands(column, 'wlan', columns, legendPart);
      let bars = 0;
      for (const block of draw.model.legend.wifiBlocks) {
        const index = columns.findIndex(({ key }) => key === block.key);
        const bar = index === -1 ? null : spanBar('bar wifi', block, draw);
        if (!bar) continue;
        placeInColumn(bar, index);
        bar.style.setProperty('--c', block.colour);
        bar.dataset['legendKey'] = block.key;
        bar.ariaLabel = `${t({ de: 'WLAN', en: 'Wi-Fi' })} ${block.label}, ${rangeText(block.beginMs, block.endMs)}`;
        wireBlock(view, bar, block, () => wifiTooltip(block));
        drawn.snapSpans.push(block);
        column.append(bar);
        bars += 1;
      }
      if (bars === 0) {
        const hasScans = draw.day.signals.some(({ type }) => type === 'wifi.scan');
        column.append(
          hasScans ? unconnectedNote() : trackEmptyNote(view.emptyHint('wifi'), view.onOpenSettings, 'wifi-empty'),
        );
      }
      draw.counters['wlan'] = bars;
      draw.counters['wlanEmpty'] = bars === 0 ? 1 : 0;
    },

    // A connection outside the axis is not drawn, and nothing is wrong with that.
    expected: (draw) => byType(draw.day.signals, 'wifi.connected').filter((row) => isOnAxis(row, draw)).length,
  };
}

function wifiTooltip({ ssid, label, auth, beginMs, endMs }: WifiBlock): TooltipContent {
  return {
    title: label,
    range: rangeText(beginMs, endMs),
    fields: [
      [t({ de: 'WLAN', en: 'Wi-Fi' }), ssid || t({ de: 'verborgen (ohne Namen)', en: 'hidden (no name)' })],
      [t({ de: 'Dauer', en: 'Duration' }), formatDuration(endMs - beginMs)],
      ...(auth === '' ? [] : [[t({ de: 'Authentifizierung', en: 'Authentication' }), auth] as const]),
    ],
  };
}

function unconnectedNote(): HTMLElement {
  const note = el('div', 'track-empty wifi-empty', t({ de: 'kein WLAN verbunden', en: 'no Wi-Fi connected' }));
  const hint = t({
    de: 'An diesem Tag war der Rechner mit keinem WLAN verbunden; die WLANs in Reichweite stehen rechts.',
    en: 'On this day the computer was connected to no Wi-Fi; the networks in range are on the right.',
  });
  attachHint(note, hint);
  return note;
}
