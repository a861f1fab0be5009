import {
  type FocusedEntry,
  type KeyState,
  type KeyStructure,
  TIMELINE_KEYS_SCRIPTS,
} from '../../../../shared/sweep/dayView/timelineKeys.js';
import { NARROW_WINDOW } from '../constants.js';
import { atSize, focusWindow, pressKey } from '../input.js';
import type { Rule, Sweep } from '../sweep.js';
import { cutLine, json } from '../wording.js';

const NARROWER_PX = 240;

/** The tracks under real keys, which the focus ring needs: it does not answer events made in the page. */
export async function probeTimelineKeys(sweep: Sweep): Promise<void> {
  if (sweep.isGoneBefore('the timeline keys were checked')) return;
  await focusWindow(sweep);
  const page = sweep.scripts(TIMELINE_KEYS_SCRIPTS);
  const structure = sweep.measured(await page.enter(), 'timeline keys', 'the renderer did not answer');
  if (structure === null) return;
  expect(sweep, structureRules(structure));
  const reached = await walk(sweep);
  await sweep.capture('heute-tastatur');

  const { width, height } = sweep.window?.contentSize() ?? NARROW_WINDOW;
  const narrower = await atSize(sweep, { width: width - NARROWER_PX, height }, () => page.state());
  await page.redraw();
  const redrawn = await page.state();
  await sweep.page.blur();
  expect(sweep, [
    ruleOn(
      narrower,
      ({ ringAround }) => ringAround,
      'the ring does not follow its entry when the window gets narrower',
    ),
    ruleOn(redrawn, ({ track }) => track === reached?.track, 'a redraw throws the focus out of the track it was in'),
  ]);
}

function structureRules(structure: KeyStructure): Rule[] {
  const { tracks, bodyStops, badStops, unnamedTracks, region, totals, totalsReachable } = structure;
  return [
    [
      badStops === 0 && bodyStops === tracks,
      `${bodyStops} tab stop(s) in the timeline for ${tracks} track(s), ${badStops} track(s) without exactly one`,
    ],
    [unnamedTracks === 0, `${unnamedTracks} track column(s) are no named group`],
    [region, 'the timeline is no region named by a heading'],
    [totals > 0 && totalsReachable === totals, `${totalsReachable} of ${totals} totals reachable by the keyboard`],
  ];
}

/** Answers the entry that it ends on. */
async function walk(sweep: Sweep): Promise<FocusedEntry | null> {
  const page = sweep.scripts(TIMELINE_KEYS_SCRIPTS);
  const step = async (key: Parameters<typeof pressKey>[1], isGoal: (entry: FocusedEntry) => boolean, what: string) => {
    await pressKey(sweep, key);
    const state = await page.state();
    expect(sweep, [ruleOn(state, (entry) => isWalkedTo(entry) && isGoal(entry), what)]);
    return entryOf(state);
  };
  const start = entryOf(await page.state());
  await step(
    'Down',
    ({ track, top, x }) => track === start?.track && (top > start.top || (top === start.top && x > start.x)),
    'arrow down does not walk to the next entry of the track, named and ringed',
  );
  await step(
    'End',
    ({ track, last }) => track === start?.track && last,
    'End does not reach the last entry of the track',
  );
  const home = await step(
    'Home',
    ({ track, first }) => track === start?.track && first,
    'Home does not reach the first entry of the track',
  );
  const right = await step(
    'Right',
    ({ x }) => x > (home?.x ?? 0),
    'arrow right does not walk to the neighbouring column',
  );
  return step('Left', ({ x }) => x < (right?.x ?? 0), 'arrow left does not walk back');
}

function entryOf(state: KeyState | null): FocusedEntry | null {
  return state?.inTimeline ? state : null;
}

function isWalkedTo({ stop, name, role, ringAround }: FocusedEntry): boolean {
  return stop && name !== '' && role !== '' && ringAround;
}

function ruleOn(state: KeyState | null, holds: (entry: FocusedEntry) => boolean, what: string): Rule {
  return [state?.inTimeline && holds(state), `${what} - ${json(state)}`];
}

function expect(sweep: Sweep, rules: readonly Rule[]): void {
  sweep.expect(rules.map(([holds, line]) => [holds, cutLine(`timeline keys: ${line}`)]));
}
