import { DAY_GESTURES } from '../../../shared/sweep/dayView/gestures.js';
import { click, hook, offerScripts, textOf } from '../kit.js';
import { allInDay, inDay } from './dayKit.js';

offerScripts(DAY_GESTURES, {
  clickZoom: (which) => click(inDay(`.tl-zoom-btn[data-zoom="${which}"]:not(:disabled)`)),
  clickDayButton: (label) =>
    click(allInDay('.day-head button.btn').find((button) => [textOf(button), button.ariaLabel].includes(label))),
  scrollTo(topPx) {
    const axis = inDay('.tl-scroll');
    if (!axis) return -1;
    axis.scrollTop = topPx;
    return Math.round(axis.scrollTop);
  },
  zoom: () => hook()?.getZoom() ?? null,
  setZoom(mode) {
    hook()?.setZoom(mode);
    return hook() !== undefined;
  },
  selectMinutes: (from, to) => hook()?.selectMinutes(from, to) ?? false,
  clearSelection: () => hook()?.clearSelection(),
});
