import { probeHeadStrip } from '../../../../src/main/checks/sweep/dayView/headStrip.js';
import { probeNoCodexDay } from '../../../../src/main/checks/sweep/dayView/noCodexDay.js';
import { probePanelScroll } from '../../../../src/main/checks/sweep/dayView/panelScroll.js';
import { probeWide } from '../../../../src/main/checks/sweep/dayView/wide.js';
import { probeZoom } from '../../../../src/main/checks/sweep/dayView/zoom.js';
import { settle } from '../../../../src/main/checks/sweep/input.js';
import type { TestHook } from '../../../../src/ui/testHook.js';
import { sabotages } from '../sabotage.js';

declare const trackerTest: TestHook;

sabotages(
  probeZoom,
  [
    {
      name: 'an axis out of line, and a zoom that is not remembered and does not answer the wheel',
      css: `#panel-heute .today-main { translate: 0 -10px }
          .tl-col.is-git { translate: -3px 0 }
          .tl-gutter { position: relative !important }
          .tl-gutter > * { margin-top: 5px }`,
      inPage: () => {
        Storage.prototype.setItem = () => {};
        const swallow = (event: Event) => {
          event.stopPropagation();
          event.preventDefault();
          trackerTest.redraw();
        };
        addEventListener('wheel', swallow, { capture: true, passive: false });
      },
      lines: [
        'the calendar ends 10 px above the lower edge of the window',
        'the right panel ends 10 px above the lower edge of the window',
        'header and columns do not line up: git 3 px, git 3 px',
        'scrolled sideways, header and columns do not line up: is-git 3 px',
        'scrolled sideways, the time column did not stay at the left edge',
        'scrolled sideways in the narrow window, header and columns do not line up: is-git 3 px',
        'scrolled sideways in the narrow window, the time column did not stay at the left edge',
        /^the 12:00 label sits at \d+5 px instead of \d+0 px$/,
        /^localStorage remembers "" instead of \d+$/,
        /^Strg and the wheel left the axis at (\d+) px\/h \(it was \1\)$/,
      ],
    },
    {
      name: 'an axis that loses its place with every drawing, and an "Auto" that shows the whole day',
      inPage: () => {
        const showDay = (event: Event) => {
          if (!(event.target as Element).matches('[data-zoom="auto"]')) return;
          event.stopPropagation();
          trackerTest.setZoom('day');
        };
        addEventListener('click', showDay, true);
      },
      afterEveryDraw: () => {
        const axis = document.querySelector('#panel-heute .tl-scroll:not([data-seen])');
        axis?.scrollTo({ top: 0 });
        axis?.toggleAttribute('data-seen');
      },
      lines: [
        /^"Auto" left the axis at 0 px instead of the start of the working day \(minute \d+\)$/,
        /^a redraw moved the axis from \d+ px to 0 px$/,
        '"Vorwoche" moved the axis from 0 px to 0 px',
        '"Heute" moved the axis from 0 px to 0 px',
        /^the wheel zoom moved the minute under the pointer by [\d.]+ minutes$/,
        'the "Auto" button left the zoom at "day"',
      ],
    },
    {
      name: 'a narrow window without the right panel',
      afterEveryDraw: () => innerWidth <= 1000 && document.querySelector('#panel-heute .draft')?.remove(),
      lines: ['the day view could not be measured in the narrow window'],
    },
  ],
  // A page that has just loaded may still be fitting its axis.
  { after: [settle] },
);

sabotages(probeWide, [
  {
    name: 'a capped row whose Claude track grows with the window',
    css: `@media (min-width: 1800px) {
            #panel-heute .today-main { max-width: calc(100% - 100px); --panel-column: 600px }
            .tl-col.is-claude { min-width: 140px }
            .tl-col.is-dateien .is-files-col { max-width: 100px }
          }`,
    lines: [
      'in a 1920 px window the day view ends 100 px left of the panel edge',
      'in a 1920 px window the right panel is 600 px wide',
      /^the timeline grew by \d+ px in a window \d+ px wider, instead of by \d+ px$/,
      'the fixed track claude changed from 130 to 140 px',
      /^in a 1920 px window the Dateien lane is 100 px wide \(before (\d+) px, the track \1 px\)$/,
      'in a 1920 px window the Claude track is 140 px wide (Codex 72 px)',
      /^in a 1920 px window header and columns do not line up: claude 0\/-10 px, codex -10\/0 px, /,
    ],
  },
]);

sabotages(probeNoCodexDay, [
  {
    name: 'a chip of Codex on the day without it, a Claude track that narrows, and no Codex column back on today',
    css: '@media (min-width: 1800px) { #panel-heute .tl-scroll .is-claude { max-width: 70px } }',
    afterEveryDraw: () => {
      document.querySelector('.tl-col.is-codex')?.remove();
      const chip = Object.assign(document.createElement('span'), { className: 'chip', textContent: 'Codex' });
      document.querySelector('.day-head:not(:has(.chip))')?.append(chip);
    },
    lines: [
      'a day without a Codex session draws Codex: 0 head cell(s), 0 column(s), 0 legend head(s), 1 chip(s)',
      'on a day without Codex the Claude track is 70 px wide in a 1920 px window',
      'on a day without Codex the Claude track changes its width with the window: 72 / 70 px',
      'on a day without Codex the Claude track narrowed from 72 to 70 px in the wide window',
      /^back on the fixture day the Codex track is not there again: .*"codex \(fehlt\)"/,
    ],
  },
]);

sabotages(probeHeadStrip, [
  {
    name: 'a strip that a second line squeezes',
    css: '.day-head:has(.banner) .week-day { max-height: 58px }',
    lines: [
      'the week strip of the head is lower than 59 px with the head wrapped: {"nav":59,"lowestDay":58} - the head squeezes it',
    ],
  },
]);

sabotages(probePanelScroll, [
  {
    name: 'a panel off the edge that cannot be scrolled',
    css: '#panel-heute .draft { translate: -2px 0 } #panel-heute .draft-flow { overflow: clip; min-height: 0 }',
    lines: [
      'panel scroll: the right panel does not reach the right edge of the tab',
      'panel scroll: the right panel hides its scrollbar (overflow-y clip, scrollbar-width thin)',
      'panel scroll: the right panel did not scroll',
    ],
  },
]);
