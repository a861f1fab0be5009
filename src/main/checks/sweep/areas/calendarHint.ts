import { isDeepStrictEqual } from 'node:util';
import { toUiStatus } from '../../../../core/ipc/uiStatus.js';
import { errorText } from '../../../../shared/base/text.js';
import { RAIL_SCRIPTS } from '../../../../shared/sweep/areas/rail.js';
import { FIXTURE_TOKEN_LABEL, PAIRING_TEST_ORIGIN } from '../constants.js';
import type { Sweep } from '../sweep.js';
import { seedDayBefore } from '../syntheticDay/seed.js';
import { json } from '../wording.js';

const EXPECTED_HINT = {
  shown: true,
  title: 'Aus diesem Tag Zeiten buchen',
  buttons: ['Hinweis ausblenden', 'Kalender koppeln', 'Orvane kennenlernen'],
  logoDrawn: true,
  aboveRecording: true,
  insideRail: true,
  linkFits: true,
};

const EXPECTED_DISMISSAL = { shownBefore: true, hidden: true, stored: '1', focused: 'tabbutton-heute' };

/**
 * The hint waits for a second recorded day. That comes before the tokens go: a window without a calendar asks for the
 * age of the data once a day.
 */
export async function recordDayBefore({ stage }: Sweep): Promise<void> {
  await stage.host.use(({ store }) => seedDayBefore(store, stage));
}

export async function unpairCalendars({ stage }: Sweep): Promise<void> {
  const { tokens } = stage.host;
  for (const { id } of [...tokens.list()]) tokens.revoke(id);
}

/** Leaves the hint dismissed, and the run's one calendar paired again. */
export async function probeCalendarHint(sweep: Sweep): Promise<void> {
  const { host } = sweep.stage;
  const rail = sweep.scripts(RAIL_SCRIPTS);
  await unpairCalendars(sweep);
  // The hint reads the pairing anew with every area.
  await sweep.openTab('koppeln');
  await sweep.openTab('heute');
  const hint = await rail.calendarHint();
  await sweep.capture('hinweis-orvane', 'heuteHinweis');

  const paired = await rail.pairFromHint();
  await sweep.openTab('heute');
  const status = toUiStatus(host.status());
  sweep.push('tracker:status-changed', { ...status, apiEnabled: false });
  const hidesWhileOff = await rail.hintHides();
  sweep.push('tracker:status-changed', status);
  const dismissed = await rail.dismissHint();

  sweep.expect([
    [isDeepStrictEqual(hint, EXPECTED_HINT), `the hint on Orvane does not show in the rail: ${json(hint)}`],
    [paired?.koppeln && paired.hintHidden, `"Kalender koppeln" in the hint does not open "Koppeln": ${json(paired)}`],
    [hidesWhileOff, 'the hint on Orvane stays while the status says the connection is switched off'],
    [
      isDeepStrictEqual(dismissed, EXPECTED_DISMISSAL),
      `"×" does not hide the hint on Orvane for good: ${json(dismissed)}`,
    ],
  ]);
  try {
    host.tokens.create(PAIRING_TEST_ORIGIN, FIXTURE_TOKEN_LABEL);
  } catch (error) {
    sweep.fail(`token again: ${errorText(error)}`);
  }
}
