import { probeAppColumns } from '../../../../src/main/checks/sweep/dayView/appColumns.js';
import { probeFensterAll } from '../../../../src/main/checks/sweep/dayView/fensterAll.js';
import { probeLegend } from '../../../../src/main/checks/sweep/dayView/legend.js';
import { probeLegendHeads } from '../../../../src/main/checks/sweep/dayView/legendHeads.js';
import { sabotages } from '../sabotage.js';

sabotages(probeLegendHeads, [
  {
    name: 'a head with a second tab stop and another colour, a missing head, and a key to symbols out of place',
    css: '#legend-help { translate: 0 -100px }',
    afterEveryDraw: () => {
      const slack = document.querySelector<HTMLElement>('.fenster-band-name[data-legend-key="Slack"]');
      slack?.setAttribute('tabindex', '0');
      slack?.setAttribute('title', 'Slack');
      slack?.style.setProperty('--c', 'red');
      document
        .querySelector('.fenster-band-name[data-legend-key="wifi:Cafe-Eck"]')
        ?.removeAttribute('data-legend-lane');
      document.querySelector('.source-chip')?.removeAttribute('aria-label');
    },
    lines: [
      'the wlan heads name 2 legend entries instead of the 3 of the 3 the renderer counted',
      'legend head fenster "Slack": a native title',
      /^legend head fenster "Slack": (\d+) of \1 bars are var\(--w\d\), the head red$/,
      /^the \d+ legend heads have 2 tab stops instead of one, on the first$/,
      /^the head of the day shows the machines as \{"count":2,"lanes":\["rechner"\],"labelled":1,.* instead of 2 chips$/,
      'the Zeichenerklärung does not open below its ? inside the window',
    ],
  },
  {
    name: 'heads and popovers that hear no key, and a lane whose head does not hear the focus',
    inPage: () => {
      const swallow = (event: Event) => event.stopPropagation();
      addEventListener('keydown', swallow, true);
      addEventListener('focus', (event) => (event.target as Element).closest?.('.is-wlan') && swallow(event), true);
    },
    lines: [
      /^the arrow keys, Pos1 and Ende do not walk the legend heads: \{"right":false,"end":false,/,
      /^focusing the first wlan head did not highlight exactly its bars: .*"filtering":false,/,
      'Escape did not clear the highlight a click on a legend head put on',
      'Enter and Space on a legend head do not switch its highlight on and off',
      'a second click on a legend head did not take its highlight away',
      'Escape did not close the colour popover and give the focus back to the button in the band',
      'Escape did not close the Zeichenerklärung and give the focus back to its ?',
      'a click outside did not close the Zeichenerklärung',
    ],
  },
]);

sabotages(probeAppColumns, [
  {
    name: 'a track that folds by 30 px too few, under a bracket of one colour',
    css: `.tl-col.is-fenster.is-folded { min-width: 64px }
          .tl-subgroup::before { border-image: none !important }`,
    lines: [
      /^at first the Fenster heads are not under a bracket in the colours .* \(bracket true, border-image-source "none"\)$/,
      'after a double-click on its head the Fenster track is 64 px wide instead of 34 px',
      /^after a double-click on the band of the folded column the Fenster heads are not under a bracket /,
      'after a click on the bracket over the heads the Fenster track is 64 px wide instead of 34 px',
      /^after a second click on the bracket the Fenster heads are not under a bracket /,
    ],
  },
  {
    name: 'an odd bar, a band without a name, and a head that hears no double-click',
    inPage: () => addEventListener('dblclick', (event) => event.stopPropagation(), true),
    afterEveryDraw: () => {
      const column = document.querySelector('.tl-col.is-fenster');
      column?.querySelector('.bar.redacted')?.classList.remove('redacted');
      column?.querySelector<HTMLElement>('.bar')?.style.setProperty('width', '20px');
      column?.querySelector('.fenster-band-name')?.replaceChildren();
    },
    lines: [
      'the Apps mode drew no redacted bar, although the fixture has a redacted window',
      'a band of the Apps mode carries no name',
      'the bars of the Apps mode have 2 different widths: 20px, 26px',
      'after a double-click on its head the Fenster track shows 9 head cells, 9 bands and bars at 9 positions instead of one column',
      'after a double-click on its head the Fenster track is 290 px wide instead of 34 px',
      'after a double-click on its head the Fenster head shows "Fenster" without its icon',
      'after a double-click on its head the bracket over the Fenster head says aria-expanded="true"',
      'the folded Fenster column draws its shortest window 3 px high, not below 3 px',
      'after a click on the bracket over the heads the Fenster bars are 26px wide instead of 20px 26px',
    ],
  },
]);

sabotages(probeLegend, [
  {
    name: 'a bar that strays from its application in place and colour, and two heads alike',
    afterEveryDraw: () => {
      const bar = document.querySelector<HTMLElement>('.tl-col.is-fenster .bar[data-legend-key="Code"]');
      bar?.style.setProperty('left', '35px');
      bar?.style.setProperty('--c', 'red');
      const heads = [...document.querySelectorAll<HTMLElement>('.tl-col.is-fenster .fenster-band-name')];
      for (const head of heads.slice(1, 3)) head.style.setProperty('--c', 'red');
    },
    lines: [
      'the Fenster heads show 7 different colours for 8 applications, so two of them look alike',
      'bars of one application are scattered over several sub-columns: Code (2 Positionen)',
      /^the \d+ bars of "Code" do not all show the colour of its head$/,
    ],
  },
  {
    name: 'a head that does not take the focus',
    afterEveryDraw: () => document.querySelector('.tl-col.is-fenster .fenster-band-name')?.removeAttribute('tabindex'),
    lines: [
      'the first Fenster head did not take the keyboard focus',
      'focusing a Fenster head did not mark the lane as filtering',
      /^highlighting "Code" left (\d+) of \1 bars undimmed, but \d+ of them carry its key$/,
    ],
  },
]);

sabotages(
  probeFensterAll,
  [
    {
      name: 'a band "andere" that is no button, and a switch that loses the focus',
      afterEveryDraw: () => {
        document.querySelector('.is-fenster [data-legend-key="__other"] > .fenster-band-name')?.removeAttribute('role');
        document.querySelector<HTMLElement>('.tl-head-more')?.blur();
      },
      lines: [
        /^at first the Fenster track does not show 8 heads, "\+1" and the band "andere": .*"otherButton":false\}$/,
        'after a click on the switch in the head of the Fenster track the focus is no longer on it',
        /^after "weniger" the Fenster track does not show 8 heads/,
        /^after a click on the band "andere" the Fenster track does not show all 9 applications .*: null$/,
        /^after "weniger" again the Fenster track does not show 8 heads, .*"more":"weniger"/,
      ],
    },
  ],
  { after: [probeLegend] },
);
