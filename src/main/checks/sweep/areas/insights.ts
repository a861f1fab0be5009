import { INSIGHTS_SCRIPTS, type PaneReading, type YesterdayReading } from '../../../../shared/sweep/areas/insights.js';
import { linesOf, type Rule, type Sweep } from '../sweep.js';
import { json } from '../wording.js';

const EDGE_STEP_PX = 16;
const NARROWEST_PANE_PX = 280;

/** Leaves the area on the 14 days that the checks at the end count with. */
export async function probeInsights(sweep: Sweep): Promise<void> {
  const page = sweep.scripts(INSIGHTS_SCRIPTS);
  await sweep.openTab('auswertungen');
  const yesterday = await page.tryYesterday();
  const pane = await page.tryPane();
  await sweep.redrawing('auswertungen', () => sweep.page.click('#panel-auswertungen [data-preset="last-14"]'));
  await sweep.openTab('heute');

  if (pane) sweep.expect(paneRules(pane));
  else sweep.fail('Auswertungen: the panel or the tab on its edge is missing');

  if (yesterday) {
    const faults = linesOf(yesterdayRules(yesterday));
    if (faults.length > 0) sweep.fail(`Auswertungen "Gestern": ${faults.join('; ')}`);
  } else {
    sweep.fail('Auswertungen: there is no "Gestern" button');
  }
}

function paneRules(pane: PaneReading): Rule[] {
  const { before, folded, after, gap, widened, restored, narrowest } = pane;
  const home = restored ? '' : ', and Home did not give the automatic width back';
  return [
    [
      before && !folded.paneShown && folded.tabOnScreen && after,
      `Auswertungen: the panel does not fold away and come back with its tab: ${json(pane)}`,
    ],
    [gap === 0, `Auswertungen: ${gap} px between the dashboard and the panel instead of none`],
    [
      widened === EDGE_STEP_PX && restored,
      `Auswertungen: the panel's edge widened it by ${widened} px instead of ${EDGE_STEP_PX}${home}`,
    ],
    [
      narrowest === NARROWEST_PANE_PX,
      `Auswertungen: the panel can be dragged down to ${narrowest} px instead of ${NARROWEST_PANE_PX}`,
    ],
  ];
}

function yesterdayRules(reading: YesterdayReading): Rule[] {
  const { expected, from, to, pressed, weekend, weekendDisabled } = reading;
  return [
    [from === expected && to === expected, `the fields show ${from} – ${to} instead of ${expected}`],
    [pressed.join() === 'yesterday', `pressed are ${json(pressed)}`],
    [
      weekendDisabled === weekend,
      `the weekend toggle is ${weekendDisabled ? 'off' : 'on'} for a ${weekend ? 'weekend' : 'working'} day`,
    ],
    [reading.brainAsksForOneDay, '"Frag deine KI" holds no question box for one day'],
    [
      reading.brainLimitedForEightWeeks,
      '"Frag deine KI" does not say that 8 weeks are too long for a question (at most 31 days)',
    ],
  ];
}
