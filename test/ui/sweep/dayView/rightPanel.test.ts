import { probeAiCompact, probeAiUsage } from '../../../../src/main/checks/sweep/dayView/aiSection.js';
import { probeFilesBox } from '../../../../src/main/checks/sweep/dayView/filesBox.js';
import { probePanelBands } from '../../../../src/main/checks/sweep/dayView/panelBands.js';
import { probePanelLimits } from '../../../../src/main/checks/sweep/dayView/panelLimits.js';
import { probePanelSearch } from '../../../../src/main/checks/sweep/dayView/panelSearch.js';
import { sabotages } from '../sabotage.js';

sabotages(probeAiCompact, [
  {
    name: 'a lost figure, lost bars and a dead switch',
    afterEveryDraw: () => {
      for (const lost of document.querySelectorAll('.ai-part[data-part="Kosten"], .ai-timebar')) lost.remove();
    },
    inPage: () => document.addEventListener('click', (event) => event.stopPropagation(), true),
    lines: [
      'ki compact: the head line names ["Du mit KI","Agent allein"] instead of Du mit KI, Agent allein, Kosten',
      /^ki compact: 0 time bars for \d blocks and 0 detail elements/,
      'ki compact: the switch did not open the details and keep its focus ("false|false")',
    ],
  },
]);

sabotages(
  probeAiUsage,
  [
    {
      name: 'Codex counted twice, cut amounts, a fold that hides nothing and a silent head',
      css: '.ai-amount { max-width: 4px; min-width: 0; overflow: hidden } .ai-row[hidden] { display: grid !important }',
      afterEveryDraw: () => {
        document.querySelector('.ai-row[data-agent="codex"]')?.setAttribute('data-user-ms', String(40 * 60_000));
        document.querySelector('.tl-head > .is-claude .is-ai .tl-sublane')?.removeAttribute('aria-label');
        document.querySelector('.ai-costbar.is-block .ai-kind')?.setAttribute('data-kind', 'total');
        document.querySelector('.ai-legend')?.remove();
      },
      lines: [
        /^the KI section cuts [1-9]\d* amounts off$/,
        'the legend of the KI section is ""',
        /^the first KI block has no full bar split by token kind: .*"kinds":\["total",/,
        /^folding a KI block hid 0 of its \d session rows \(aria-expanded "false"\)/,
        'the Codex block of the KI section is 40/45/10 min (Du/Agent/Leerlauf) instead of 20/45/10',
        /^the head of the Claude track says ".+" \(""\)$/,
        'the KI section of the selection 07:00-08:00 shows the Codex row as 40/29/5 min instead of 6/29/5',
      ],
    },
  ],
  { after: [probeAiCompact] },
);

sabotages(probeFilesBox, [
  {
    name: 'a second click that leaves the band on, dead arrow keys, a wrong total and a gutter that takes no drag',
    afterEveryDraw: () => document.querySelector('.ftree.is-bursts')?.setAttribute('data-changes', '2431'),
    inPage: () => {
      const swallow = (type: string, isSwallowed: (event: Event, target: Element) => unknown) =>
        document.addEventListener(
          type,
          (event) => isSwallowed(event, event.target as Element) && event.stopPropagation(),
          true,
        );
      swallow('click', (_, target) => target.matches('.ftree-row.is-selected .ftree-label'));
      swallow('keydown', (event) => (event as KeyboardEvent).key === 'ArrowDown');
      swallow('pointerdown', () => true);
    },
    lines: [
      'ArrowDown from the first row of the Dateien box focused row 0 instead of 1',
      /^a second click on the folder row ".+" left band "file:files:.+" with \d+ boxes, row marked true/,
      // That band is on, so Enter takes it off and Space puts it back.
      /^Enter on the row ".+" of the Dateien box left band "" with 0 boxes/,
      /^Space on the row ".+" of the Dateien box left band "file:files:/,
      /^the Sammeländerungen count 2431 changes \(counter 2811\) instead of the 2811/,
      'a drag on the gutter left 0 selected ranges and the Dateien box ""',
      /^the Dateien box of the selection shows \d+ rows and "(\d+)" \(the day: "\1"\)$/,
      /^a click on the gutter left 0 selected ranges, the highlight ".+" \(1 marked words\)/,
    ],
  },
  {
    name: 'no block to click, and goes no further',
    afterEveryDraw: () => {
      for (const block of document.querySelectorAll('.bar.folder')) block.remove();
    },
    lines: ['Dateien box (click a folder block): no folder block "Aurora.Web" in the Dateien track'],
  },
]);

sabotages(probePanelBands, [
  {
    name: 'a word that draws its band under the pointer, a row that dims nothing, and a band beside its blocks',
    css: '.tl-keyword-hit { translate: 0 5px }',
    inPage: () => {
      const hear = (event: Event) => {
        const source = event.target as HTMLElement;
        if (source.matches('.app-row')) event.stopPropagation();
        if (source.matches('.kw') && event.type === 'focus') source.click();
      };
      for (const type of ['mouseenter', 'focus']) document.addEventListener(type, hear, true);
    },
    lines: [
      /^pointing at and focusing the application row ".+" has to dim the other bars .*"fensterFiltering":false/,
      /^pointing at and focusing a word of the cloud drew a band: \{"id":"kw:/,
      /^a click on the KI session row ".+" did not draw the band of its blocks: .*"blocksOutside":[1-9]/,
    ],
  },
]);

sabotages(probePanelSearch, [
  {
    name: 'a search without a pause and without marks, and keys that go astray',
    inPage: () => {
      const press = (target: EventTarget | null, key: string) =>
        target?.dispatchEvent(new KeyboardEvent('keydown', { key }));
      document.addEventListener('input', ({ target }) => {
        press(target, 'Enter');
        for (const mark of document.querySelectorAll('.titlesbox .search-hit')) mark.replaceWith(...mark.childNodes);
        document.querySelector('.is-search-empty .pane-band-figure')?.replaceChildren('0');
      });
      const hear = (event: KeyboardEvent) => {
        if (event.ctrlKey) event.stopPropagation();
        if (event.key === 'Escape' && event.target !== document) press(document, 'Escape');
      };
      addEventListener('keydown', hear, true);
    },
    lines: [
      'search over the right panel: the search applied before the pause after the last key',
      'search over the right panel: the title found carries no mark',
      /^search over the right panel: a section without a match does not say so: 0 \| keine Treffer/,
      'search over the right panel: Escape in the search field reached the band on the axis as well',
      'search over the right panel: Strg+F did not put the focus into the search field',
    ],
  },
]);

sabotages(probePanelLimits, [
  {
    name: 'sections that take no turn or every turn, and one that is missing',
    afterEveryDraw: () => document.querySelector('.appsbox')?.remove(),
    inPage: () => {
      const hear = (event: Event) => {
        const over = event.target as Element;
        if (over.matches('.titlesbox, .ftree, .ai-usage')) event.stopPropagation();
        if (over.matches('.wifibox.is-closed') || !(event as WheelEvent).ctrlKey) event.preventDefault();
      };
      document.addEventListener('wheel', hear, { capture: true, passive: false });
    },
    lines: [
      /: Fenstertitel: one notch of Ctrl \+ wheel up left 10 rows of \d+ instead of 11 \(taken: false\)$/,
      /: Fenstertitel: a plain wheel changed the rows or was taken from the window$/,
      'Ctrl + wheel over the right panel: Anwendungen: the section is missing',
      /: WLANs: Ctrl \+ wheel over the folded section was taken or changed its rows$/,
      /: WLANs: a plain wheel changed the rows or was taken from the window$/,
      /: Dateien: Ctrl \+ wheel up opened no level \((\d+) -> \1 rows\)$/,
      /: Dateien: Ctrl \+ wheel down closed no level/,
      /: KI: Ctrl \+ wheel up did not show the details$/,
      /: Anwendungen: had nothing to show more or less of, so its wheel was not tried$/,
    ],
  },
]);
