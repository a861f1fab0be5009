import { type DayTracks, NO_CODEX_DAY_SCRIPTS } from '../../../../shared/sweep/dayView/noCodexDay.js';
import { COLUMN_TRACK_MIN_PX } from '../../../../shared/sweep/dayView/wanted.js';
import { WIDE_WINDOW } from '../constants.js';
import { atSize } from '../input.js';
import type { Rule, Sweep } from '../sweep.js';
import { json } from '../wording.js';
import { clickDayButton } from './gestures.js';

type Reading = ReturnType<typeof readingOf>;

/** The day a week earlier has no Codex session, and so nothing of Codex; back on today it is all there again. */
export async function probeNoCodexDay(sweep: Sweep) {
  const page = sweep.scripts(NO_CODEX_DAY_SCRIPTS);
  if (!(await clickDayButton(sweep, 'Vorwoche')))
    return sweep.fail('no codex day: the day view has no "Vorwoche" button');
  const problems = sweep.problems();
  const first = await page.tracks();
  await sweep.captureIn('light', 'heute-ohne-codex', 'heuteOhneCodex');
  const second = await atSize(sweep, WIDE_WINDOW, () => page.tracks());
  const third = (await clickDayButton(sweep, 'Heute'))
    ? await page.tracks()
    : ({ ok: false, reason: 'the day view has no "Heute" button' } as const);

  const measured = (answer: typeof first) => sweep.measured(answer, 'no codex day', 'the renderer did not answer');
  const before = measured(first);
  const wide = before && measured(second);
  const back = wide && measured(third);
  if (!before || !wide || !back) return null;
  const reading = readingOf(before, wide, back, problems);
  sweep.expect(rulesOf(reading, back));
  return reading;
}

function readingOf(before: DayTracks, wide: DayTracks, back: DayTracks, problems: readonly string[]) {
  const isInOrder = ({ headOrder, columnOrder }: DayTracks) => json(headOrder) === json(columnOrder);
  return {
    dayTitle: before.title,
    backTitle: back.title,
    codexHeads: before.codexHeads + wide.codexHeads,
    codexColumns: before.codexColumns + wide.codexColumns,
    codexLegend: before.codexLegend,
    codexChips: before.codexChips,
    claudeMinPx: before.claudeMinPx,
    claudeWidth: before.claudeWidth,
    claudeWidthWide: wide.claudeWidth,
    width: before.width,
    wideWidth: wide.width,
    misaligned: [...before.misaligned, ...wide.misaligned.map((text) => `${text} (breit)`)],
    sameOrder: isInOrder(before) && isInOrder(wide),
    problems,
    codexBack: back.codexHeads === 1 && back.codexColumns === 1 && back.misaligned.length === 0 && isInOrder(back),
  };
}

function rulesOf(reading: Reading, back: DayTracks): Rule[] {
  const { dayTitle, backTitle, codexHeads, codexColumns, codexLegend, codexChips } = reading;
  const { claudeWidth, claudeWidthWide, misaligned, problems } = reading;
  const claudeRule = (px: number, window: string): Rule => [
    px >= COLUMN_TRACK_MIN_PX && Number.isInteger(px),
    `on a day without Codex the Claude track is ${px} px wide in ${window}`,
  ];
  return [
    [
      dayTitle !== '' && dayTitle !== backTitle,
      `no codex day: "Vorwoche" did not draw another day ("${dayTitle}", back "${backTitle}")`,
    ],
    [
      codexHeads + codexColumns + codexLegend + codexChips === 0,
      `a day without a Codex session draws Codex: ${codexHeads} head cell(s), ${codexColumns} column(s), ${codexLegend} legend head(s), ${codexChips} chip(s)`,
    ],
    claudeRule(claudeWidth, `the ${reading.width} px window of the run`),
    claudeRule(claudeWidthWide, `a ${reading.wideWidth} px window`),
    [
      Math.abs(claudeWidthWide - claudeWidth) <= 0.5,
      `on a day without Codex the Claude track changes its width with the window: ${claudeWidth} / ${claudeWidthWide} px`,
    ],
    [
      claudeWidthWide >= claudeWidth,
      `on a day without Codex the Claude track narrowed from ${claudeWidth} to ${claudeWidthWide} px in the wide window`,
    ],
    [
      misaligned.length === 0 && reading.sameOrder,
      `on a day without Codex header and columns do not line up: ${misaligned.join(', ') || 'order differs'}`,
    ],
    [problems.length === 0, `the day without Codex reported problems: ${problems.join(' | ')}`],
    [reading.codexBack, `back on the fixture day the Codex track is not there again: ${json(back)}`],
  ];
}
