import {
  BLOCK_SELECTION_SCRIPTS,
  type BlockClicks,
  type MinuteRanges,
  type SnapPoints,
} from '../../../../shared/sweep/dayView/blockSelection.js';
import { DAY_GESTURES } from '../../../../shared/sweep/dayView/gestures.js';
import { SNAP_GRID_MINUTES } from '../../../../shared/sweep/dayView/wanted.js';
import { drag, parkPointer } from '../input.js';
import type { Rule, Sweep } from '../sweep.js';
import { json } from '../wording.js';
import { setZoom } from './gestures.js';

/** Here the reach of an edge is at its cap, half a step of the grid. */
const SNAP_PROBE_HOUR_PX = 120;
const EXACT_MINUTES = 1e-6;
const SILENCE = 'the renderer did not answer';

interface Drag {
  readonly ranges: MinuteRanges;
  /** While the button was down. */
  readonly guideShown: boolean;
  readonly guideMinute: number | null;
}

/** A click on a block selects its span, and a drag on the axis snaps to the edges of the day. */
export async function probeBlockSelection(sweep: Sweep) {
  const clicks = await sweep.scripts(BLOCK_SELECTION_SCRIPTS).clickBlocks();
  const clicked = sweep.measured(clicks, 'block selection', SILENCE);
  if (clicked) sweep.expect([...clickRules(clicked), ...selectableRules(clicked)]);

  const day = sweep.scripts(DAY_GESTURES);
  const mode = (await day.zoom())?.mode ?? 'auto';
  try {
    await setZoom(sweep, SNAP_PROBE_HOUR_PX);
    return { clicks, ...(await dragTwice(sweep)) };
  } finally {
    await parkPointer(sweep);
    await day.clearSelection();
    await setZoom(sweep, mode);
  }
}

function clickRules(clicks: BlockClicks): Rule[] {
  const { plainFirst, plainSecond, ctrlAdd, ctrlRemove, userBar, ctrlEmpty, plainEmpty } = clicks;
  return [
    [
      plainFirst.same && plainFirst.ringed && plainFirst.header === plainFirst.expectedHeader,
      `a click on a Claude block did not select exactly its span: ${json(plainFirst)} (the header has to name it, the block has to wear its ring)`,
    ],
    [
      plainSecond.same && !plainSecond.firstRinged && plainSecond.secondRinged,
      `a plain click on a second block did not replace the selection: ${json(plainSecond)}`,
    ],
    [
      ctrlAdd.same && ctrlAdd.bothRinged && ctrlAdd.header === ctrlAdd.expectedHeader,
      `a Ctrl+click did not add the block to the selection: ${json(ctrlAdd)}`,
    ],
    [
      ctrlRemove.same && !ctrlRemove.firstRinged,
      `a second Ctrl+click did not take the block out again: ${json(ctrlRemove)}`,
    ],
    [
      !userBar.found || (userBar.same && userBar.blockRinged && !userBar.userRinged),
      `a click on a user bar did not select the span of its block: ${json(userBar)}`,
    ],
    [ctrlEmpty === 1, `a Ctrl+click on empty space of a track left ${ctrlEmpty} ranges instead of keeping one`],
    [
      plainEmpty.ranges === 0 && plainEmpty.header === '' && plainEmpty.rings === 0,
      `a click on empty space of a track did not clear the selection: ${json(plainEmpty)}`,
    ],
    [clicks.enter, 'Enter on a focused Claude block did not select its span'],
  ];
}

function selectableRules({ selectable, commits, context }: BlockClicks): Rule[] {
  const kinds = Object.entries(selectable);
  return [
    ...kinds.map(
      ([kind, [count, all]]): Rule => [
        count === all,
        `${count} of ${all} ${kind} select their span on a click; every one with a duration has to`,
      ],
    ),
    ...kinds.map(([kind, [, all]]): Rule => [all > 0, `the fixture day drew no ${kind} to click`]),
    [
      commits === 0 && context === 0,
      `${commits} commits and ${context} context blocks select a span; a point in time and a context block select nothing`,
    ],
  ];
}

async function dragTwice(sweep: Sweep) {
  // No unasked drawing may take the time column away under the pointer.
  await sweep.openTab('heute');
  const snapPoints = await sweep.scripts(BLOCK_SELECTION_SCRIPTS).prepareDrag();
  const points = sweep.measured(snapPoints, 'snapping', SILENCE);
  if (points === null) return { snapPoints, snapped: null, shifted: null };
  const snapped = await dragOnce(sweep, points, false);
  const shifted = await dragOnce(sweep, points, true);
  sweep.expect(dragRules(points.edge, snapped, shifted));
  return { snapPoints, snapped, shifted };
}

async function dragOnce(sweep: Sweep, { x, from, to }: SnapPoints, shift: boolean): Promise<Drag> {
  const page = sweep.scripts(BLOCK_SELECTION_SCRIPTS);
  let held: Omit<Drag, 'ranges'> = { guideShown: false, guideMinute: null };
  const beforeRelease = async () => {
    const guide = await page.guide();
    if (guide) held = { guideShown: guide.shown, guideMinute: guide.minute };
  };
  await drag(sweep, x, from, to, { shift, beforeRelease });
  return { ranges: (await page.selection()) ?? [], ...held };
}

function dragRules(edge: number, snapped: Drag, shifted: Drag): Rule[] {
  const isEdge = (minute: number) => Math.abs(minute - edge) <= EXACT_MINUTES;
  const { guideShown, guideMinute } = snapped;
  return [
    [
      isOneRange(snapped, isEdge),
      `a drag pressed one minute after the edge at minute ${edge} selected ${json(snapped.ranges)}; it has to replace the selection with one range that begins exactly at the edge and ends on the five minute grid`,
    ],
    [
      guideMinute !== null && isEdge(guideMinute),
      `while the drag snapped to minute ${edge} the guide line was ${guideShown ? `at ${guideMinute}` : 'not shown'}`,
    ],
    [
      isOneRange(shifted, isOnGrid),
      `the same drag with Shift selected ${json(shifted.ranges)} instead of staying on the grid`,
    ],
    [!shifted.guideShown, 'the guide line showed during a drag with Shift, which snaps to nothing'],
  ];
}

/** That ends on the grid. */
function isOneRange({ ranges }: Drag, isBegin: (minute: number) => boolean): boolean {
  const [begin = Number.NaN, end = Number.NaN] = ranges[0] ?? [];
  return ranges.length === 1 && isBegin(begin) && isOnGrid(end);
}

function isOnGrid(minute: number): boolean {
  const steps = minute / SNAP_GRID_MINUTES;
  return Math.abs(steps - Math.round(steps)) <= EXACT_MINUTES;
}
