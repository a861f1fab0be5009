import { UI_TABS } from '../../../shared/bridge/status.js';
import { FIRST_VISIT_SCRIPTS } from '../../../shared/sweep/firstVisit.js';
import { settle } from './input.js';
import type { Sweep } from './sweep.js';
import { json } from './wording.js';

/** The window opens on the day. Shown without the focus, since a page that nobody sees rests. */
export async function showWindow(sweep: Sweep): Promise<void> {
  await sweep.redrawing('heute', () => {
    sweep.stage.mainWindow.show();
    sweep.window?.show(false);
  });
}

/** Declined before the other pictures, so that none shows the banner. */
export async function probeConsent(sweep: Sweep) {
  const page = sweep.scripts(FIRST_VISIT_SCRIPTS);
  const shown = await page.consentBanner();
  if (shown) await sweep.capture('consent', 'consent');
  const goneAfterDecline = (await page.declineConsent()) === true;
  const saved = { ...sweep.stage.host.config.telemetry };
  sweep.expectInTurn([
    [shown, 'consent: the banner did not ask while the question of the usage data was open'],
    [hasAll(shown?.buttons, 'Ja, teilen', 'Nein, danke'), `consent: the banner offers ${json(shown?.buttons)}`],
    [
      hasAll(shown?.text, 'Nie deine Daten', 'zufällige Installations-ID'),
      `consent: the banner says ${json(shown?.text)}`,
    ],
  ]);
  sweep.expect([
    [goneAfterDecline, 'consent: the banner stayed after "Nein, danke"'],
    [!saved.enabled && saved.asked, `consent: "Nein, danke" saved ${json(saved)}`],
  ]);
  // The day gets the room of the banner.
  await settle(sweep);
  return { shown, goneAfterDecline, saved };
}

export async function probeHelpIntro(sweep: Sweep) {
  const page = sweep.scripts(FIRST_VISIT_SCRIPTS);
  const shown = await page.helpIntro();
  if (shown) {
    await sweep.capture('heute-zeichenerklaerung-angebot', 'heuteZeichenerklaerungAngebot');
    sweep.expect([
      [
        hasAll(shown.buttons, 'Zeichenerklärung öffnen', 'Ausblenden'),
        `help intro: the card offers ${json(shown.buttons)}`,
      ],
      [shown.pointsAtHelp, 'help intro: the card does not point at the "?" from below'],
    ]);
  } else {
    sweep.fail('help intro: the day view did not offer the Zeichenerklärung on the first visit');
  }
  const hidden = (await page.hideHelpIntro()) ?? { goneAfterHide: false, stored: '', staysGone: false };
  const isGoneForGood = hidden.goneAfterHide && hidden.staysGone && hidden.stored === 'done';
  if (!isGoneForGood) sweep.fail(`help intro: after "Ausblenden" ${json(hidden)}`);
  return { shown, ...hidden };
}

/** Ends on the day, freshly drawn. */
export async function pictureOtherAreas(sweep: Sweep): Promise<void> {
  for (const tab of UI_TABS.filter((each) => each !== 'heute')) {
    await sweep.openTab(tab);
    await sweep.capture(tab, tab);
  }
  await sweep.openTab('heute');
}

/** The main picture, without which no run passes. */
export async function pictureDay(sweep: Sweep): Promise<void> {
  await sweep.capture('heute', 'heute');
}

function hasAll(within: string | readonly string[] | undefined, ...texts: string[]): boolean {
  return texts.every((text) => within?.includes(text));
}
