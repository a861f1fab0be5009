import type { TimeRange } from '../../../../../shared/day/rangeSelection.js';
import {
  formatCount,
  formatCounted,
  formatDuration,
  formatPercent,
  formatRange,
} from '../../../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../../../shared/i18n/texts.js';
import { append, el, markedEl } from '../../../../shared/elements.js';
import { keyed } from '../../../../shared/focusKeys.js';
import { attachTooltip } from '../../../../shared/tooltip.js';
import type { WifiPanel, WifiPanelRow } from '../../../../shared/wifiPanel.js';
import { PANEL_CLICK_NOTE, panelClickNote, WIFI_FILTER_CLICK_NOTE } from '../../clickNotes.js';
import type { DayViewHost } from '../../contract.js';
import type { TooltipField } from '../../helpers.js';
import { markHighlightNode } from '../../highlightMark.js';
import { type LegendFilter, sameFilter } from '../../viewState.js';
import { boxRow, DURATION_LABEL, SHARE_LABEL, shareOf, splitPart, thinBar } from '../boxPieces.js';
import { actAsButton, wireHighlight, wireLegendRow } from '../panelHighlight.js';

/** The connected networks that get a hue of their own. */
const WIFI_HUES = 6;
/** The stretches that a row lists before it only counts the rest. */
const SPANS_SHOWN = 2;
const WIFI_OFFLINE_ID = 'wifi-offline';

export const CONNECTED: BilingualText = { de: 'verbunden', en: 'connected' };
const OFFLINE: BilingualText = { de: 'ohne WLAN', en: 'no Wi-Fi' };
const WHEN: BilingualText = { de: 'wann', en: 'when' };

/** The time in which the tracker was looking, by network; null without any. */
export function wifiSplitBar(view: DayViewHost, panel: WifiPanel): HTMLElement | null {
  const wholeMs = panel.connectedMs + panel.offlineMs;
  if (wholeMs <= 0) return null;
  const part = (title: string, ms: number, spans: readonly TimeRange[], id: string, filter?: LegendFilter) => {
    const element = splitPart(ms, ms / wholeMs);
    attachTooltip(element, () => ({
      title,
      fields: [
        [t(DURATION_LABEL), formatDuration(ms)],
        [t(SHARE_LABEL), formatPercent(ms / wholeMs)],
      ],
      ...panelClickNote(spans),
    }));
    wireHighlight(view, element, id, spans, { filter, focusable: false });
    return element;
  };
  const bar = el('div', 'window-split wifi-split');
  for (const network of panel.rows.filter(({ connectedMs }) => connectedMs > 0)) {
    const { label, connectedMs, spans } = network;
    bar.append(paint(part(label, connectedMs, spans, bandId(network), filterOf(network)), network, panel));
  }
  if (panel.offlineMs > 0) {
    const offline = part(t(OFFLINE), panel.offlineMs, panel.offlineSpans, WIFI_OFFLINE_ID);
    offline.classList.add('is-offline');
    bar.append(offline);
  }
  return bar;
}

export function wifiRow(view: DayViewHost, network: WifiPanelRow, panel: WifiPanel): HTMLElement {
  const { key, label, connected, connectedMs, spans, seenScans } = network;
  const name = [
    el('span', 'swatch window-key'),
    markedEl('span', 'window-row-label wifi-name', label, view.searchTerms),
  ];
  const share = shareOf(seenScans, panel.scans);
  const seen = t({ de: `${formatPercent(share)} der Suchen`, en: `${formatPercent(share)} of the scans` });
  const time = connectedMs > 0 ? formatDuration(connectedMs) : t(CONNECTED);
  const row = connected
    ? boxRow('wifi-row is-connected', name, spansText(spans, SPANS_SHOWN), time)
    : append(boxRow('wifi-row', name, seen, `${formatCount(seenScans)}×`), thinBar(share));
  row.dataset['legendKey'] = key;
  attachTooltip(row, () => ({
    title: label,
    fields: networkFields(network, panel.scans),
    footnotes: [spans.length > 0 ? PANEL_CLICK_NOTE : WIFI_FILTER_CLICK_NOTE],
  }));

  const filter = filterOf(network);
  if (spans.length > 0) {
    wireHighlight(view, row, bandId(network), spans, { filter });
  } else {
    actAsButton(keyed(row, bandId(network)), () => view.legendPart.toggleFilter(filter.lane, key));
    markHighlightNode(row, false, sameFilter(filter, view.stickyFilter));
  }
  wireLegendRow(view, row, filter);
  return paint(row, network, panel);
}

export function offlineRow(view: DayViewHost, { offlineMs, offlineSpans }: WifiPanel): HTMLElement {
  const gaps = t(offlineSpans.length === 1 ? { de: 'Lücke', en: 'gap' } : { de: 'Lücken', en: 'gaps' });
  const name = [el('span', 'swatch window-key'), el('span', 'window-row-label', t(OFFLINE))];
  const row = boxRow('is-offline', name, `${formatCount(offlineSpans.length)} ${gaps}`, formatDuration(offlineMs));
  attachTooltip(row, () => ({
    title: t(OFFLINE),
    note: t({
      de: 'Keine WLAN-Verbindung, während Novlet suchte',
      en: 'No Wi-Fi connection while Novlet was scanning',
    }),
    fields: [
      [t(DURATION_LABEL), formatDuration(offlineMs)],
      [t(WHEN), spansText(offlineSpans)],
    ],
    footnotes: [PANEL_CLICK_NOTE],
  }));
  wireHighlight(view, row, WIFI_OFFLINE_ID, offlineSpans);
  return row;
}

function networkFields(network: WifiPanelRow, scans: number): TooltipField[] {
  const { connected, connectedMs, spans, seenScans, maxSignal, avgSignal, auth } = network;
  const fields: TooltipField[] = [];
  if (connected) fields.push([t(CONNECTED), formatDuration(connectedMs)]);
  if (spans.length > 0) fields.push([t(WHEN), spansText(spans)]);
  const [seen, percent] = [formatCount(seenScans), formatPercent(shareOf(seenScans, scans))];
  const reach =
    scans === 0
      ? { de: 'keine Suche im Zeitraum', en: 'no scan in this period' }
      : {
          de: `in ${seen} von ${formatCounted(scans, 'Suche', 'Suchen')} (${percent})`,
          en: `in ${seen} of ${formatCounted(scans, 'scan', 'scans')} (${percent})`,
        };
  fields.push([t({ de: 'in Reichweite', en: 'in reach' }), t(reach)]);
  if (maxSignal !== null && avgSignal !== null) {
    const [max, average] = [formatPercent(maxSignal / 100), formatPercent(avgSignal / 100)];
    fields.push(['Signal', t({ de: `max ${max}, Ø ${average}`, en: `max ${max}, avg. ${average}` })]);
  }
  if (auth !== '') fields.push([t({ de: 'Authentifizierung', en: 'Authentication' }), auth]);
  return fields;
}

/** "08:05–12:04, 13:11–14:40 + 2" */
function spansText(spans: readonly TimeRange[], limit = spans.length): string {
  const listed = spans.slice(0, limit).map(({ beginMs, endMs }) => formatRange(beginMs, endMs));
  return listed.join(', ') + (spans.length > limit ? ` + ${formatCount(spans.length - limit)}` : '');
}

/** By its rank among all networks, so that a search changes no hue. */
function paint(element: HTMLElement, network: WifiPanelRow, { rows }: WifiPanel): HTMLElement {
  const rank = network.connected ? rows.indexOf(network) : WIFI_HUES;
  element.style.setProperty('--c', `var(--wifi-hue-${rank < WIFI_HUES ? rank : 'other'})`);
  return element;
}

function bandId({ key }: WifiPanelRow): string {
  return `wifi:${key}`;
}

function filterOf({ key }: WifiPanelRow): LegendFilter {
  return { lane: 'wlan', key };
}
