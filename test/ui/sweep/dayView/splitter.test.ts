import { probeSplitter } from '../../../../src/main/checks/sweep/dayView/splitter.js';
import { sabotages } from '../sabotage.js';

sabotages(probeSplitter, [
  {
    name: 'a panel without a splitter',
    afterEveryDraw: () => document.querySelector('#panel-heute .draft-splitter')?.remove(),
    lines: ['the right panel of the day view has no splitter'],
  },
  {
    name: 'a panel that keeps its width',
    css: '#panel-heute .draft { min-width: 300px; max-width: 300px }',
    lines: [/^the splitter of the right panel went 300 -> 300 -> 300 px/],
  },
  {
    name: 'a width that stays stored',
    inPage: () => {
      Storage.prototype.removeItem = () => {};
    },
    lines: [/^Home on the splitter left the width "\d+" in the storage$/],
  },
]);
