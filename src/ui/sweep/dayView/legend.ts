import { LEGEND_SCRIPTS } from '../../../shared/sweep/dayView/legend.js';
import { all, blur, click, distinct, hasFocus, missing, offerScripts, one, textOf, tooltipTextOf } from '../kit.js';
import {
  colourOf,
  columnOf,
  headOf,
  inLeftOrder,
  isDimmed,
  legendHeads,
  legendKeyOf,
  otherBandName,
} from './dayKit.js';

const othersSwitch = () => one('.tl-head-more', headOf('fenster'));

offerScripts(LEGEND_SCRIPTS, {
  focusFirstHead() {
    const column = columnOf('fenster');
    const heads = inLeftOrder(legendHeads('fenster'));
    const [first] = heads;
    if (!column || !first) return missing('the Fenster track or its first head is missing');
    blur();
    const bars = all('.bar', column);
    const own = bars.filter((bar) => legendKeyOf(bar) === legendKeyOf(first));
    const cells = all('.tl-subhead .tl-sublane', headOf('fenster'));
    const positions = positionsByKey(bars, cells.map(tooltipTextOf));
    const colour = colourOf(first);
    first.focus();
    return {
      ok: true,
      windowHeads: heads.length,
      distinctWindowColors: distinct(heads.map(colourOf).filter(Boolean)).length,
      subHeaders: cells.length,
      laneKeysChecked: positions.length,
      scatteredKeys: positions.flatMap(([key, count]) => (count > 1 ? `${key} (${count} Positionen)` : [])),
      focusedKey: legendKeyOf(first),
      barsWithFocusedKey: own.length,
      barColorsMatchSwatch: colour !== '' && own.length > 0 && own.every((bar) => colourOf(bar) === colour),
      focused: hasFocus(first),
      filtering: column.classList.contains('is-filtering'),
      highlightedBars: bars.filter((bar) => !isDimmed(bar)).length,
      totalBars: bars.length,
    };
  },

  heads() {
    const heads = legendHeads('fenster');
    return {
      keys: distinct(heads.map(legendKeyOf)).length,
      colours: distinct(heads.map(colourOf)).length,
      more: textOf(othersSwitch()),
      expanded: othersSwitch()?.ariaExpanded ?? '',
      moreFocused: hasFocus(othersSwitch()),
      otherButton: otherButton() !== null,
    };
  },

  toggleOthers: (by) => click(by === 'button' ? othersSwitch() : otherButton()),
});

function otherButton(): HTMLElement | null {
  const name = otherBandName();
  return name?.role === 'button' ? name : null;
}

/** At how many left edges the bars of each application stand; those in "andere" have no lane of their name. */
function positionsByKey(bars: readonly HTMLElement[], laneNames: readonly string[]): (readonly [string, number])[] {
  return [...Map.groupBy(bars, legendKeyOf)]
    .filter(([key]) => key !== '' && laneNames.includes(key))
    .map(([key, own]) => [key, distinct(own.map(({ style }) => style.left)).length]);
}
