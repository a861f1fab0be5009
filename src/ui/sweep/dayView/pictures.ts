import { PICTURE_SCRIPTS } from '../../../shared/sweep/dayView/pictures.js';
import { blur, mouse, offerScripts, one, tooltipOn } from '../kit.js';
import { allInDay, inDay, legendHeads } from './dayKit.js';

offerScripts(PICTURE_SCRIPTS, {
  openCostTooltip: () => tooltipOn(legendHeads('claude')[0]) !== null,
  openFileTooltip: (index) => tooltipOn(allInDay('.tl-col.is-dateien .bar.folder')[index]) !== null,
  openSessionTooltip: (selector) => one('.tip-session', tooltipOn(inDay(selector))) !== null,
  closeTooltips() {
    blur();
    for (const bar of allInDay('.ai-costbar.is-block')) mouse(bar, 'mouseleave');
  },
  reveal: (selector) => inDay(selector)?.scrollIntoView({ block: 'nearest', behavior: 'instant' }),
  scrollAcross(to) {
    const axis = inDay('.tl-scroll');
    axis?.scrollTo({ left: to === 'first' ? 0 : axis.scrollWidth, behavior: 'instant' });
  },
});
