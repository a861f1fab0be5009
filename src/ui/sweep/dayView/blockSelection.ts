import { startOfLocalDay } from '../../../shared/attribution/localDays.js';
import { MINUTE_MS } from '../../../shared/base/time.js';
import { BLOCK_SELECTION_SCRIPTS, type BlockClicks } from '../../../shared/sweep/dayView/blockSelection.js';
import { SNAP_GRID_MINUTES } from '../../../shared/sweep/dayView/wanted.js';
import { all, hook, missing, mouse, offerScripts, one, pressKey } from '../kit.js';
import { allInDay, axisOf, columnOf, inDay, selectionHeader } from './dayKit.js';

// In minutes: what keeps the begin of the drag to one edge, and its end from all of them.
const OFF_GRID = { min: 1.5, max: 3.5 };
const EDGE_ROOM = 4;
const FAR = { min: 30, max: 90 };
const FAR_ROOM = 5;
const AXIS_MARGIN = 10;

const SCROLL_LEAD_PX = 40;
const INSIDE_PX = 2;

const selection = () => hook()?.selectionMinutes() ?? [];
const spanOf = ({ dataset }: HTMLElement) => [Number(dataset['spanBegin']), Number(dataset['spanEnd'])] as const;
const isRinged = (block: HTMLElement) => block.classList.contains('is-selected');
const minuteOf = (atMs: number) => (atMs - startOfLocalDay(atMs)) / MINUTE_MS;

offerScripts(BLOCK_SELECTION_SCRIPTS, {
  clickBlocks() {
    const day = hook();
    if (!day || !one('#panel-heute')) return missing('the day view or its test hook is missing');
    day.clearSelection();
    const track = columnOf('claude');
    const blocks = all('.bar.session.is-selectable', track).sort((a, b) => spanOf(a)[0] - spanOf(b)[0]);
    const [first] = blocks;
    // Two that touch would merge into one range.
    const second = first && blocks.find((block) => spanOf(block)[0] > spanOf(first)[1]);
    if (!first || !second) return missing('the Claude track has no two separate session blocks to click');
    const clicks = {
      ...clickPair(first, second),
      userBar: clickUserBar(blocks),
      ...clickEmptySpace(one('.hline', track) ?? track),
      enter: pressKey(second, 'Enter') && isSelection(second),
    };
    day.clearSelection();
    return { ok: true, ...clicks, ...countSelectable() };
  },

  prepareDrag() {
    const [day, scroll, body, gutter] = [hook(), inDay('.tl-scroll'), inDay('.tl-body'), inDay('.tl-gutter')];
    if (!day || !scroll || !body || !gutter) return missing('the axis or the test hook is missing');
    const { startMinutes, pixelsPerHour, offsetOf, minuteAt } = axisOf(body);
    const edges = day.snapEdges();
    const found = findDrag(edges, startMinutes, minuteAt(body.getBoundingClientRect().height));
    if (!found) return missing(`no edge of the day off the grid with room for a drag among ${edges.length}`);
    const { edge, far } = found;
    day.clearSelection();
    day.selectMinutes(Math.round(startMinutes), Math.round(startMinutes) + SNAP_GRID_MINUTES);
    scroll.scrollTop = Math.max(0, offsetOf(edge) - SCROLL_LEAD_PX);

    const pointOf = (minute: number) => Math.round(body.getBoundingClientRect().top + offsetOf(minute));
    const [from, to, seen] = [pointOf(edge + 1), pointOf(far), scroll.getBoundingClientRect()];
    if (from < seen.top + INSIDE_PX || to > seen.bottom - INSIDE_PX) {
      return missing(`the drag from ${edge} to ${far} does not fit into the visible axis`);
    }
    const { left, width } = gutter.getBoundingClientRect();
    return { ok: true, x: Math.round(left + width / 2), from, to, edge, far, pixelsPerHour };
  },

  guide() {
    const guide = inDay('.tl-body .tl-snap-guide:not([hidden])');
    const edgeMs = Number(guide?.dataset['edgeMs']);
    return { shown: guide !== null, minute: Number.isFinite(edgeMs) ? minuteOf(edgeMs) : null };
  },

  selection,
});

function clickPair(first: HTMLElement, second: HTMLElement) {
  first.click();
  const plainFirst = { same: isSelection(first), ...headers(first), ringed: isRinged(first) };
  second.click();
  const plainSecond = { same: isSelection(second), firstRinged: isRinged(first), secondRinged: isRinged(second) };
  mouse(first, 'click', { ctrlKey: true });
  const bothRinged = isRinged(first) && isRinged(second);
  const ctrlAdd = { same: isSelection(first, second), bothRinged, ...headers(first, second) };
  mouse(first, 'click', { ctrlKey: true });
  return { plainFirst, plainSecond, ctrlAdd, ctrlRemove: { same: isSelection(second), firstRinged: isRinged(first) } };
}

function isSelection(...blocks: HTMLElement[]): boolean {
  const asText = (ranges: readonly (readonly number[])[]) =>
    ranges
      .flat()
      .map((minute) => minute.toFixed(3))
      .join();
  return asText(selection()) === asText(blocks.map((block) => spanOf(block).map(minuteOf)));
}

function headers(...blocks: HTMLElement[]): { header: string; expectedHeader: string } {
  const clockOf = (atMs: number) => new Date(atMs).toTimeString().slice(0, 'hh:mm'.length);
  const expectedHeader = blocks.map((block) => spanOf(block).map(clockOf).join('–')).join(', ');
  return { header: selectionHeader(), expectedHeader };
}

function clickUserBar(blocks: readonly HTMLElement[]): BlockClicks['userBar'] {
  const bar = one('.bar.session-user.is-selectable', columnOf('claude'));
  if (!bar) return { found: false };
  bar.click();
  const block = blocks.find((each) => spanOf(each).join() === spanOf(bar).join());
  const blockRinged = block !== undefined && isRinged(block);
  return { found: true, same: isSelection(bar), blockRinged, userRinged: isRinged(bar) };
}

function clickEmptySpace(space: Element | null): Pick<BlockClicks, 'ctrlEmpty' | 'plainEmpty'> {
  mouse(space, 'click', { ctrlKey: true });
  const ctrlEmpty = selection().length;
  mouse(space, 'click');
  const rings = allInDay('[data-span-begin].is-selected').length;
  return { ctrlEmpty, plainEmpty: { ranges: selection().length, header: selectionHeader(), rings } };
}

function countSelectable(): Pick<BlockClicks, 'selectable' | 'commits' | 'context'> {
  const selectable = (selector: string) => allInDay(`${selector}.is-selectable`).length;
  const share = (selector: string) => [selectable(selector), allInDay(selector).length] as const;
  return {
    selectable: {
      sessions: share('.tl-col.is-claude .bar.session'),
      wifi: share('.tl-col.is-wlan .bar.wifi'),
      ssh: share('.bar.ssh'),
      folders: share('.tl-col.is-dateien .bar.folder'),
    },
    commits: selectable('.mark'),
    context: selectable('.bar.context'),
  };
}

/** The first edge that only snapping can reach, and a minute after it at which nothing snaps. */
function findDrag(edges: readonly number[], firstMinute: number, lastMinute: number) {
  for (const edge of edges) {
    const pastGrid = edge % SNAP_GRID_MINUTES;
    if (pastGrid < OFF_GRID.min || pastGrid > OFF_GRID.max || edge < firstMinute + AXIS_MARGIN) continue;
    if (edges.some((other) => other !== edge && Math.abs(other - edge) < EDGE_ROOM)) continue;
    for (let length = FAR.min; length <= FAR.max && edge + length < lastMinute - AXIS_MARGIN; length++) {
      const far = edge + length;
      if (edges.every((other) => Math.abs(other - far) >= FAR_ROOM)) return { edge, far };
    }
  }
  return null;
}
