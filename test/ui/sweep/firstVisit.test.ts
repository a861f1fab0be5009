import { probeConsent, probeHelpIntro } from '../../../src/main/checks/sweep/firstVisit.js';
import { sabotages } from './sabotage.js';

sabotages(
  probeConsent,
  [
    {
      name: 'a "Nein, danke" that agrees',
      inPage: () => {
        const [no, yes] = ['no', 'yes'].map((answer) => document.querySelector(`[data-consent="${answer}"]`));
        no?.removeAttribute('data-consent');
        yes?.setAttribute('data-consent', 'no');
      },
      lines: [/^consent: "Nein, danke" saved \{"enabled":true,"asked":true/],
    },
  ],
  { firstVisit: true },
);

sabotages(
  probeHelpIntro,
  [
    {
      name: 'a card beside the "?" whose answer is not kept',
      css: '.help-intro { translate: 30px 0 }',
      inPage: () => {
        Storage.prototype.setItem = () => {};
      },
      lines: [
        'help intro: the card does not point at the "?" from below',
        /^help intro: after "Ausblenden" \{"goneAfterHide":true,"stored":"null"/,
      ],
    },
  ],
  { firstVisit: true },
);
