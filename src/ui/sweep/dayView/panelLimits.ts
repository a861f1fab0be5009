import {
  type DetailTurns,
  type ListTurns,
  PANEL_LIMITS_SCRIPTS,
  type TreeTurns,
  type Turn,
} from '../../../shared/sweep/dayView/panelLimits.js';
import { all, click, missing, offerScripts, one, turnWheel } from '../kit.js';
import { inDay } from './dayKit.js';
import { FILES_TREE, isFolded, NOTCH } from './panelKit.js';

offerScripts(PANEL_LIMITS_SCRIPTS, {
  turnWheels() {
    if (!one('#panel-heute')) return missing('the day view is missing');
    const lists = {
      Fenstertitel: turnList('.titlesbox', '.window-title-row'),
      Anwendungen: turnList('.appsbox', '.app-entry'),
      WLANs: turnList('.wifibox', '.wifi-row'),
    };
    return { ok: true, lists, tree: turnTree(), details: turnDetails() };
  },
});

function turnList(sectionSelector: string, rowSelector: string): ListTurns | null {
  const section = inDay(`.draft ${sectionSelector}`);
  if (!section) return null;
  const shownRow = `${rowSelector}:not([hidden])`;
  const shown = all(shownRow, section).length;
  // Some lists build only the rows that they show.
  const total = Number(one('.window-rows', section)?.dataset['total'] ?? all(rowSelector, section).length);
  const hasLine = one('.panel-limit:not([hidden])', section) !== null;
  const direction = shown < total ? 'up' : 'down';
  const toggleFold = () => click(one('.pane-band-toggle', section));

  const whileFolded = isFolded(section) ? turn(section, shownRow, NOTCH.up) : null;
  if (whileFolded) toggleFold();
  const withCtrl = turn(section, shownRow, NOTCH[direction]);
  const plain = turn(section, shownRow, NOTCH[direction], { ctrlKey: false });
  const back = turn(section, shownRow, -NOTCH[direction]);
  if (whileFolded && !isFolded(section)) toggleFold();
  return { total, shown, hasLine, whileFolded, direction, withCtrl, plain, back };
}

function turnTree(): TreeTurns | null {
  const tree = inDay(FILES_TREE);
  const more = inDay('.filesbox-rows:not(.is-bursts) .panel-limit:not([hidden]) [data-step="more"]:not([hidden])');
  if (!tree || !more) return null;
  const shown = all('.ftree-row', tree).length;
  return { shown, up: turn(tree, '.ftree-row', NOTCH.up), down: turn(tree, '.ftree-row', NOTCH.down) };
}

function turnDetails(): DetailTurns | null {
  if (!inDay('.draft .ai-usage')) return null;
  const areOn = () => inDay('.draft .ai-details-toggle')?.ariaExpanded === 'true';
  const areOnAfter = (deltaY: number) => {
    turnWheel(inDay('.draft .ai-usage'), deltaY, { ctrlKey: true });
    return areOn();
  };
  const before = areOn();
  const first = before ? NOTCH.down : NOTCH.up;
  return { before, turned: areOnAfter(first), back: areOnAfter(-first) };
}

function turn(over: HTMLElement, rowSelector: string, deltaY: number, held = { ctrlKey: true }): Turn {
  return { taken: turnWheel(over, deltaY, held), rows: all(rowSelector, over).length };
}
