import { probeOverview } from '../../../../src/main/checks/sweep/areas/overview.js';
import { probeRailUpdate } from '../../../../src/main/checks/sweep/areas/railUpdate.js';
import { probeSshColumn } from '../../../../src/main/checks/sweep/dayView/sshColumn.js';
import { sabotages } from '../sabotage.js';

sabotages(probeSshColumn, [
  {
    name: 'a login that looks like one of this computer',
    afterEveryDraw: () => document.querySelector('.bar.ssh')?.classList.remove('is-remote'),
    lines: [/^the SSH column does not draw the login of the remote host: .*"remote":false/],
  },
]);

sabotages(probeRailUpdate, [
  {
    name: 'states that cannot be seen',
    css: '.rail-update-bar, .rail-update-warn, .rail-update-card { display: none !important }',
    lines: [
      /^the foot of the rail during a download: .*"bar":false/,
      /^the foot of the rail after a failure: .*"warn":false/,
      /^the foot of the rail with a loaded update: .*"shown":false/,
    ],
  },
]);

sabotages(probeOverview, [
  {
    name: 'rows without magnifiers that open to nothing, and a panel of one width',
    css: `.simple-log-runs, .simple-trow-blocks { display: none !important }
      .simple-pane-frame { min-width: 400px !important; max-width: 400px !important }`,
    afterEveryDraw: () => {
      for (const part of document.querySelectorAll('.simple-open, .simple-fold-open')) part.remove();
    },
    lines: [
      /^overview: the Ablauf shows .*"magnifiers":0/,
      /^overview: opening a row of the Ablauf shows \{"blocks":0/,
      /^overview: expand and collapse all show /,
      /^overview: the Themen show .*"hasBlock":false/,
      'overview: the edge of the panel did not widen it (400 -> 400 px)',
      /^overview: the folded panel shows .*"frameWidth":400/,
    ],
  },
]);
