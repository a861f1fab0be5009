import { COST_SCRIPTS, type CostTooltip, type DayRecording } from '../../../shared/sweep/dayView/cost.js';
import {
  all,
  hasFocus,
  missing,
  offerScripts,
  one,
  textOf,
  textsOf,
  titleOf,
  tooltipOn,
  tooltipTextOf,
} from '../kit.js';
import { allInDay, columnOf, headOf, inDay, inLeftOrder, legendHeads, legendKeyOf } from './dayKit.js';

offerScripts(COST_SCRIPTS, {
  readCost() {
    if (!one('#panel-heute') || !one('#tooltip')) return missing('the day view or the shared tooltip is missing');
    // The bands of an unfolded workspace are one entry.
    const entries = [...Map.groupBy(inLeftOrder(legendHeads('claude')), legendKeyOf).values()].map(([band]) => band);
    const [leftmost] = entries;
    if (!leftmost) return missing('the Claude track has no head that is a legend entry');
    const right = placeOf(tooltipOn(entries.at(-1)));
    const tooltip = tooltipOn(leftmost);
    const left = placeOf(tooltip);
    return {
      ok: true,
      entries: entries.length,
      focused: hasFocus(leftmost),
      visible: left !== null && right !== null,
      nativeTitle: leftmost.title,
      ...readTooltip(tooltip),
      tooltipWidth: left?.width ?? 0,
      outsideLeftmost: left?.outside ?? '',
      outsideRightmost: right?.outside ?? '',
      ...readRecording(),
    };
  },
});

function placeOf(tooltip: HTMLElement | null): { width: number; outside: string } | null {
  if (!tooltip) return null;
  const { left, top, right, bottom, width } = tooltip.getBoundingClientRect();
  const beyond = { links: -left, oben: -top, rechts: right - innerWidth, unten: bottom - innerHeight };
  const crossed = Object.entries(beyond).filter(([, px]) => px > 0);
  return { width: Math.round(width), outside: crossed.map(([edge, px]) => `${edge} ${Math.round(px)} px`).join(', ') };
}

function readTooltip(tooltip: HTMLElement | null): CostTooltip {
  const table = one('.tip-session-table', tooltip);
  const headerLabels = textsOf('thead th', table);
  const sums = all('.tip-session-model', table).map((model) => textsOf('tr.is-cost td', model).at(-1) ?? '');
  const footnotes = textsOf('.tip-footnote', tooltip);
  return {
    title: titleOf(tooltip),
    range: textOf(one('.tip-range', tooltip)),
    note: textOf(one('.tip-note', tooltip)),
    headerCells: headerLabels.length,
    headerLabels,
    modelRows: sums.length,
    costCells: sums.filter((sum) => /€|unbekannt/.test(sum)).length,
    apiTotal: textOf(one('.tip-session-api', tooltip)),
    subagentTags: all('.tip-session-tag', tooltip).length,
    layers: all('.tip-session-layer', tooltip).length,
    scopedHeaders: all('th[scope]', table).length,
    headerCount: all('th', table).length,
    cacheWriteNote: footnotes.some((footnote) => footnote.includes('Cache geschrieben')),
    hasFootnote: footnotes.some((footnote) => footnote.includes('Listenpreisen')),
    footnotes: footnotes.length,
    amounts: textsOf('th, td', table).filter((cell) => cell.includes('€')).length,
  };
}

function readRecording(): DayRecording {
  const tile = inDay('.day-totals .day-total[data-total="Aufzeichnung"]');
  const marks = all('.bar.is-recording', columnOf('aktiv'));
  return {
    totals: allInDay('.day-totals .day-total').map(({ dataset }) => dataset['total'] ?? ''),
    recordingValue: textOf(one('.day-total-value', tile)),
    recordingHint: tooltipTextOf(tile),
    trackerHead: `${marks.length}|${Boolean(columnOf('tracker') ?? headOf('tracker'))}`,
    errorTooltip: tooltipTextOf(marks.find((mark) => mark.matches('.trackererror'))),
  };
}
