import { isDeepStrictEqual } from 'node:util';
import { PAIRING_AREA_SCRIPTS } from '../../../../shared/sweep/areas/pairingArea.js';
import { freeLoopbackPort, send } from '../../loopback.js';
import { PAIRING_TEST_ORIGIN } from '../constants.js';
import type { Sweep } from '../sweep.js';
import { json } from '../wording.js';

const EDGE_STEP_PX = 16;

/** Leaves a second token, a wider log and the API on another port. */
export async function probePairingArea(sweep: Sweep): Promise<void> {
  const page = sweep.scripts(PAIRING_AREA_SCRIPTS);
  const apiPort = await askWithoutToken(sweep);
  await sweep.openTab('koppeln');
  const pairingCheck = await page.createToken('Test im UI-Test');
  const widened = await page.widenLog();
  if (!widened || widened.after !== widened.before + EDGE_STEP_PX || widened.stored !== String(widened.after)) {
    sweep.fail(`the access log of "Koppeln" did not widen with the arrow key: ${json(widened)}`);
  }
  await sweep.capture('koppeln-token', 'koppelnToken');
  await checkConnection(sweep);
  await sweep.openTab('heute');

  sweep.expectInTurn([
    [
      ['nur Info, ohne Token', 'ohne Token abgewiesen'].every((entry) => pairingCheck?.feed.includes(entry)),
      `the access log of "Koppeln" does not read as words: ${json({ apiPort, pairingCheck })}`,
    ],
    [
      pairingCheck?.copies.join() === 'Adresse von Novlet,Token' &&
        pairingCheck.open &&
        pairingCheck.focused === 'value:token',
      `a new token is not shown in the pairing: ${json(pairingCheck)}`,
    ],
  ]);
}

/** Answers the port. A request that fails is missed in the access log. */
async function askWithoutToken({ stage: { host } }: Sweep): Promise<number | null> {
  await host.use((runtime) => runtime.whenServing());
  const { apiPort } = host.status();
  if (apiPort !== null) {
    await Promise.allSettled(
      ['info', 'signals'].map((route) => send(apiPort, `/api/v1/${route}`, PAIRING_TEST_ORIGIN)),
    );
  }
  return apiPort;
}

async function checkConnection(sweep: Sweep): Promise<void> {
  const page = sweep.scripts(PAIRING_AREA_SCRIPTS);
  const newPort = await freeLoopbackPort();
  const connection = await page.movePortAndSwitchOff(newPort);
  if (connection?.offShown) await sweep.capture('koppeln-aus', 'koppelnAus');
  const switchedOn = await page.switchOn();
  const { api } = sweep.stage.host.config;
  const expected = {
    switchLabel: 'Gekoppelte Kalender dürfen lesen',
    checkedBefore: true,
    summary: 'Port und technische Details',
    address: `http://127.0.0.1:${newPort}`,
    focused: 'api-port',
    addressOff: '',
    offShown: true,
    offStatus: 'Kein Kalender kann lesen',
  };
  sweep.expectInTurn([
    [
      isDeepStrictEqual(connection, expected) && api.port === newPort,
      `the connection to the calendar does not switch in "Koppeln": ${json({ ...connection, newPort })}`,
    ],
    [
      isDeepStrictEqual(switchedOn, { checked: true, warning: false, focused: 'api-enabled' }) && api.enabled,
      `"Einschalten" in the warning of "Koppeln" did not switch it on: ${json(switchedOn)}`,
    ],
  ]);
}
