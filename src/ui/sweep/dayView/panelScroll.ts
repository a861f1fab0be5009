import { PANEL_SCROLL_SCRIPTS } from '../../../shared/sweep/dayView/panelScroll.js';
import { frames, missing, offerScripts, turnWheel } from '../kit.js';
import { inDay } from './dayKit.js';

const SCROLL_PX = 240;

const flow = () => inDay('.today-main > .draft .draft-flow');

offerScripts(PANEL_SCROLL_SCRIPTS, {
  async scroll() {
    const [row, panel, scroller] = [inDay('.today-main'), inDay('.today-main > .draft'), flow()];
    if (!row || !panel || !scroller) return missing('the right panel is missing');
    const { overflowY, scrollbarWidth } = getComputedStyle(scroller);
    const atRest = {
      railGone: !inDay('.panel-rail'),
      overflows: scroller.scrollHeight > scroller.clientHeight,
      overflowY,
      scrollbarWidth,
      atRightEdge: Math.abs(panel.getBoundingClientRect().right - row.getBoundingClientRect().right) <= 1,
    };
    // Earlier steps may have left it at its end.
    scroller.scrollTop = 0;
    turnWheel(scroller, SCROLL_PX);
    scroller.scrollBy({ top: SCROLL_PX });
    await frames();
    const scrolled = (flow()?.scrollTop ?? 0) > 0;
    flow()?.scrollTo({ top: 0 });
    return { ok: true, ...atRest, scrolled };
  },
});
