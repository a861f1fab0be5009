import { probeInsights } from '../../../../src/main/checks/sweep/areas/insights.js';
import { probePinnedColours } from '../../../../src/main/checks/sweep/areas/pinnedColours.js';
import {
  probeRemoteHost,
  probeSettingsNavigation,
  probeWifiCard,
} from '../../../../src/main/checks/sweep/areas/settings.js';
import { probeRefusedSave, probeUnsavedSetting } from '../../../../src/main/checks/sweep/areas/settingsEdits.js';
import { sabotages } from '../sabotage.js';

sabotages(probeWifiCard, [
  {
    name: 'a second box that can be ticked while the first is off',
    afterEveryDraw: () => document.querySelector('[data-settings="wifi"] input:disabled')?.removeAttribute('disabled'),
    lines: ['the WLAN card does not show the collector as off, with the second box disabled'],
  },
]);

sabotages(probeRemoteHost, [
  {
    name: 'a form that loads no history, and a discard that does nothing',
    inPage: () => {
      const sabotage = () => {
        for (const box of document.querySelectorAll<HTMLInputElement>('[data-settings="remote-add"] :checked')) {
          box.checked = false;
        }
      };
      document.addEventListener('click', sabotage);
    },
    afterEveryDraw: () => document.querySelector('.settings-bar-actions .btn:not(.btn-primary)')?.remove(),
    lines: [
      /^"Rechner hinzufügen" is incomplete: .*"historyChecked":false/,
      '"Änderungen verwerfen" kept the added remote host (2 machines)',
    ],
  },
]);

sabotages(probeSettingsNavigation, [
  {
    name: 'a missing entry, and the others too high',
    css: '.nav-item { min-height: 80px }',
    afterEveryDraw: () => document.querySelector('.nav-item[data-section="mic"]')?.remove(),
    lines: [
      /^the settings navigation lists \["presence","windows","files","wifi",/,
      'the settings navigation does not fit the window without scrolling',
    ],
  },
]);

sabotages(probeUnsavedSetting, [
  {
    name: 'a rail that does not tell of an edit',
    inPage: () => {
      const button = document.getElementById('tabbutton-einstellungen');
      const unmark = () => button?.classList.toggle('has-unsaved', false);
      if (button) new MutationObserver(unmark).observe(button, { attributeFilter: ['class'] });
    },
    lines: [
      /^an unsaved setting did not survive a tab switch: \{"edited":false,"markedAway":false,"kept":\{"value":"7"/,
    ],
  },
]);

sabotages(probeRefusedSave, [
  {
    name: 'a refused field that does not get the focus',
    inPage: () => {
      HTMLInputElement.prototype.focus = () => {};
    },
    lines: [/^a rejected save was not reported at its field: \{"status":"Nichts gespeichert\..*"focusedLabel":""/],
  },
]);

sabotages(probePinnedColours, [
  {
    name: 'bands without a colour button',
    afterEveryDraw: () => {
      for (const button of document.querySelectorAll('.swatch-button')) button.remove();
    },
    lines: [/^pinned colours: no band has a colour button for repo:.*aurora-web$/],
  },
  {
    name: 'pins that do not reach the Claude bars and are listed without their colour',
    afterEveryDraw: () => {
      for (const bar of document.querySelectorAll<HTMLElement>('.bar.session')) bar.style.setProperty('--c', 'red');
      for (const part of document.querySelectorAll('.colour-pin-value')) part.remove();
    },
    lines: [
      'the Aurora.Web Claude bar is "red" instead of var(--k0)',
      /^Helios pinned to var\(--w3\) is drawn as \{"context":"var\(--w3\)","claude":"red"/,
      /^the settings list the pins as /,
    ],
  },
]);

sabotages(probeInsights, [
  {
    name: 'a panel that does not fold, a gap beside it and a preset that stays pressed',
    css: '.ins-pane { display: block !important } .ins-body { margin-right: 9px }',
    inPage: () => {
      const press = () => document.querySelector('[data-preset="today"]')?.setAttribute('aria-pressed', 'true');
      document.addEventListener('click', press);
    },
    lines: [
      /^Auswertungen: the panel does not fold away and come back with its tab: /,
      'Auswertungen: 9 px between the dashboard and the panel instead of none',
      'Auswertungen "Gestern": pressed are ["today","yesterday"]',
    ],
  },
  {
    name: 'nothing wrong on a Monday, whose yesterday has no working day to keep',
    inPage: () => {
      const RealDate = Date;
      const sinceMondayMs = ((new Date().getDay() + 6) % 7) * 24 * 3_600_000;
      const now = () => RealDate.now() - sinceMondayMs;
      globalThis.Date = new Proxy(RealDate, {
        construct: (_, args) => Reflect.construct(RealDate, args.length > 0 ? args : [now()]),
        get: (_, name) => (name === 'now' ? now : Reflect.get(RealDate, name)),
      });
    },
    lines: [],
  },
]);
