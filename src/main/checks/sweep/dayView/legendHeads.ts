import { LEGEND_HEADS_SCRIPTS, type LegendHeads } from '../../../../shared/sweep/dayView/legendHeads.js';
import { APPS_MAX_COLUMNS } from '../../../../shared/sweep/dayView/wanted.js';
import { focusWindow } from '../input.js';
import { inTurn, type Rule, type Sweep } from '../sweep.js';
import { json } from '../wording.js';

/** The lanes of the synthetic day's legend in their order, and the counter of the render report for each. */
export const LEGEND_COUNTERS = {
  fenster: 'legendWindowEntries',
  claude: 'legendSessionEntries',
  codex: 'legendCodexEntries',
  dateien: 'legendFolderEntries',
  wlan: 'legendWifiEntries',
  rechner: 'legendSourceEntries',
} as const;

/** The machines are chips in the head of the day. */
const HEAD_LANES = Object.keys(LEGEND_COUNTERS).filter((lane) => lane !== 'rechner');
/** An unfolded workspace has a head for each of its sessions. */
const AGENT_LANES = ['claude', 'codex'];
const MAX_HEAD_LINES = 12;

interface Reading extends LegendHeads {
  /** The entries of each lane as the day reported them; -1 where it did not. */
  readonly counted: Readonly<Record<string, number>>;
  readonly symbols: number;
}

/** The heads of the columns as the legend: their names, keys and highlights, and the two popovers among them. */
export async function probeLegendHeads(sweep: Sweep): Promise<Reading | null> {
  await focusWindow(sweep);
  const answer = await sweep.scripts(LEGEND_HEADS_SCRIPTS).operateHeads();
  const measured = sweep.measured(answer, 'legend heads', 'the renderer did not answer');
  if (measured === null) return null;
  const { sidebars, oldLegend, headLeadsRow, order, lanes, ...rest } = measured;
  const countOf = (counter: string) => sweep.counts()[counter] ?? -1;
  const counted = Object.fromEntries(Object.entries(LEGEND_COUNTERS).map(([lane, key]) => [lane, countOf(key)]));
  const reading = {
    sidebars,
    oldLegend,
    headLeadsRow,
    order,
    lanes,
    counted,
    ...rest,
    symbols: countOf('legendSymbols'),
  };
  sweep.expect([
    ...placeRules(reading),
    ...entryRules(reading),
    ...keyboardRules(reading),
    ...clickRules(reading),
    otherBandRule(reading),
    ...chipRules(reading),
    ...colourRules(reading),
    ...helpRules(reading),
  ]);
  await takePictures(sweep);
  return reading;
}

function placeRules({ homeCovered, sidebars, oldLegend, headLeadsRow, order }: Reading): Rule[] {
  return [
    [
      homeCovered === null || homeCovered.covered <= 0,
      `the head Pos1 reaches lies ${homeCovered?.covered} px under the sticky Aktiv column: ${json(homeCovered)}`,
    ],
    [sidebars === 0, `the day view still has ${sidebars} legend sidebar(s); the heads of the columns are the legend`],
    [oldLegend === 0, `${oldLegend} elements of the legend sidebar or of the old legend lines are still there`],
    [headLeadsRow, 'something stands before the head of the day, or the head is not the first row of the day view'],
    [
      json(order) === json(HEAD_LANES),
      `the legend heads stand in the lanes ${json(order)} instead of ${json(HEAD_LANES)}`,
    ],
  ];
}

function entryRules({ lanes, counted, problems }: Reading): Rule[] {
  return [
    ...HEAD_LANES.flatMap((lane): Rule[] => {
      const expected = counted[lane] ?? -1;
      const shown = lane === 'fenster' ? Math.min(expected, APPS_MAX_COLUMNS) : expected;
      const [heads, keys] = [lanes[lane]?.heads ?? 0, lanes[lane]?.keys.length ?? 0];
      return [
        [
          expected > 0 && keys === shown,
          `the ${lane} heads name ${keys} legend entries instead of the ${shown} of the ${expected} the renderer counted`,
        ],
        [
          AGENT_LANES.includes(lane) || heads === keys,
          `the ${lane} track has ${heads} heads for ${keys} legend entries`,
        ],
      ];
    }),
    ...problems.slice(0, MAX_HEAD_LINES).map((problem): Rule => [false, `legend head ${problem}`]),
  ];
}

function keyboardRules({ keyHeads, stops, firstIsStop, keys, highlights }: Reading): Rule[] {
  return [
    [firstIsStop, `the ${keyHeads} legend heads have ${stops} tab stops instead of one, on the first`],
    [Object.values(keys).every(Boolean), `the arrow keys, Pos1 and Ende do not walk the legend heads: ${json(keys)}`],
    ...HEAD_LANES.flatMap((lane) => {
      const seen = highlights.find((each) => each.lane === lane);
      const isExact = seen && seen.ofKey > 0 && seen.undimmed === seen.ofKey && seen.wrong === 0;
      return inTurn([
        [
          isExact && seen.focused && seen.filtering && seen.tooltip,
          `focusing the first ${lane} head did not highlight exactly its bars: ${json(seen)}`,
        ],
        [seen?.cleared, `the highlight of the first ${lane} head stayed on after it lost the focus`],
      ]);
    }),
  ];
}

function clickRules({ click }: Reading): Rule[] {
  if (click === null) return [[false, 'the Fenster track has no head to click']];
  return [
    [
      click.selected && click.sticky,
      `a click on the Fenster head "${click.key}" did not mark it and keep its highlight after the blur`,
    ],
    [click.clearedByEscape, 'Escape did not clear the highlight a click on a legend head put on'],
    [click.enter && click.space, 'Enter and Space on a legend head do not switch its highlight on and off'],
    [click.twiceOff, 'a second click on a legend head did not take its highlight away'],
  ];
}

function otherBandRule({ counted, otherBand }: Reading): Rule {
  const hidden = (counted['fenster'] ?? -1) - APPS_MAX_COLUMNS;
  return [
    hidden <= 0 || (otherBand.button && otherBand.label.startsWith('andere')),
    `the band "andere" of the Fenster track is no button that opens ${hidden} application(s): ${json(otherBand)}`,
  ];
}

function chipRules({ counted, chips }: Reading): Rule[] {
  const machines = counted['rechner'];
  return inTurn([
    [
      chips.count === machines && chips.labelled === machines && chips.lanes.join() === 'rechner',
      `the head of the day shows the machines as ${json(chips)} instead of ${machines} chips`,
    ],
    [
      chips.remote && chips.cleared && chips.filtering > 0 && chips.dimmed > 0 && chips.kept > 0,
      `focusing the chip of the remote host did not highlight its signals in every track: ${json(chips)}`,
    ],
    [chips.selected && chips.off, 'two clicks on the chip of the remote host did not switch its highlight on and off'],
  ]);
}

function colourRules({ colour }: Reading): Rule[] {
  return inTurn([
    [
      colour.buttons > 0 && colour.lanes.every((lane) => AGENT_LANES.includes(lane)),
      `the bands of the work contexts carry no colour button of their own: ${json(colour)}`,
    ],
    [
      colour.opened && colour.notFiltered,
      `the colour button in a band did not open its popover, or it filtered the lane: ${json(colour)}`,
    ],
    [
      colour.closes && colour.focusBack,
      'Escape did not close the colour popover and give the focus back to the button in the band',
    ],
  ]);
}

function helpRules({ help, symbols }: Reading): Rule[] {
  if (help === null) return [[false, 'the head of the time column has no ? for the Zeichenerklärung']];
  const isOpen = help.popover && help.expanded;
  return [
    [isOpen, 'the ? in the head of the time column opened no Zeichenerklärung'],
    [
      !isOpen || help.popoverRows === symbols,
      `the Zeichenerklärung shows ${help.popoverRows} marks, the renderer counted ${symbols}`,
    ],
    [!isOpen || (help.inside && help.belowButton), 'the Zeichenerklärung does not open below its ? inside the window'],
    [help.closes && help.focusBack, 'Escape did not close the Zeichenerklärung and give the focus back to its ?'],
    [help.reopened && help.closedByClick, 'a click outside did not close the Zeichenerklärung'],
  ];
}

async function takePictures(sweep: Sweep): Promise<void> {
  const page = sweep.scripts(LEGEND_HEADS_SCRIPTS);
  if (await page.openHelp()) {
    await sweep.captureIn('light', 'heute-legende-hilfe', 'heuteLegendeHilfe');
    await sweep.page.escape();
  } else {
    sweep.fail('the Zeichenerklärung did not open for the screenshot');
  }
  if (await page.pickFirst()) {
    await sweep.captureIn('dark', 'heute-legende-dunkel', 'heuteLegendeDunkel');
    await sweep.page.escape();
  } else {
    sweep.fail('the first Fenster head could not be clicked for the dark screenshot');
  }
}
