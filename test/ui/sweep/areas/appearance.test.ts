import assert from 'node:assert/strict';
import { test } from 'node:test';
import { findGerman } from '../../../../src/main/checks/sweep/areas/germanTexts.js';
import { probeLanguage } from '../../../../src/main/checks/sweep/areas/language.js';
import { probeTheme } from '../../../../src/main/checks/sweep/areas/theme.js';
import { probeWordmark } from '../../../../src/main/checks/sweep/areas/wordmark.js';
import { FIXTURE_SESSION_TITLES } from '../../../../src/main/checks/sweep/syntheticDay/facts.js';
import { sabotages } from '../sabotage.js';

test('a text is German by an umlaut or a whole word that is not part of the recorded data', () => {
  const [title] = FIXTURE_SESSION_TITLES;
  const english = ['Under the dial', title, `Session: ${title}`];
  const german = ['Größe', 'Keine gaps', `Sitzung: ${title}`];
  assert.deepEqual(findGerman([...english, ...german, ' \n', 'Keine\n gaps'].map((text) => ['alt', text])), {
    count: 7,
    findings: german.map((text) => `alt: ${text}`),
  });
});

sabotages(probeLanguage, [
  {
    name: 'German in a text, a label and a tooltip of the English window, and a KI section that it cannot search',
    prepare: ({ window }) => {
      const off = window?.on('loaded', () => {
        off?.();
        void window.check.run(`(${leaveGerman})()`);
      });
    },
    lines: [
      'language: the KI section of the selection did not arrive, so it was not searched',
      `language: German in the English window: ${[
        'einstellungen:wifi › text: Netze in der Nähe',
        'daten › aria-label: Alle Daten',
        'daten:tooltips › tooltip: Größe',
      ].join(' | ')}`,
    ],
  },
]);

sabotages(probeTheme, [
  {
    name: 'a page that stays white',
    css: 'main { background: white !important }',
    lines: [/^theme: light and dark draw the page in the same colour: /],
  },
]);

sabotages(probeWordmark, [
  {
    name: 'a logo without width',
    css: '.wordmark-logo { display: none !important }',
    lines: ['the wordmark of the title bar did not draw: its logo did not load or has no width'],
  },
]);

function leaveGerman(): void {
  new MutationObserver(() => {
    const title = document.querySelector('[data-settings="wifi"] h2');
    if (title && title.textContent !== 'Netze in der Nähe') title.textContent = 'Netze in der Nähe';
    document.querySelector('#panel-heute .ai-line')?.remove();
    document.querySelector('#panel-daten h2')?.setAttribute('aria-label', 'Alle Daten');
  }).observe(document.body, { childList: true, subtree: true });
  const openTooltip = ({ target }: Event) => {
    const box = document.getElementById('tooltip');
    if (!box || !(target as Element).matches('#panel-daten h2')) return;
    box.textContent = 'Größe';
    box.hidden = false;
  };
  document.addEventListener('mouseenter', openTooltip, true);
}
