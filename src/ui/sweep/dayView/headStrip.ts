import { HEAD_STRIP_SCRIPTS, type StripHeights } from '../../../shared/sweep/dayView/headStrip.js';
import { el } from '../../shared/elements.js';
import { all, missing, offerScripts, one } from '../kit.js';
import { inDay } from './dayKit.js';

const HEAD_PX = 60;
const HAIRLINE_PX = 1;

const heightOf = (element: Element) => Math.round(element.getBoundingClientRect().height);

offerScripts(HEAD_STRIP_SCRIPTS, {
  measure() {
    const head = inDay('.day-head');
    const strip = one('.week-nav', head);
    if (!head || !strip) return missing('the head of the day or its week strip is missing');
    const headPx = Number.parseFloat(getComputedStyle(head).getPropertyValue('--day-head-h')) || HEAD_PX;
    const plain = heightsOf(strip);
    const banner = head.appendChild(el('div', 'banner', 'uitest'));
    const wrapped = heightsOf(strip);
    banner.remove();
    return { ok: true, want: headPx - HAIRLINE_PX, plain, wrapped };
  },
});

function heightsOf(strip: HTMLElement): StripHeights {
  const days = all('.week-day', strip).map(heightOf);
  return { nav: heightOf(strip), lowestDay: days.length > 0 ? Math.min(...days) : 0 };
}
