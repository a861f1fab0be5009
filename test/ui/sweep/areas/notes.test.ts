import { probeNotesPanel } from '../../../../src/main/checks/sweep/areas/notesPanel.js';
import { probeNoteWindow } from '../../../../src/main/checks/sweep/areas/noteWindow.js';
import type { Sweep } from '../../../../src/main/checks/sweep/sweep.js';
import { MINUTE_MS } from '../../../../src/shared/base/time.js';
import { sabotages } from '../sabotage.js';

sabotages(
  probeNotesPanel,
  [
    {
      name: 'buttons far from their text, a missing mark, silent refusals and no way to delete',
      css: '.note-row-text { margin-right: 40px !important } .note-edit-error { display: none }',
      afterEveryDraw: () => {
        for (const part of document.querySelectorAll('.note-row-noend, [data-note-action="delete"]')) part.remove();
      },
      lines: [
        /^notes panel: the buttons of the running note lie as \{"overlap":false,"textGap":\d\d\}$/,
        /^notes panel: "Ohne Dauer lassen" left .*"marked":false/,
        /^notes panel: a refused end opened "Ende um" as \{"end":"(18:0\d)","error":"","focused":true\} instead of \1$/,
        'notes panel: "Beenden" in the first minute opened "Ende um" as {"end":"","error":"","focused":true}',
        'notes panel: the evening note has no "Löschen"',
      ],
    },
    {
      name: 'nothing wrong when it begins five seconds before a minute ends',
      prepare: ({ stage: { clock } }) => {
        const now = clock.now;
        const leadMs = 2 * MINUTE_MS - (now() % MINUTE_MS) - 5000;
        clock.now = () => now() + leadMs;
      },
      lines: [],
    },
  ],
  { spoils: true },
);

sabotages(
  probeNoteWindow,
  [
    {
      name: 'a chip with a hyphen for its minus sign, and a word that is too wide',
      prepare: (sweep) => inNextWindow(sweep, spoilForm),
      lines: [
        'note window: "Notiz" in the strip is not as wide as its text, or runs into the close button',
        /^note window: the begin chips are .*"-30 min"/,
        'note window: the "−30 min" chip was not there to press once "Laufende Notiz … beenden" was off',
        'note window: the note with a begin was saved as null',
        'note window: it hid itself 2 times after two saves and an end',
      ],
    },
    {
      name: 'nothing wrong when the minute turns between any two steps',
      prepare: ({ stage: { clock } }) => {
        const [now, fromMs] = [clock.now, clock.now()];
        clock.now = () => fromMs + (now() - fromMs) * 200;
      },
      lines: [],
    },
  ],
  { spoils: true },
);

function inNextWindow({ stage: { shell } }: Sweep, script: () => void): void {
  const create = shell.windows.create.bind(shell.windows);
  shell.windows.create = (options) => {
    shell.windows.create = create;
    const window = create(options);
    window.on('loaded', () => void window.check.run(`(${script})()`));
    return window;
  };
}

function spoilForm(): void {
  const spoil = () => {
    document.querySelector<SVGElement>('.wordmark-word svg')?.style.setProperty('width', '200px');
    for (const chip of document.querySelectorAll('.note-chip')) {
      if (chip.textContent === '−30 min') chip.textContent = '-30 min';
    }
  };
  spoil();
  new MutationObserver(spoil).observe(document.body, { childList: true, subtree: true });
}
