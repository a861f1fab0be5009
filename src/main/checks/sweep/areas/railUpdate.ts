import type { UiUpdateStatus } from '../../../../shared/bridge/data.js';
import { RAIL_SCRIPTS, type RailFoot } from '../../../../shared/sweep/areas/rail.js';
import type { Sweep } from '../sweep.js';
import { json } from '../wording.js';

const IDLE: UiUpdateStatus = {
  phase: 'idle',
  currentVersion: '0.9.0',
  availableVersion: null,
  progress: null,
  lastCheckMs: null,
  message: null,
  preview: false,
  feed: 'https://releases.example',
  feedOverridden: false,
};
const FAILURE_MESSAGE = 'Die Suche nach Updates ist fehlgeschlagen: offline';
const LOOK = 'Nach Updates suchen';

/** The run has no updater: it tells the window the states that one would. */
export async function probeRailUpdate(sweep: Sweep): Promise<void> {
  const rail = sweep.scripts(RAIL_SCRIPTS);
  const push = (update: Partial<UiUpdateStatus>) => sweep.push('tracker:update-changed', { ...IDLE, ...update });
  const check = async (when: string, holds: (foot: RailFoot) => boolean, whileOpen?: () => Promise<unknown>) => {
    await sweep.page.painted();
    const foot = await rail.openUpdateMenu();
    await whileOpen?.();
    const closed = await rail.closeUpdateMenu();
    if (foot?.menu.opened && closed?.closes && closed.focusBack && holds(foot)) return;
    sweep.fail(`the foot of the rail ${when}: ${json(foot && { ...foot, menu: { ...foot.menu, ...closed } })}`);
  };

  const real = await rail.realUpdate();
  await check('without updates', (foot) => real !== null && showsNoUpdates(foot, real));
  push({ phase: 'downloading', availableVersion: '0.9.1', progress: 42 });
  await check('during a download', showsDownload);
  push({ phase: 'error', message: FAILURE_MESSAGE });
  await check('after a failure', showsFailure);
  push({ phase: 'ready', availableVersion: '0.9.1' });
  await sweep.capture('rail-update-karte', 'railUpdateCard');
  await check('with a loaded update', showsLoaded, () => sweep.capture('rail-update', 'railUpdate'));
  if (real) push(real);
  await sweep.page.blur();
}

function showsNoUpdates({ line, card, menu }: RailFoot, { currentVersion, message }: UiUpdateStatus): boolean {
  const onlyInforms = menu.action === null && menu.info === (message ?? '');
  return line === `novlet ${currentVersion}` && !card.shown && onlyInforms && menu.overPage;
}

function showsDownload({ line, bar, warn, card, menu }: RailFoot): boolean {
  const isBusy = menu.action === LOOK && menu.actionDisabled && menu.previewDisabled === true;
  return line === 'novlet 0.9.0 · lädt 0.9.1 · 42 %' && bar && !warn && !card.shown && isBusy;
}

function showsFailure({ line, bar, warn, menu }: RailFoot): boolean {
  const offersLook = menu.action === LOOK && !menu.actionDisabled && menu.previewDisabled === false;
  return line === 'Update fehlgeschlagen' && warn && !bar && offersLook && menu.info === FAILURE_MESSAGE;
}

function showsLoaded({ line, card, menu }: RailFoot): boolean {
  const offersRestart = card.title === 'Version 0.9.1 ist bereit' && card.button === 'Jetzt neu starten';
  const isInPlace = card.shown && card.betweenRecordingAndLine && card.insideRail;
  const offersInstall = menu.action === 'Installieren und neu starten' && menu.previewDisabled === true;
  return line === 'novlet 0.9.0' && offersRestart && isInPlace && offersInstall;
}
