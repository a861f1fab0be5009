import { ZOOM_STORAGE_KEY } from '../../../shared/sweep/dayView/wanted.js';
import { ZOOM_SCRIPTS } from '../../../shared/sweep/dayView/zoom.js';
import { all, hook, missing, offerScripts, one, tenth, withText } from '../kit.js';
import { axisOf, bottomGapOf, columnOf, headOf, inDay, kindOf } from './dayKit.js';

const ALIGNED_TRACKS = ['zeit', 'aktiv', 'fenster', 'claude', 'codex', 'git', 'dateien'];
const NOON_MINUTES = 720;

offerScripts(ZOOM_SCRIPTS, {
  layout() {
    const [row, scroll, body, head, panel] = ['.today-main', '.tl-scroll', '.tl-body', '.tl-head', '.draft'].map(inDay);
    if (!one('main') || !row || !scroll || !body || !head || !panel) {
      return missing('the day view has no scrolling timeline');
    }
    const zoom = hook()?.getZoom();
    if (!zoom) return missing('the test hook of the day view is missing');
    const axis = axisOf(body);
    const seen = scroll.getBoundingClientRect();
    const middleY = seen.top + seen.height / 2;
    const labelTop = noonLabelTop();
    return {
      ok: true,
      mode: String(zoom.mode),
      fitStart: Number(body.dataset['fitStartMinutes'] ?? -1),
      fitEnd: Number(body.dataset['fitEndMinutes'] ?? -1),
      headHeight: Math.round(head.getBoundingClientRect().height),
      pixelsPerHour: zoom.pixelsPerHour,
      bodyPixelsPerHour: axis.pixelsPerHour,
      startMinutes: axis.startMinutes,
      endMinutes: Number(body.dataset['endMinutes']),
      mainBottomGap: bottomGapOf(row),
      draftBottomGap: bottomGapOf(panel),
      stacked: panel.getBoundingClientRect().top >= seen.bottom - 1,
      scrollTop: Math.round(scroll.scrollTop),
      scrollHeight: scroll.scrollHeight,
      clientHeight: scroll.clientHeight,
      headBodyWidthDelta: tenth(head.getBoundingClientRect().width - body.getBoundingClientRect().width),
      misaligned: ALIGNED_TRACKS.flatMap((track) => {
        const [cell, column] = [headOf(track), track === 'zeit' ? inDay('.tl-gutter') : columnOf(track)];
        return cell && column ? shiftOf(track, cell, column) : `${track} (fehlt)`;
      }),
      labelTop: labelTop ?? -1,
      labelExpected: labelTop === null ? -1 : tenth(axis.offsetOf(NOON_MINUTES)),
      pointerX: Math.round(seen.left + seen.width / 2),
      pointerY: Math.round(middleY),
      pointerMinute: tenth(axis.minuteAt(middleY - body.getBoundingClientRect().top)),
      storedZoom: localStorage.getItem(ZOOM_STORAGE_KEY) ?? '',
    };
  },

  scrollSideways() {
    const [scroll, head, body] = ['.tl-scroll', '.tl-head', '.tl-body'].map(inDay);
    if (!scroll || !head || !body) return { ok: false };
    const overflow = scroll.scrollWidth - scroll.clientWidth;
    scroll.scrollLeft = scroll.scrollWidth;
    const cells = all(':scope > :not(.is-zeit)', head);
    const last = cells.at(-1);
    const end = {
      overflow,
      scrollLeft: Math.round(scroll.scrollLeft),
      lastTrack: last?.className ?? '',
      lastVisible: last !== undefined && last.getBoundingClientRect().right <= leftOf(scroll) + scroll.clientWidth + 1,
      misaligned: cells.flatMap((cell) => {
        const column = columnOf(kindOf(cell));
        return column ? shiftOf(`is-${kindOf(cell)}`, cell, column) : [];
      }),
      timeColumnStays: [inDay('.tl-gutter'), headOf('zeit')].every(
        (element) => element !== null && Math.abs(leftOf(element) - leftOf(scroll)) <= 1,
      ),
    };
    scroll.scrollLeft = 0;
    return { ok: true, ...end };
  },
});

/** The hour labels are placed by their middle. */
function noonLabelTop(): number | null {
  const gutter = inDay('.tl-gutter');
  const label = withText(':scope > *', '12:00', gutter)?.getBoundingClientRect();
  return gutter && label ? tenth(label.top + label.height / 2 - gutter.getBoundingClientRect().top) : null;
}

function shiftOf(name: string, cell: Element, column: Element): string[] {
  const shift = tenth(leftOf(cell) - leftOf(column));
  return Math.abs(shift) > 1 ? [`${name} ${shift} px`] : [];
}

function leftOf(element: Element): number {
  return element.getBoundingClientRect().left;
}
