import { probeCost } from '../../../../src/main/checks/sweep/dayView/cost.js';
import { probeFiles } from '../../../../src/main/checks/sweep/dayView/files.js';
import { probeMicrophone } from '../../../../src/main/checks/sweep/dayView/microphone.js';
import { probeSessionTitles } from '../../../../src/main/checks/sweep/dayView/sessionTitles.js';
import { probeWifi } from '../../../../src/main/checks/sweep/dayView/wifi.js';
import { sabotages } from '../sabotage.js';

// `focusin` comes after the focus has opened the tooltip, and before a script reads it.

sabotages(probeMicrophone, [
  {
    name: 'calls without their names, a lost capture and a meeting made of it',
    afterEveryDraw: () => {
      for (const strip of document.querySelectorAll<HTMLElement>('.band.mic')) {
        if (Number(strip.dataset['micEnd']) - Number(strip.dataset['micBegin']) < 30_000) strip.remove();
      }
      document.querySelector('.source-chip')?.replaceChildren('Besprechung (Teams)');
    },
    inPage: () => {
      document.addEventListener('focusin', () => {
        document.querySelector('#tooltip strong')?.replaceChildren('Transparent Window');
        document.querySelector('#tooltip .tip-note')?.remove();
      });
    },
    lines: [
      /^the microphone strip of the Slack call names "Transparent Window" instead of "Huddle: Mira Talberg"/,
      /^the tooltip of the microphone strip of the huddle notes "" instead of/,
      /^the microphone strip of the packaged Teams call at 09:04-09:30 names "Transparent Window"/,
      /^0 microphone strips contain the five second Teams capture at 14:13 instead of one/,
      /^the legend names "Besprechung \(Teams\)" 1 times/,
    ],
  },
  {
    name: 'a meeting of five seconds',
    inPage: () => {
      document.addEventListener('focusin', () => {
        const head = document.querySelector('#tooltip strong');
        if (head?.textContent === 'Mikrofon aktiv') head.replaceChildren('Besprechung (Teams)');
      });
    },
    lines: [/^the microphone strip of the five second Teams capture is headed "Besprechung \(Teams\)" instead of/],
  },
]);

sabotages(probeWifi, [
  {
    name: 'a coloured and named bar, a lost network, and a box that takes no click',
    css: '.tl-col.is-wlan { min-width: 120px } .bar.wifi .bar-label { color: red }',
    afterEveryDraw: () => {
      const bar = document.querySelector<HTMLElement>('.bar.wifi[data-legend-key="wifi:Buero-Gast"]');
      bar?.style.setProperty('--c', 'color-mix(in srgb, var(--neutral), var(--w3))');
      if (bar) bar.innerHTML = '<span class="bar-label">Buero</span>';
      document.querySelector('.wifi-row[data-legend-key="wifi:Buero-Gast"]')?.remove();
    },
    inPage: () => document.addEventListener('click', (event) => event.stopPropagation(), true),
    lines: [
      /^the WLAN bar of wifi:Buero-Gast is coloured "color-mix.*", not a shade of --neutral$/,
      'the name on the WLAN bar of wifi:Buero-Gast is rgb(255, 0, 0), not white',
      'the WLAN wifi:Buero-Gast is drawn in 2 different shades',
      'the WLAN track is 120 px wide for its 3 networks',
      'a WLAN bar still carries a name, although its column names the network',
      'the WLANs box lists 11 networks of the day instead of 12',
      /^the WLANs box does not list the connected networks first: \["Heimnetz-5G","Cafe-Eck",/,
      'the WLANs box did not return to the whole day after the selection was cleared',
      /^a click on a row of the WLANs box does not highlight exactly that network in the track: filtering false/,
      /^a click on the café row of the WLANs box does not draw/,
      'the head of the WLANs box does not open and fold its rows',
    ],
  },
]);

sabotages(probeCost, [
  {
    name: 'a tooltip that leaves the window and lacks its explanations, and a gap that is not told',
    css: '#tooltip { translate: -2000px }',
    afterEveryDraw: () => {
      for (const lost of document.querySelectorAll('.trackererror, [data-total="Aufzeichnung"]')) lost.remove();
    },
    inPage: () => {
      document.addEventListener('focusin', () => {
        const parts = '.tip-footnote, .tip-session-api, .tip-session-tag, .tip-session-layer.is-idle';
        for (const part of document.querySelectorAll(parts)) part.remove();
        document.querySelector('.tip-session-sum-head')?.removeAttribute('scope');
        document.querySelector('.is-cost .tip-session-sum')?.replaceChildren();
      });
    },
    lines: [
      'the Claude tooltip shows 2 time layers instead of Du, Agent allein and Leerlauf',
      '1 of 2 model rows end in an amount; every one has to',
      'the Claude tooltip has no API total under the table: ""',
      'the cost table does not name the subagent share, although the fixture has subagent tokens',
      '1 header cells of the cost table carry no scope',
      'the Claude tooltip does not explain the prices of the cache tiers',
      'the Claude tooltip does not say that the amounts are list-price estimates',
      'the cost table shows 1 amounts for 2 models',
      /^the \d+ px wide cost tooltip leaves the window \(links: "links \d+ px", rechts: "links \d+ px"\)$/,
      'the totals row shows ["aktiv","Tag","Pausen"] instead of aktiv, Tag, Pausen and Aufzeichnung',
      'the tile "Aufzeichnung" shows "": ""',
      "novlet's strip in Aktiv holds 1 marks, a track of its own: false",
      'the tooltip of a failing source reads ""',
    ],
  },
]);

sabotages(probeFiles, [
  {
    name: 'the remote host among the folders, a wrong colour, a head that dims nothing, and thinned tooltips',
    afterEveryDraw: () => {
      const bands = [...document.querySelectorAll('.tl-col.is-dateien .fenster-band')];
      bands[0]?.after(bands.find(({ textContent }) => textContent === 'Dev-Box') ?? '');
      bands[0]?.addEventListener('focus', (event) => event.stopPropagation(), true);
      const block = document.querySelector<HTMLElement>('.bar.folder');
      block?.style.setProperty('--c', 'red');
      block?.setAttribute('title', 'Aurora.Web');
      document.querySelector('.bar.file')?.remove();
    },
    inPage: () => {
      document.addEventListener('focusin', () => {
        for (const part of document.querySelectorAll('#tooltip :is(dt, tfoot, tbody tr + tr)')) part.remove();
      });
    },
    lines: [
      'the Dateien column shows the file bars [] instead of the one file above the level, "notizen.md"',
      /^the tooltip of the collective block lists the folders \["release\/win-unpacked\/resources\|1\s520\|63\s%"\] instead/,
      /^the block of the deep folder shows .*"field":"".* instead of "src\/rechnung\/export"$/,
      /^the Dateien columns are not alphabetical with "andere" last: \["Aurora.Web","Dev-Box",/,
      '1 folder blocks are drawn in another colour than their head',
      'focusing a Dateien legend entry did not mark the column as filtering',
      /^the Dateien highlight left \d+ blocks undimmed, \d+ of another folder/,
      '1 folder blocks carry a native title, which hides the shared tooltip',
      'the richest folder tooltip lists 1 files instead of at least two',
      'the folder tooltip has no total: []',
    ],
  },
]);

sabotages(probeSessionTitles, [
  {
    name: 'a session under its first prompt, slipped user bars, a native title and a fold that takes no double click',
    css: `.tl-col.is-claude .session-user { translate: 2px }
          .tl-head > .is-claude .is-toggle::before { border-top-color: transparent }
          .tl-head > .is-codex .tl-agent-icon { width: 20px; height: 20px; flex: none }`,
    afterEveryDraw: () => {
      document.querySelector('.tl-head > .is-claude [data-session-id]')?.setAttribute('title', 'Session');
      document.querySelector<HTMLElement>('.tl-col.is-codex .bar.session')?.style.setProperty('--c', 'red');
    },
    inPage: () => {
      document.addEventListener('dblclick', (event) => event.stopPropagation(), true);
      document.addEventListener('focusin', () => {
        const head = document.querySelector('#tooltip strong');
        if (head?.textContent?.startsWith('Zeitplan')) {
          head.textContent = 'Claude: Warum rundet der Zeitplan die Pausen falsch?';
        }
      });
    },
    lines: [
      /^2 session bands for the 2 session columns of unfolded workspaces, 1 of them not 32 px/,
      /^1 elements of the day view carry a native title, e.g. \["\w+\.tl-sublane/,
      'the heads of the Claude and Codex tracks carry 1 tooltips (0 with a workspace folded); they have none',
      /^folding the sessions of .*Aurora\.Web into one column: .*"before":130,"folded":98,.*"bandFolded":130,/,
      /^the heads of the sessions of .*Aurora\.Web are not one cell per column under a bracket: .*"bracketColour":false/,
      /^(\d+) of \1 user bars are not exactly on top of their session block$/,
      /^no session bar is headed by the title "Zeitplan: Rundung auf Viertelstunden \(WI 6021\)"/,
      '1 Codex bar(s) differ in colour from the Claude bars of their workspace',
      /^the logos of the agent heads differ in fill or size: .*"currentColor 20x20"$/,
      /^a session bar tooltip still carries the "Claude:" prefix/,
      /^a session bar tooltip is headed by the first prompt instead of the session title/,
    ],
  },
]);
