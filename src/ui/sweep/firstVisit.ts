import { FIRST_VISIT_SCRIPTS } from '../../shared/sweep/firstVisit.js';
import { inDay } from './dayView/dayKit.js';
import { click, hook, offerScripts, one, pause, storedText, textOf, textsOf, waitUntil } from './kit.js';

const ARROW_SLACK_PX = 2;

const banner = () => one('#consent-banner');
const helpCard = () => inDay('.help-intro');

offerScripts(FIRST_VISIT_SCRIPTS, {
  consentBanner: () =>
    banner() && { text: textOf(one('.consent-text', banner())), buttons: textsOf('button', banner()) },

  declineConsent: async () => click(one('[data-consent="no"]', banner())) && waitUntil(() => !banner()),

  async helpIntro() {
    await waitUntil(helpCard);
    const card = helpCard();
    const help = inDay('.tl-help')?.getBoundingClientRect();
    if (!card || !help) return null;
    const { left, top } = card.getBoundingClientRect();
    const arrow = left + (Number.parseFloat(card.style.getPropertyValue('--arrow-left')) || 0);
    return {
      title: textOf(one('.help-intro-title', card)),
      buttons: textsOf('button', card),
      pointsAtHelp: top >= help.bottom && Math.abs(arrow - (help.left + help.width / 2)) <= ARROW_SLACK_PX,
    };
  },

  async hideHelpIntro() {
    click(inDay('.help-intro-hide'));
    const goneAfterHide = !helpCard();
    const stored = storedText('ov.today.helpIntro.v1');
    hook()?.redraw();
    await pause(100);
    return { goneAfterHide, stored, staysGone: !helpCard() };
  },
});
