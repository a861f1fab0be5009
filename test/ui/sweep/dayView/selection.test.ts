import { probeBlockSelection } from '../../../../src/main/checks/sweep/dayView/blockSelection.js';
import { probeCloud } from '../../../../src/main/checks/sweep/dayView/cloud.js';
import { probeSelection } from '../../../../src/main/checks/sweep/dayView/selection.js';
import type { TestHook } from '../../../../src/ui/testHook.js';
import { sabotages } from '../sabotage.js';

declare const trackerTest: TestHook;

sabotages(probeSelection, [
  {
    name: 'a second range beside the one that was asked for',
    inPage: () => trackerTest.selectMinutes(60, 120),
    lines: [
      'the selection shows 2 chips instead of exactly one',
      'the selection header says "01:00–02:00, 09:00–11:00" instead of the selected "09:00–11:00"',
    ],
  },
]);

sabotages(probeCloud, [
  {
    name: 'a cloud without a limit',
    inPage: () => {
      const more = () => document.querySelector<HTMLElement>('.tagcloud [data-step="more"]:not([hidden])');
      while (more()) more()?.click();
    },
    lines: [
      /^the tag cloud draws (\d+) of the day's \1 words instead of 30$/,
      /^the line under the cloud says "Alle \d+ Schlagwörter · weniger" instead of /,
      /^Ctrl \+ wheel up over the cloud left \d+ words \(taken from the window: true\) instead of ten more$/,
      /^Ctrl \+ wheel down left \d+ words instead of 30 again$/,
      /^"weniger" back to the start left \d+ words instead of 30$/,
    ],
  },
  {
    name: 'a cloud that follows no selection, draws a band under the pointer, and hears no Escape',
    inPage: () => {
      trackerTest.selectMinutes = () => true;
      addEventListener('keydown', (event) => event.stopPropagation(), true);
      addEventListener('mouseover', () => document.querySelectorAll<HTMLElement>('.kw')[1]?.click());
    },
    lines: [
      /^a selection of two hours left (\d+) of the day's \1 words in the cloud, so the cloud does not follow /,
      /^with a range selected the panel shows 0 selection headers /,
      /^pointing at and focusing a word of the cloud drew \d+ boxes on the axis \("kw:.+"\); only a click /,
      'Escape did not clear the keyword highlight',
    ],
  },
]);

sabotages(probeBlockSelection, [
  {
    name: 'a page that knows neither Ctrl nor Shift',
    inPage: () => {
      for (const key of ['ctrlKey', 'shiftKey']) Object.defineProperty(MouseEvent.prototype, key, { value: false });
    },
    lines: [
      /^a Ctrl\+click did not add the block to the selection: \{"same":false,"bothRinged":false,/,
      'a second Ctrl+click did not take the block out again: {"same":false,"firstRinged":true}',
      'a Ctrl+click on empty space of a track left 0 ranges instead of keeping one',
      /^the same drag with Shift selected \[\[[\d.]+,\d+\]\] instead of staying on the grid$/,
      'the guide line showed during a drag with Shift, which snaps to nothing',
    ],
  },
  {
    name: 'blocks that hear neither click nor key, a commit that can be selected, and a drag that never snaps',
    inPage: () => {
      for (const type of ['click', 'keydown']) addEventListener(type, (event) => event.stopPropagation(), true);
      Object.defineProperty(MouseEvent.prototype, 'shiftKey', { value: true });
    },
    afterEveryDraw: () => {
      document.querySelector('.mark.commit')?.classList.add('is-selectable');
      document.querySelector('.bar.wifi')?.classList.remove('is-selectable');
      document.querySelector('.bar.ssh')?.remove();
    },
    lines: [
      /^a click on a Claude block did not select exactly its span: \{"same":false,"header":"",/,
      /^a plain click on a second block did not replace the selection: /,
      /^a Ctrl\+click did not add the block /,
      /^a second Ctrl\+click did not take the block out again/,
      /^a click on a user bar did not select the span of its block/,
      'a Ctrl+click on empty space of a track left 0 ranges instead of keeping one',
      'Enter on a focused Claude block did not select its span',
      '3 of 4 wifi select their span on a click; every one with a duration has to',
      'the fixture day drew no ssh to click',
      '1 commits and 0 context blocks select a span; a point in time and a context block select nothing',
      /^a drag pressed one minute after the edge at minute [\d.]+ selected \[\[\d+[05],\d+[05]\]\]; it has to /,
      /^while the drag snapped to minute [\d.]+ the guide line was not shown$/,
    ],
  },
]);
