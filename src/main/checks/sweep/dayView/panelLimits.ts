import {
  type DetailTurns,
  type ListTurns,
  PANEL_LIMITS_SCRIPTS,
  PANEL_LISTS,
  type PanelTurns,
  type TreeTurns,
} from '../../../../shared/sweep/dayView/panelLimits.js';
import { PANEL_ROW_LIMIT } from '../../../../shared/sweep/dayView/wanted.js';
import { linesOf, type Rule, type Sweep } from '../sweep.js';

const FEATURE = 'Ctrl + wheel over the right panel';

interface Section {
  readonly name: string;
  readonly isTried: boolean;
  readonly rules: readonly Rule[];
}

/** Ctrl and the wheel show more or less of a section. The Schlagwörter have a probe of their own. */
export async function probePanelLimits(sweep: Sweep) {
  const answer = await sweep.scripts(PANEL_LIMITS_SCRIPTS).turnWheels();
  const turns = sweep.measured(answer, FEATURE, 'the renderer did not answer');
  if (turns === null) return null;
  const sections = sectionsOf(turns);
  const problems = [
    ...sections.flatMap(({ name, rules }) => linesOf(rules).map((line) => `${name}: ${line}`)),
    ...sections
      .filter(({ isTried }) => !isTried)
      .map(({ name }) => `${name}: had nothing to show more or less of, so its wheel was not tried`),
  ];
  for (const problem of problems) sweep.fail(`${FEATURE}: ${problem}`);
  return { exercised: sections.filter(({ isTried }) => isTried).map(({ name }) => name), problems };
}

function sectionsOf({ lists, tree, details }: PanelTurns): Section[] {
  return [
    ...PANEL_LISTS.map((name): Section => {
      const list = lists[name];
      if (list === null) return { name, isTried: false, rules: [[false, 'the section is missing']] };
      const isTried = list.total > PANEL_ROW_LIMIT.min;
      return { name, isTried, rules: isTried ? listRules(list) : [] };
    }),
    { name: 'Dateien', isTried: tree !== null, rules: tree ? treeRules(tree) : [] },
    { name: 'KI', isTried: details !== null, rules: details ? detailRules(details) : [] },
  ];
}

function listRules({ total, shown, hasLine, whileFolded, direction, withCtrl, plain, back }: ListTurns): Rule[] {
  const { initial, step, quiet } = PANEL_ROW_LIMIT;
  const isQuiet = total <= quiet && shown === total;
  const expected = direction === 'up' ? shown + step : shown - step;
  return [
    [hasLine !== isQuiet, `${total} rows, ${shown} shown, ${hasLine ? 'with' : 'without'} a line under them`],
    [shown === Math.min(initial, total), `shows ${shown} of ${total} rows at first instead of ${initial}`],
    [
      whileFolded === null || (!whileFolded.taken && whileFolded.rows === shown),
      'Ctrl + wheel over the folded section was taken or changed its rows',
    ],
    [
      withCtrl.taken && withCtrl.rows === expected,
      `one notch of Ctrl + wheel ${direction} left ${withCtrl.rows} rows of ${total} instead of ${expected} (taken: ${withCtrl.taken})`,
    ],
    [!plain.taken && plain.rows === withCtrl.rows, 'a plain wheel changed the rows or was taken from the window'],
    [back.rows === shown, `Ctrl + wheel back left ${back.rows} rows instead of ${shown}`],
  ];
}

function treeRules({ shown, up, down }: TreeTurns): Rule[] {
  return [
    [up.taken && up.rows > shown, `Ctrl + wheel up opened no level (${shown} -> ${up.rows} rows)`],
    [down.rows < up.rows, `Ctrl + wheel down closed no level (${up.rows} -> ${down.rows} rows)`],
  ];
}

function detailRules({ before, turned, back }: DetailTurns): Rule[] {
  return [
    [turned !== before, `Ctrl + wheel ${before ? 'down did not hide' : 'up did not show'} the details`],
    [back === before, 'Ctrl + wheel back did not restore the details'],
  ];
}
