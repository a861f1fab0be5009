import { OVERVIEW_SCRIPTS } from '../../../shared/sweep/areas/overview.js';
import { px } from '../../shared/elements.js';
import { allInDay, inDay } from '../dayView/dayKit.js';
import { all, click, offerScripts, one, pressKey, textOf, widthOf } from '../kit.js';
import { isShown } from './areaKit.js';

const count = (selector: string) => allInDay(selector).length;
const rasters = () => allInDay('.simple-raster .seg');
const layouts = () => all('.seg', inDay('.simple-controls > .simple-switch'));
const edge = () => inDay('.simple-pane-frame > .draft-splitter');

offerScripts(OVERVIEW_SCRIPTS, {
  ablauf: () => ({
    lines: count('.simple-log-line'),
    magnifiers: count('.simple-log-row > .simple-open'),
    sums: count('.simple-sums .simple-sum'),
    sentence: inDay('.simple-sentence') !== null,
    rasters: rasters().length,
    raster: textOf(rasters().find(isPressed)),
    layouts: layouts().map(textOf),
  }),

  openRow() {
    const button = () => inDay('button.simple-log-line');
    if (!click(button())) return null;
    button()?.closest('li')?.scrollIntoView({ block: 'center' });
    return {
      blocks: allInDay('.simple-log-runs .simple-log-run:not(.is-gap)').filter(isShown).length,
      expanded: button()?.ariaExpanded === 'true',
      inAblauf: isShown(inDay('.simple-ablauf')),
    };
  },

  rowButtons: () => ({ rows: count('button.simple-log-line'), open: count('.simple-log-line[aria-expanded="true"]') }),
  pickRaster: (index) => (click(rasters()[index]) && isPressed(rasters()[index]) ? count('.simple-log-row') : null),
  pickLayout: (index) => click(layouts()[index]),

  openTopic() {
    const topic = () => inDay('details.simple-trow');
    if (!topic()?.hasAttribute('open')) click(one('summary', topic()));
    return { rows: count('details.simple-trow'), hasBlock: isShown(one('.simple-trow-blocks li', topic())) };
  },

  narrowTo(width) {
    const main = inDay('.simple-main');
    main?.style.setProperty('--draft-width', px(main.clientWidth - width));
  },

  pressOnEdge: (key, shiftKey) => void pressKey(edge(), key, { shiftKey }),
  pane: () => ({
    paneShown: isShown(inDay('.simple-pane')),
    frameWidth: widthOf(inDay('.simple-pane-frame')),
    splitter: edge() !== null,
  }),
});

function isPressed(segment: HTMLElement | undefined): boolean {
  return segment?.ariaPressed === 'true';
}
