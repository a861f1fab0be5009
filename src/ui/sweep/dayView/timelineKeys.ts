import { TIMELINE_KEYS_SCRIPTS } from '../../../shared/sweep/dayView/timelineKeys.js';
import { all, blur, hook, missing, offerScripts, textOf } from '../kit.js';
import { allInDay, inDay, kindOf } from './dayKit.js';

const RING_MIN_PX = 12;

/** The heads belong to the legend, and have keys of their own. */
const entriesOf = (within: Element) => all('[tabindex]:not(.fenster-bands *)', within);
const stopsOf = (within: Element) => entriesOf(within).filter(({ tabIndex }) => tabIndex === 0);

offerScripts(TIMELINE_KEYS_SCRIPTS, {
  enter() {
    blur();
    const body = inDay('.tl-body');
    if (!body) return missing('the timeline body is missing');
    const columns = all('.tl-col', body);
    const tracks = columns.filter((column) => entriesOf(column).length > 0);
    const walkable = tracks.filter((column) => entriesOf(column).length > 1);
    const walked = walkable.find((column) => kindOf(column) === 'fenster') ?? walkable[0];
    const stop = walked && stopsOf(walked)[0];
    if (!stop) return missing('no track has two entries to walk');
    const title = document.getElementById(inDay('.timeline[role="region"]')?.getAttribute('aria-labelledby') ?? '');
    const totals = allInDay('.day-total');
    const structure = {
      tracks: tracks.length,
      bodyStops: stopsOf(body).length,
      badStops: tracks.filter((column) => stopsOf(column).length !== 1).length,
      unnamedTracks: columns.filter(({ role, ariaLabel }) => role !== 'group' || !ariaLabel).length,
      region: title?.localName === 'h2' && textOf(title) !== '',
      totals: totals.length,
      totalsReachable: totals.filter(({ tabIndex, ariaLabel }) => tabIndex === 0 && ariaLabel).length,
    };
    stop.focus();
    return { ok: true, ...structure };
  },

  state() {
    const entry = document.activeElement as HTMLElement;
    const column = entry.closest('#panel-heute .tl-body .tl-col');
    const inHeads = entry.closest('.fenster-bands') !== null;
    if (!column || inHeads) return { inTimeline: false, inHeads };
    const box = entry.getBoundingClientRect();
    const others = entriesOf(column)
      .map((other) => other.getBoundingClientRect())
      .filter(({ width, height }) => width > 0 || height > 0);
    return {
      inTimeline: true,
      track: `is-${kindOf(column)}`,
      top: box.top,
      x: box.left + box.width / 2,
      first: others.every(({ top }) => top >= box.top),
      last: others.every(({ top }) => top <= box.top),
      stop: entry.tabIndex === 0,
      name: entry.ariaLabel || (entry.role ? textOf(entry) : ''),
      role: entry.role ?? '',
      ringAround: isRingAround(box),
    };
  },

  redraw: () => hook()?.redraw(),
});

function isRingAround({ left, top, width, height }: DOMRect): boolean {
  const ring = inDay('.tl-focus-ring:not([hidden])')?.getBoundingClientRect();
  if (!ring || ring.height < RING_MIN_PX) return false;
  const [x, y] = [left + width / 2, top + height / 2];
  return ring.left <= x && x <= ring.right && ring.top <= y && y <= ring.bottom;
}
