import { probeEmptyDay } from '../../../../src/main/checks/sweep/dayView/emptyDay.js';
import { probeFiles } from '../../../../src/main/checks/sweep/dayView/files.js';
import { pictureAgentTooltips, pictureDarkDay } from '../../../../src/main/checks/sweep/dayView/pictures.js';
import { sabotages } from '../sabotage.js';

sabotages(pictureAgentTooltips, [
  {
    name: 'a sum of the agents that cannot be reached',
    css: '.ai-line { display: none !important }',
    lines: ['no agent session tooltip opened on ".ai-line"'],
  },
]);

sabotages(
  pictureDarkDay,
  [
    {
      name: 'heads and blocks that take no focus',
      css: '.fenster-band-name, .bar.folder { visibility: hidden }',
      lines: ['the Claude cost tooltip', 'the tooltip of a folder block', 'the tooltip of the collective block'].map(
        (tooltip) => `${tooltip} did not open again for the dark screenshot`,
      ),
    },
  ],
  { after: [probeFiles] },
);

sabotages(probeEmptyDay, [
  {
    name: 'notes in the wrong places and a panel without hints',
    afterEveryDraw: () => {
      const note = document.querySelector('.tl-col.is-dateien .track-empty');
      if (note) document.querySelector('.tl-col.is-claude')?.append(note);
      for (const hint of document.querySelectorAll('.empty-hint')) hint.remove();
    },
    lines: [
      'empty notes: the dateien track shows null',
      /^empty notes: the Claude track repeats its head in the column: \{"track":"claude","text":"aus"/,
      'empty notes: the right panel links []',
      'empty notes: the Notizen section does not name the shortcut: []',
      'empty notes: the Dateien note opened null',
    ],
  },
  {
    name: 'no way to the week before',
    afterEveryDraw: () => document.querySelector('[aria-label="Vorwoche"]')?.remove(),
    lines: ['empty notes: the day without data could not be read'],
  },
]);
