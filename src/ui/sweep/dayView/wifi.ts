import {
  WIFI_SCRIPTS,
  type WifiBand,
  type WifiBar,
  type WifiBox,
  type WifiRowClicks,
  type WifiTrack,
} from '../../../shared/sweep/dayView/wifi.js';
import { all, click, hook, missing, offerScripts, one, textOf, textsOf, tooltipTextOf, widthOf } from '../kit.js';
import {
  allInDay,
  colourOf,
  columnOf,
  headOf,
  inDay,
  isDimmed,
  legendHeads,
  legendKeyOf,
  selectionHeader,
} from './dayKit.js';
import { bandId, isFiltering } from './panelKit.js';

const rows = () => allInDay('.wifibox .wifi-row');
const nameOf = (row: HTMLElement) => textOf(one('.wifi-name', row));
const bars = () => all('.bar.wifi', columnOf('wlan'));
const boxHead = () => inDay('.wifibox .wifibox-head');
const showsRows = () => inDay('.wifibox .wifibox-rows')?.checkVisibility() ?? false;

offerScripts(WIFI_SCRIPTS, {
  operate(network, fromMinutes, toMinutes) {
    const day = hook();
    if (!day || !one('#panel-heute')) return missing('the day view or its test hook is missing');
    const [column, head] = [columnOf('wlan'), headOf('wlan')];
    if (!column || !head) return missing('there is no WLAN track');
    const track = readTrack(column, head);
    const whole = readBox();
    const clicks = clickTwice(rows().find((row) => nameOf(row) === network));
    const closedWithout = boxHead() !== null && !showsRows();
    const foldOpens = click(boxHead()) && showsRows();
    const foldCloses = click(boxHead()) && !showsRows();
    if (!day.selectMinutes(fromMinutes, toMinutes)) return missing('the day view refused the selection');
    const [selected, openWithSelection] = [readBox(), showsRows()];
    day.clearSelection();
    const folds = { closedWithout, foldOpens, foldCloses, openWithSelection };
    return { ok: true, ...track, whole, selected, cleared: readBox(), ...clicks, ...folds };
  },
});

function readTrack(column: HTMLElement, head: HTMLElement): WifiTrack {
  return {
    headLabel: textOf(one('.tl-head-label', head)),
    columnWidth: Math.round(widthOf(column)),
    bands: textsOf('.fenster-band-name', column),
    bars: bars().map(readBar),
    empty: one('.wifi-empty', column) !== null,
    legendRows: legendHeads('wlan').map(({ ariaLabel }) => ariaLabel?.split(' · ')[0] ?? ''),
  };
}

function readBar(bar: HTMLElement): WifiBar {
  const label = one('.bar-label', bar);
  return {
    key: legendKeyOf(bar),
    colour: colourOf(bar),
    label: textOf(label),
    height: Math.round(bar.getBoundingClientRect().height),
    ink: label ? getComputedStyle(label).color : '',
  };
}

function readBox(): WifiBox {
  return {
    scope: selectionHeader(),
    head: textOf(boxHead()),
    rows: rows().map((row) => ({
      name: nameOf(row),
      connected: row.matches('.is-connected'),
      detail: tooltipTextOf(row),
    })),
  };
}

function clickTwice(row: HTMLElement | undefined): WifiRowClicks {
  const readBand = (): WifiBand => ({
    id: bandId(),
    boxes: row ? allInDay('.tl-keywords.is-active .tl-keyword-hit').length : -1,
    marked: row?.matches('.is-selected[aria-pressed="true"]') ?? false,
  });
  click(row);
  const undimmed = bars().filter((bar) => !isDimmed(bar));
  const on = { filtering: isFiltering('wlan'), undimmed: undimmed.map(legendKeyOf), band: readBand() };
  const filterOff = click(row) && !isFiltering('wlan') && !bars().some(isDimmed);
  return { ...on, filterOff, bandOff: readBand() };
}
