import { type BilingualText, t } from '../shared/i18n/texts.js';

/** The texts that stand in the page's own markup, by the key that their element names. */
const STATIC_TEXTS: ReadonlyMap<string, BilingualText> = new Map([
  ['rail.areas', { de: 'Bereiche', en: 'Areas' }],
  ['tab.heute', { de: 'Tagesansicht', en: 'Day view' }],
  ['tab.agenten', { de: 'Agenten', en: 'Agents' }],
  ['tab.auswertungen', { de: 'Auswertungen', en: 'Insights' }],
  ['tab.einstellungen', { de: 'Einstellungen', en: 'Settings' }],
  ['tab.koppeln', { de: 'Koppeln', en: 'Pairing' }],
  ['tab.daten', { de: 'Daten', en: 'Data' }],
  ['rec.card', { de: 'Aufzeichnung', en: 'Recording' }],
  [
    'rec.privacy',
    {
      de: 'Nur auf diesem Rechner gespeichert. Ohne Tastatureingaben, Dateiinhalte und Ton.',
      en: 'Stored on this computer only. Without keystrokes, file contents or audio.',
    },
  ],
  ['rec.privacyLink', { de: 'Was wird aufgezeichnet?', en: 'What is recorded?' }],
  ['loading', { de: 'wird geladen…', en: 'loading…' }],
  ['pause.label', { de: 'Pausieren', en: 'Pause' }],
  ['pause.open', { de: 'bis Fortsetzen', en: 'until resumed' }],
  ['pause.resume', { de: 'Fortsetzen', en: 'Resume' }],
]);

/** Puts the page's own texts into the language of the moment. An unknown key leaves what the markup says. */
export function translateStaticTexts(root: ParentNode = document): void {
  for (const element of root.querySelectorAll<HTMLElement>('[data-i18n]')) {
    const text = STATIC_TEXTS.get(element.dataset['i18n'] ?? '');
    if (text) element.textContent = t(text);
  }
  for (const element of root.querySelectorAll<HTMLElement>('[data-i18n-aria-label]')) {
    const text = STATIC_TEXTS.get(element.dataset['i18nAriaLabel'] ?? '');
    if (text) element.ariaLabel = t(text);
  }
}
