import { isDeepStrictEqual as same } from 'node:util';
import {
  COST_SCRIPTS,
  type CostEntries,
  type CostTooltip,
  type DayRecording,
} from '../../../../shared/sweep/dayView/cost.js';
import { focusWindow } from '../input.js';
import type { Rule, Sweep } from '../sweep.js';
import { json } from '../wording.js';

const GAPS_OF_THE_DAY = 'novlet pausiert 14:58–15:18 · Dateien nicht aufgezeichnet 16:05–16:12.';

/** The table of tokens and costs that a head of the Claude track opens, and the gaps of the recording. */
export async function probeCost(sweep: Sweep) {
  if (sweep.isGoneBefore('the Claude cost estimate was checked')) return null;
  await focusWindow(sweep);
  const answer = await sweep.scripts(COST_SCRIPTS).readCost();
  const cost = sweep.measured(answer, 'cost', 'the renderer did not answer the cost probe');
  if (cost === null) return null;
  sweep.expect([...openingRules(cost), ...tooltipRules(cost), placeRule(cost), ...recordingRules(cost)]);
  return cost;
}

function openingRules({ focused, visible, nativeTitle }: CostEntries): Rule[] {
  return [
    [focused, 'the first Claude legend entry did not take the keyboard focus'],
    [visible, 'focusing a Claude legend entry opened no tooltip'],
    [
      nativeTitle === '',
      `the Claude legend entry also carries a native title ("${nativeTitle}"), which hides the tooltip`,
    ],
  ];
}

function tooltipRules(tooltip: CostTooltip): Rule[] {
  const { range, headerLabels, layers, modelRows, costCells, apiTotal, amounts } = tooltip;
  const unscoped = tooltip.headerCount - tooltip.scopedHeaders;
  return [
    [range.includes('Eingabe'), `the Claude tooltip does not name the sessions and prompts of the day: "${range}"`],
    [
      headerLabels.length >= 3 && headerLabels.at(-1) === 'Summe',
      `the cost table has the header cells ${headerLabels.join(' | ')}, not the kinds and "Summe"`,
    ],
    [layers === 3, `the Claude tooltip shows ${layers} time layers instead of Du, Agent allein and Leerlauf`],
    [modelRows >= 2, `the cost table has ${modelRows} model rows, although the fixture session used two`],
    [costCells === modelRows, `${costCells} of ${modelRows} model rows end in an amount; every one has to`],
    [
      apiTotal.includes('€') && apiTotal.includes('API'),
      `the Claude tooltip has no API total under the table: "${apiTotal}"`,
    ],
    [
      tooltip.subagentTags >= 1,
      'the cost table does not name the subagent share, although the fixture has subagent tokens',
    ],
    [unscoped === 0, `${unscoped} header cells of the cost table carry no scope`],
    [tooltip.cacheWriteNote, 'the Claude tooltip does not explain the prices of the cache tiers'],
    [tooltip.hasFootnote, 'the Claude tooltip does not say that the amounts are list-price estimates'],
    [amounts >= modelRows, `the cost table shows ${amounts} amounts for ${modelRows} models`],
  ];
}

function placeRule({ tooltipWidth, outsideLeftmost, outsideRightmost }: CostEntries): Rule {
  return [
    outsideLeftmost === '' && outsideRightmost === '',
    `the ${tooltipWidth} px wide cost tooltip leaves the window (links: "${outsideLeftmost}", rechts: "${outsideRightmost}")`,
  ];
}

function recordingRules({ totals, recordingValue, recordingHint, trackerHead, errorTooltip }: DayRecording): Rule[] {
  const [marks, hasOwnTrack] = trackerHead.split('|');
  const errorLines = errorTooltip.split('\n');
  return [
    [
      same(totals, ['aktiv', 'Tag', 'Pausen', 'Aufzeichnung']),
      `the totals row shows ${json(totals)} instead of aktiv, Tag, Pausen and Aufzeichnung`,
    ],
    [
      recordingValue === '2 Lücken' && recordingHint.startsWith(GAPS_OF_THE_DAY),
      `the tile "Aufzeichnung" shows "${recordingValue}": "${recordingHint}"`,
    ],
    [
      Number(marks) >= 2 && hasOwnTrack === 'false',
      `novlet's strip in Aktiv holds ${marks} marks, a track of its own: ${hasOwnTrack}`,
    ],
    [
      errorLines[0] === 'Dateien nicht aufgezeichnet' &&
        errorLines.includes('Dateiänderungen fehlen in dieser Zeit.') &&
        errorLines.at(-1) === 'Technisch: files · watch_failed',
      `the tooltip of a failing source reads ${json(errorTooltip)}`,
    ],
  ];
}
