import { APP_COLUMNS_SCRIPTS, type FoldState, type FoldTrip } from '../../../shared/sweep/dayView/appColumns.js';
import { FENSTER_COLUMN_PX, FENSTER_TRACK_MIN_PX } from '../../../shared/sweep/dayView/wanted.js';
import { all, click, distinct, missing, offerScripts, one, textOf, textsOf } from '../kit.js';
import { columnOf, headOf, inDay } from './dayKit.js';

/** The line that closes the track. */
const GRID_LINE_PX = 2;
const CELL = '.tl-subhead .tl-sublane';

const bracket = () => one('.tl-subhead .is-toggle', headOf('fenster'));
const widthsOf = (bars: readonly HTMLElement[]) => distinct(bars.map(({ style }) => style.width));

offerScripts(APP_COLUMNS_SCRIPTS, {
  measureAndFold() {
    const column = columnOf('fenster');
    if (!column) return missing('the Fenster column is missing');
    const bars = all('.bar', column);
    const headTimes = textsOf(CELL, headOf('fenster'));
    return {
      ok: true,
      bars: bars.length,
      labelled: all('.bar:has(.bar-label)', column).length,
      redactedBars: all('.bar.redacted', column).length,
      bands: textsOf('.fenster-band-name', column),
      columns: headTimes.length,
      headTimes,
      widths: widthsOf(bars),
      trackWidth: column.getBoundingClientRect().width,
      expectedTrackWidth: Math.max(FENSTER_TRACK_MIN_PX, headTimes.length * FENSTER_COLUMN_PX + GRID_LINE_PX),
      fold: foldTwice(),
    };
  },
});

function foldTwice(): FoldTrip {
  const before = foldState();
  doubleClick(headOf('fenster'));
  const folded = foldState();
  doubleClick(one('.fenster-band-name', columnOf('fenster')));
  const restored = foldState();
  click(bracket());
  const bracketFolded = foldState();
  click(bracket());
  return { before, folded, restored, bracketFolded, bracketRestored: foldState() };
}

function doubleClick(element: Element | null): void {
  element?.dispatchEvent(new MouseEvent('dblclick', { bubbles: true, cancelable: true, detail: 2 }));
}

function foldState(): FoldState {
  const [head, column, toggle] = [headOf('fenster'), columnOf('fenster'), bracket()];
  const bars = all('.bar', column);
  const drawn = toggle && getComputedStyle(toggle, '::before');
  return {
    columns: head ? all(CELL, head).length : -1,
    bands: column ? all('.fenster-band', column).length : -1,
    lefts: distinct(bars.map(({ style }) => style.left)).length,
    barWidths: widthsOf(bars).join(' '),
    minHeight: bars.length > 0 ? Math.min(...bars.map((bar) => bar.getBoundingClientRect().height)) : -1,
    width: Math.round(column?.getBoundingClientRect().width ?? -1),
    expanded: toggle?.ariaExpanded ?? '',
    bracket: drawn !== null && isBracket(drawn),
    bracketColours: drawn?.borderImageSource ?? '',
    name: textOf(one('.tl-head-label', head)),
    icon: one('.tl-head-label .tl-track-icon', head) !== null,
    headHeight: Math.round(inDay('.tl-head')?.getBoundingClientRect().height ?? -1),
    clipped: !head || head.scrollWidth > head.clientWidth + 0.5,
  };
}

function isBracket({ content, position, borderTopStyle, borderBottomStyle, height }: CSSStyleDeclaration): boolean {
  const isOpenBelow = borderTopStyle === 'solid' && borderBottomStyle === 'none';
  return content !== 'none' && position === 'absolute' && isOpenBelow && height === '4px';
}
