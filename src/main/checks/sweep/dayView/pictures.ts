import { setTimeout as wait } from 'node:timers/promises';
import { CLOUD_SCRIPTS } from '../../../../shared/sweep/dayView/cloud.js';
import { DAY_GESTURES } from '../../../../shared/sweep/dayView/gestures.js';
import { PICTURE_SCRIPTS } from '../../../../shared/sweep/dayView/pictures.js';
import { focusWindow, parkPointer } from '../input.js';
import type { Sweep } from '../sweep.js';
import { probeCost } from './cost.js';
import { probeFiles } from './files.js';
import { probeWifi, WIFI_RANGE_MINUTES } from './wifi.js';

// What only an eye can judge. A check here says no more than that its picture shows what it is meant to.

const AGENT_TOOLTIP_SHOTS = [
  ['.tl-col.is-claude .bar.session', 'heute-session-tooltip', 'heuteSessionTooltip'],
  ['.ai-row:not(.is-session)', 'heute-ki-tooltip', 'heuteKiTooltip'],
  ['.ai-line', 'heute-ki-summe-tooltip', 'heuteKiSummeTooltip'],
  ['.ai-costbar.is-block', 'heute-ki-balken-tooltip', 'heuteKiBalkenTooltip'],
] as const;

const FENSTER_FOLD = '#panel-heute .tl-head > .is-fenster .tl-subhead .is-toggle';
/** For 600 ms after a click on the bracket, its head takes no double click. */
const BRACKET_GUARD_MS = 700;

/** The greys of the networks, with the time in the café selected. */
export async function pictureWifi(sweep: Sweep): Promise<void> {
  if (sweep.readingOf(probeWifi) === null) return;
  const day = sweep.scripts(DAY_GESTURES);
  if (!(await day.selectMinutes(...WIFI_RANGE_MINUTES))) {
    sweep.fail('the range of the WLAN pictures could not be selected');
  }
  await parkPointer(sweep);
  await sweep.scripts(PICTURE_SCRIPTS).scrollAcross('last');
  await sweep.captureIn('light', 'heute-wlan', 'heuteWlan');
  await sweep.captureIn('dark', 'heute-wlan-dunkel', 'heuteWlanDunkel');
  await sweep.scripts(PICTURE_SCRIPTS).scrollAcross('first');
  await day.clearSelection();
}

export async function pictureCost(sweep: Sweep): Promise<void> {
  if (sweep.readingOf(probeCost) === null) return;
  await holdStill(sweep);
  await pictureCostTooltip(sweep, LIGHT);
}

/** The bracket of a workspace against the bands below it. */
export async function pictureSessionHeads(sweep: Sweep): Promise<void> {
  await sweep.page.blur();
  await sweep.capture('heute-session-koepfe', 'heuteSessionKoepfe');
  await sweep.captureIn('dark', 'heute-session-koepfe-dunkel', 'heuteSessionKoepfeDunkel');
}

export async function pictureAgentTooltips(sweep: Sweep): Promise<void> {
  const page = sweep.scripts(PICTURE_SCRIPTS);
  await holdStill(sweep);
  // The bars of the costs belong to the details.
  await sweep.page.click('#panel-heute .ai-details-toggle[aria-expanded="false"]');
  for (const [selector, name, key] of AGENT_TOOLTIP_SHOTS) {
    if (await page.openSessionTooltip(selector)) await sweep.capture(name, key);
    else sweep.fail(`no agent session tooltip opened on "${selector}"`);
  }
  await page.closeTooltips();
}

export async function pictureFiles(sweep: Sweep): Promise<void> {
  await holdStill(sweep);
  await pictureFileTooltips(sweep, LIGHT);
}

export async function pictureApps(sweep: Sweep): Promise<void> {
  const fold = () => sweep.actOnDay(() => sweep.page.click(FENSTER_FOLD));
  await sweep.capture('heute-apps', 'heuteApps');
  if (!(await fold())) return;
  await sweep.capture('heute-apps-gefaltet', 'heuteAppsGefaltet');
  await fold();
  await wait(BRACKET_GUARD_MS);
}

/** Shows the colours that fail on a dark page. */
export async function pictureDarkDay(sweep: Sweep): Promise<void> {
  const cloud = sweep.scripts(CLOUD_SCRIPTS);
  await holdStill(sweep);
  await sweep.inTheme('dark', async () => {
    await sweep.capture('heute-dunkel', 'heuteDunkel');
    await cloud.clickHeaviestWord();
    await sweep.scripts(PICTURE_SCRIPTS).reveal('.tagcloud');
    await sweep.capture('heute-schlagwoerter-dunkel', 'heuteSchlagwoerterDunkel');
    await sweep.scripts(PICTURE_SCRIPTS).reveal('.notesbox');
    // Its band would cover the tracks.
    await cloud.escape();
    await pictureCostTooltip(sweep, DARK);
    await pictureFileTooltips(sweep, DARK);
  });
}

/** The same pictures are taken twice. */
interface Turn {
  readonly name: string;
  readonly key: string;
  readonly didNotOpen: string;
}

const LIGHT: Turn = { name: '', key: '', didNotOpen: 'did not open for the screenshot' };
const DARK: Turn = { name: '-dunkel', key: 'Dunkel', didNotOpen: 'did not open again for the dark screenshot' };

async function pictureCostTooltip(sweep: Sweep, { name, key, didNotOpen }: Turn): Promise<void> {
  if (!(await sweep.scripts(PICTURE_SCRIPTS).openCostTooltip())) sweep.fail(`the Claude cost tooltip ${didNotOpen}`);
  await sweep.capture(`heute-claude-kosten${name}`, `heuteClaudeKosten${key}`);
  await sweep.page.blur();
}

async function pictureFileTooltips(sweep: Sweep, turn: Turn): Promise<void> {
  const files = sweep.readingOf(probeFiles);
  if (files === null) return;
  const page = sweep.scripts(PICTURE_SCRIPTS);
  for (const [index, block, name, key] of [
    [files.tooltipBlockIndex, 'a folder block', 'heute-dateien', 'heuteDateien'],
    [files.burstBlockIndex, 'the collective block', 'heute-dateien-sammelzeile', 'heuteDateienSammelzeile'],
  ] as const) {
    if (!(await page.openFileTooltip(index))) sweep.fail(`the tooltip of ${block} ${turn.didNotOpen}`);
    await sweep.capture(name + turn.name, key + turn.key);
  }
  await page.closeTooltips();
  await page.scrollAcross('first');
}

/** Neither a drawing that nobody asked for nor the pointer may take an open tooltip away. */
async function holdStill(sweep: Sweep): Promise<void> {
  await sweep.openTab('heute');
  await focusWindow(sweep);
}
