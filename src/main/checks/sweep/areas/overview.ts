import { OVERVIEW_SCRIPTS } from '../../../../shared/sweep/areas/overview.js';
import type { Sweep } from '../sweep.js';
import { json } from '../wording.js';

/** The places of the segments in their switches. */
const [THEMEN, ABLAUF] = [0, 1];
const [MINUTE_EXACT, QUARTER_HOUR] = [0, 3];

/** As beside a wide panel on a small laptop. A narrower window would regroup the files, and their colours. */
const NARROW_PX = 600;
const FOLDED_PANE_MAX_PX = 20;

/** Ends in the details, whatever it finds. */
export async function probeOverview(sweep: Sweep): Promise<void> {
  const pickMode = (mode: string) => sweep.actOnDay(() => sweep.page.click(`.day-mode-button[data-mode="${mode}"]`));
  await sweep.openTab('heute');
  const hasSwitched = await pickMode('simple');
  if (hasSwitched && (await sweep.waitFor('.simple-ablauf'))) {
    await checkAblauf(sweep);
    await checkFolds(sweep);
    if (await checkThemen(sweep)) await checkPane(sweep);
  } else {
    sweep.fail('overview: the Ablauf did not appear after switching to the Überblick');
  }
  if (hasSwitched) await pickMode('details');
}

async function checkAblauf(sweep: Sweep): Promise<void> {
  const page = sweep.scripts(OVERVIEW_SCRIPTS);
  const ablauf = await page.ablauf();
  const row = await page.openRow();
  const exactRows = (await page.pickRaster(MINUTE_EXACT)) ?? 0;
  const isRounded = (await page.pickRaster(QUARTER_HOUR)) !== null;
  const listsDay = ablauf && ablauf.lines > 0 && ablauf.magnifiers === ablauf.lines && ablauf.sums > 0;
  const hasSwitches =
    ablauf?.rasters === 4 &&
    ablauf.raster === '15 min' &&
    ablauf.layouts.length === 2 &&
    ablauf.layouts[0] === 'Themen';
  sweep.expect([
    [listsDay && !ablauf.sentence && hasSwitches, `overview: the Ablauf shows ${json(ablauf)}`],
    [row, 'overview: no row of the Ablauf opens to its blocks'],
    [
      !row || (row.blocks >= 2 && row.expanded && row.inAblauf),
      `overview: opening a row of the Ablauf shows ${json(row)}`,
    ],
    [
      isRounded && exactRows > 0,
      `overview: "Blöcke runden auf" did not switch the raster (${exactRows} rows minute-exact)`,
    ],
  ]);
}

async function checkFolds(sweep: Sweep): Promise<void> {
  const page = sweep.scripts(OVERVIEW_SCRIPTS);
  // At some hours the row that was just opened is the only one that can be.
  await sweep.page.click('.simple-fold-close');
  await sweep.page.click('.simple-fold-open');
  const expanded = await page.rowButtons();
  await sweep.page.click('.simple-fold-close');
  const collapsed = await page.rowButtons();
  if (!expanded?.rows || expanded.open !== expanded.rows || collapsed?.open !== 0) {
    sweep.fail(`overview: expand and collapse all show ${json({ expanded, collapsed })}`);
  }
  await page.openRow();
  await sweep.capture('heute-ueberblick-ablauf', 'heuteUeberblickAblauf');
  await sweep.captureIn('dark', 'heute-ueberblick-ablauf-dunkel', 'heuteUeberblickAblaufDunkel');
}

/** Answers whether there were any. Ends on the other layout. */
async function checkThemen(sweep: Sweep): Promise<boolean> {
  const page = sweep.scripts(OVERVIEW_SCRIPTS);
  if (!(await page.pickLayout(THEMEN)) || !(await sweep.waitFor('.simple-themen'))) {
    sweep.fail('overview: "Themen" did not switch the Überblick');
    return false;
  }
  const themen = await page.openTopic();
  if (!themen?.hasBlock) sweep.fail(`overview: the Themen show ${json(themen)}`);
  await sweep.capture('heute-ueberblick-themen', 'heuteUeberblickThemen');

  await page.narrowTo(NARROW_PX);
  await sweep.capture('heute-ueberblick-themen-schmal', 'heuteUeberblickThemenSchmal');
  await page.pickLayout(ABLAUF);
  await page.narrowTo(NARROW_PX);
  await sweep.capture('heute-ueberblick-ablauf-schmal', 'heuteUeberblickAblaufSchmal');
  return true;
}

async function checkPane(sweep: Sweep): Promise<void> {
  const page = sweep.scripts(OVERVIEW_SCRIPTS);
  const paneAfter = async (gesture: Promise<unknown>) => {
    await gesture;
    await sweep.page.painted();
    return page.pane();
  };
  const before = (await page.pane())?.frameWidth ?? 0;
  const after = (await paneAfter(page.pressOnEdge('ArrowLeft', true)))?.frameWidth ?? 0;
  if (after <= before) sweep.fail(`overview: the edge of the panel did not widen it (${before} -> ${after} px)`);

  if ((await sweep.page.click('.simple-pane-tab')) && (await sweep.waitFor('.simple-main.is-pane-collapsed'))) {
    await sweep.capture('heute-ueberblick-eingeklappt', 'heuteUeberblickEingeklappt');
    const folded = await page.pane();
    if (!folded || folded.paneShown || folded.frameWidth > FOLDED_PANE_MAX_PX || folded.splitter) {
      sweep.fail(`overview: the folded panel shows ${json(folded)}`);
    }
    const unfolded = await paneAfter(sweep.page.click('.simple-pane-tab'));
    if (!unfolded?.paneShown) sweep.fail('overview: the tab did not bring the panel back');
  } else {
    sweep.fail('overview: the tab did not fold the panel away');
  }
  await page.pressOnEdge('Home', false);
}
