import { matchesQuery } from '../../../../../shared/day/panelSearch.js';
import { PANEL_ROW_LIMIT } from '../../../../../shared/day/rowLimit.js';
import { formatCount, formatDuration } from '../../../../../shared/i18n/formatters.js';
import { t } from '../../../../../shared/i18n/texts.js';
import { append, el } from '../../../../shared/elements.js';
import { type PanelBand, summaryLine } from '../../../../shared/panelBand.js';
import { buildWifiPanel, type WifiPanel, type WifiPanelRow } from '../../../../shared/wifiPanel.js';
import { emptyHintParagraph } from '../../emptyNotes.js';
import { readRowLimit, writeRowLimit } from '../../storedChoices.js';
import { fact, facts, total } from '../boxPieces.js';
import { RowLimit, type RowLimitTexts } from '../panelLimit.js';
import { type EmptyTexts, emptySection, type PanelDraw, type PanelSection } from '../section.js';
import { CONNECTED, offlineRow, wifiRow, wifiSplitBar } from './wifiRows.js';

const WIFI_TEXTS: RowLimitTexts = {
  part: { de: (shown, all) => `${shown} von ${all} WLANs`, en: (shown, all) => `${shown} of ${all} Wi-Fi networks` },
  all: { de: (all) => `Alle ${all} WLANs`, en: (all) => `All ${all} Wi-Fi networks` },
  stepped: { de: 'WLAN', en: 'Wi-Fi network' },
};

const EMPTY: EmptyTexts = {
  search: { de: 'Kein WLAN passt zur Suche.', en: 'No Wi-Fi network matches the search.' },
  selection: { de: 'Kein WLAN in der Auswahl.', en: 'No Wi-Fi in the selection.' },
  day: 'wifi',
};

/** The networks that the search leaves. */
interface Shown {
  readonly connected: readonly WifiPanelRow[];
  readonly inReach: readonly WifiPanelRow[];
  readonly connectedMs: number;
}

/** The networks that were connected, the time without one, and those that were only in reach. */
export class WifiBox implements PanelSection {
  readonly #limit = new RowLimit(WIFI_TEXTS, PANEL_ROW_LIMIT, readRowLimit('wifi', PANEL_ROW_LIMIT), (limit) =>
    writeRowLimit('wifi', limit),
  );

  build(draw: PanelDraw): HTMLElement {
    const { view, day, counters, isSearching } = draw;
    const panel = buildWifiPanel(day.signals, view.selection, day.fromMs, day.toMs, day.nowMs);
    const networks = panel.rows.filter(({ label, ssid }) => matchesQuery(view.searchTerms, label, ssid));
    const connected = networks.filter((network) => network.connected);
    const shown: Shown = {
      connected,
      inReach: networks.filter((network) => !network.connected),
      connectedMs: isSearching ? connected.reduce((sum, { connectedMs }) => sum + connectedMs, 0) : panel.connectedMs,
    };
    counters['wifiPanelRows'] = networks.length;
    counters['wifiPanelScans'] = panel.scans;

    const band = wifiBand(draw, shown);
    if (!panel.hasData) band.body.append(emptyHintParagraph(view.emptyHint('wifi'), view.onOpenSettings));
    else if (networks.length === 0) band.body.append(emptySection(draw, EMPTY));
    else this.#fill(draw, band, panel, shown);
    return band.section;
  }

  #fill({ view, isSearching }: PanelDraw, band: PanelBand, panel: WifiPanel, shown: Shown): void {
    const connected = shown.connected.map((network) => wifiRow(view, network, panel));
    const inReach = shown.inReach.map((network) => wifiRow(view, network, panel));
    const offline = !isSearching && panel.offlineMs > 0 && offlineRow(view, panel);
    const reach = append(
      el('div', 'wifi-reach'),
      el('h3', 'wifi-reach-head', t({ de: 'In Reichweite', en: 'In range' })),
      append(el('div', 'window-rows'), ...inReach),
    );
    append(
      band.body,
      total(shown.connectedMs > 0 ? formatDuration(shown.connectedMs) : '–', CONNECTED),
      wifiFacts(shown, panel.scans),
      !isSearching && wifiSplitBar(view, panel),
      append(el('div', 'window-rows'), ...connected, offline),
      inReach.length > 0 && reach,
    );
    if (isSearching) return;
    const rows = [...connected, ...inReach];
    this.#limit.wire(band, rows.length, (limit) => {
      for (const [index, row] of rows.entries()) row.hidden = index >= limit;
      reach.hidden = limit <= connected.length;
    });
  }
}

function wifiBand({ folds, hasSelection }: PanelDraw, { connected, inReach, connectedMs }: Shown): PanelBand {
  const networks = connected.length + inReach.length;
  const count = formatCount(networks);
  const band = folds.section({
    id: 'wlans',
    name: 'wifibox',
    bodyClass: 'wifibox-rows',
    title: t({ de: 'WLANs', en: 'Wi-Fi networks' }),
    tooltip: hasSelection
      ? t({
          de: 'Die WLANs, die in der Auswahl verbunden oder in einer Suche zu sehen waren',
          en: 'The Wi-Fi networks that were connected in the selection or seen in a scan',
        })
      : t({
          de: 'Die WLANs des ganzen Tages. Ein gezogener Bereich oder ein Klick auf einen WLAN-Balken grenzt sie ein und klappt die Liste auf; ein Klick hier öffnet sie auch so.',
          en: 'The Wi-Fi networks of the whole day. A dragged range or a click on a Wi-Fi bar narrows them down and opens the list; a click here opens it as well.',
        }),
    figure: connectedMs > 0 ? formatDuration(connectedMs) : count,
    emptyFigure: count,
    summary: summaryLine(
      connected.length > 0
        ? connected.map((network) => `${network.label} ${formatDuration(network.connectedMs)}`)
        : inReach.map(({ label }) => label),
    ),
    hits: networks > 0,
  });
  band.setFigureHint(`${count} ${t(networks === 1 ? { de: 'Netz', en: 'network' } : { de: 'Netze', en: 'networks' })}`);
  return band;
}

function wifiFacts({ connected, inReach }: Shown, scans: number): HTMLElement {
  return facts(
    fact({ de: (v) => `${v} verbunden`, en: (v) => `${v} connected` }, connected.length),
    fact({ de: (v) => `${v} in Reichweite`, en: (v) => `${v} in range` }, inReach.length),
    fact(
      { de: (v, n) => `${v} ${n === 1 ? 'Suche' : 'Suchen'}`, en: (v, n) => `${v} ${n === 1 ? 'scan' : 'scans'}` },
      scans,
    ),
  );
}
