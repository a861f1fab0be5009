import { isDeepStrictEqual as same } from 'node:util';
import { COLUMN_TRACK_MIN_PX, FENSTER_COLUMN_PX } from '../../../../shared/sweep/dayView/wanted.js';
import {
  WIFI_SCRIPTS,
  type WifiBar,
  type WifiBox,
  type WifiBoxes,
  type WifiFolds,
  type WifiRowClicks,
  type WifiTrack,
} from '../../../../shared/sweep/dayView/wifi.js';
import { parkPointer } from '../input.js';
import type { Rule, Sweep } from '../sweep.js';
import { FIXTURE_WIFI } from '../syntheticDay/facts.js';
import { clockOfMinutes, json } from '../wording.js';

const { connected, intervals, networks, selection, selectionRows } = FIXTURE_WIFI;
const minutesOf = ([hour, minute]: readonly [number, number]) => hour * 60 + minute;

/** The hour in the café. */
export const WIFI_RANGE_MINUTES = [minutesOf(selection.from), minutesOf(selection.to)] as const;

const [CAFE] = selectionRows;
const CAFE_KEY = `wifi:${CAFE}`;
const HIDDEN_NETWORK = 'verborgenes Netz';
const LABEL_WHITE = 'rgb(255, 255, 255)';

/** The WLAN track and the WLANs box, for the day and for a selection. */
export async function probeWifi(sweep: Sweep) {
  if (sweep.isGoneBefore('the WLAN track was checked')) return null;
  await parkPointer(sweep);
  const answer = await sweep.scripts(WIFI_SCRIPTS).operate(CAFE, ...WIFI_RANGE_MINUTES);
  const wifi = sweep.measured(answer, 'the WLAN probe found nothing to read', 'unknown');
  if (wifi === null) return null;
  sweep.expect([...trackRules(wifi), ...boxRules(wifi), ...clickRules(wifi), ...foldRules(wifi)]);
  return { ...wifi, settings: [] };
}

function trackRules({ headLabel, bars, empty, bands, columnWidth, legendRows }: WifiTrack): Rule[] {
  return [
    [headLabel === 'WLAN', `the WLAN track is headed "${headLabel}" instead of "WLAN"`],
    [bars.length === intervals, `the WLAN track draws ${bars.length} bars instead of ${intervals}`],
    [!empty, 'the WLAN track shows its empty state although the fixture has connections'],
    ...bars.flatMap(barRules),
    ...[...Map.groupBy(bars, ({ key }) => key)].map(([key, own]): Rule => {
      const shades = new Set(own.map(({ colour }) => colour)).size;
      return [shades === 1, `the WLAN ${key} is drawn in ${shades} different shades`];
    }),
    [same(bands, connected), `the WLAN track names the bands ${json(bands)} instead of ${json(connected)}`],
    [
      columnWidth === Math.max(COLUMN_TRACK_MIN_PX, connected.length * FENSTER_COLUMN_PX + 2),
      `the WLAN track is ${columnWidth} px wide for its ${connected.length} networks`,
    ],
    [!bars.some(({ label }) => label), 'a WLAN bar still carries a name, although its column names the network'],
    [same(legendRows, connected), `the WLAN legend lists ${json(legendRows)} instead of ${json(connected)}`],
  ];
}

function barRules({ key, colour, label, ink }: WifiBar): Rule[] {
  return [
    [
      colour.includes('var(--neutral)') && !/--w\d/.test(colour),
      `the WLAN bar of ${key} is coloured "${colour}", not a shade of --neutral`,
    ],
    [label === '' || ink === LABEL_WHITE, `the name on the WLAN bar of ${key} is ${ink}, not white`],
  ];
}

function boxRules({ whole, selected, cleared }: WifiBoxes): Rule[] {
  const namesOf = ({ rows }: WifiBox) => rows.map(({ name }) => name);
  const names = namesOf(whole);
  const range = WIFI_RANGE_MINUTES.map(clockOfMinutes).join('–');
  return [
    [
      whole.scope === '' && cleared.scope === '',
      `the panel names a selection although none is made: "${whole.scope}", "${cleared.scope}"`,
    ],
    [
      ![whole, selected, cleared].some(({ head }) => /Auswahl|ganzer Tag/.test(head)),
      `the head of the WLANs box still names its scope: "${whole.head}", "${selected.head}"; the selection header says it once for the panel`,
    ],
    [names.length === networks, `the WLANs box lists ${names.length} networks of the day instead of ${networks}`],
    [
      same(names.slice(0, connected.length), connected) &&
        whole.rows.every((row, index) => row.connected === index < connected.length),
      `the WLANs box does not list the connected networks first: ${json(names)}`,
    ],
    [names.includes(HIDDEN_NETWORK), `the WLANs box does not name the hidden network "${HIDDEN_NETWORK}"`],
    [
      whole.rows.every(({ detail }) => detail.includes('Suchen') && detail.includes('Signal: max')),
      'a row of the WLANs box lacks its visibility or signal',
    ],
    [
      selected.scope === range,
      `the selection header says "${selected.scope}" while the WLANs box shows ${range}; it has to name it`,
    ],
    [
      same(namesOf(selected), selectionRows),
      `the WLANs box lists ${json(namesOf(selected))} for the selection instead of ${json(selectionRows)}`,
    ],
    [same(namesOf(cleared), names), 'the WLANs box did not return to the whole day after the selection was cleared'],
  ];
}

function clickRules({ filtering, undimmed, filterOff, band, bandOff }: WifiRowClicks): Rule[] {
  return [
    [
      filtering && same(undimmed, [CAFE_KEY]) && filterOff,
      `a click on a row of the WLANs box does not highlight exactly that network in the track: filtering ${filtering}, undimmed ${json(undimmed)}, off again ${filterOff}`,
    ],
    [
      band.id === `wifi:${CAFE_KEY}` &&
        band.boxes >= 1 &&
        band.marked &&
        same(bandOff, { id: '', boxes: 0, marked: false }),
      `a click on the café row of the WLANs box does not draw (and a second one take away) its band on the axis: ${json(band)} -> ${json(bandOff)}`,
    ],
  ];
}

function foldRules({ closedWithout, openWithSelection, foldOpens, foldCloses }: WifiFolds): Rule[] {
  return [
    [
      closedWithout && openWithSelection,
      `the WLANs box is not folded without a selection and open with one: folded without ${closedWithout}, open with ${openWithSelection}`,
    ],
    [foldOpens && foldCloses, 'the head of the WLANs box does not open and fold its rows'],
  ];
}
