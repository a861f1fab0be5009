import { darkVariant } from '../../../../shared/colours/colourMath.js';
import { colourToken, fullHex, PALETTE_NAMES, slotOf } from '../../../../shared/colours/palette.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { keyedButton } from '../../../shared/focusKeys.js';
import { attachHint } from '../../../shared/tooltip.js';
import { card } from '../card.js';
import type { Counts, SettingsFrame } from '../frame.js';
import { sectionName } from '../sections.js';
import { type ColourPin, listPins } from './colourPins.js';

const HOW_TO_PIN = {
  de: 'Jeder Kontext bekommt seine Farbe automatisch und behält sie von Tag zu Tag. Eine Farbe festlegen: in der „Tagesansicht“ in der Legende auf das Farbfeld eines Kontexts klicken.',
  en: 'Every context gets its colour automatically and keeps it from day to day. To pin a colour: in “Day view”, click the colour swatch of a context in the legend.',
};
const NO_PINS = {
  de: 'Keine Farbe festgelegt – alle Farben werden abgeleitet.',
  en: 'No colour pinned – all colours are derived.',
};
const AFTER_SAVING = {
  de: '„Zurücksetzen“ gilt nach „Speichern und übernehmen“.',
  en: '“Reset” takes effect after “Save and apply”.',
};

/** The colours that were pinned in the day view. Here they are only compared and reset. */
export function buildColours(frame: SettingsFrame, counts: Counts): HTMLElement {
  const pins = listPins(frame.config.colours);
  counts['colourPins'] = pins.length;
  const element = append(card('colours', sectionName('g:colours')).card, el('p', 'hint', t(HOW_TO_PIN)));
  element.classList.add('colour-settings');
  if (pins.length === 0) return append(element, el('p', 'empty', t(NO_PINS)));
  const isDark = matchMedia('(prefers-color-scheme: dark)').matches;
  const rows = pins.map((pin, index) => buildPin(frame, pin, `pin-${index}`, isDark));
  return append(element, append(el('ul', 'colour-pins'), ...rows), el('p', 'hint', t(AFTER_SAVING)));
}

function buildPin(frame: SettingsFrame, pin: ColourPin, focusKey: string, isDark: boolean): HTMLElement {
  const { key, label, colour, similarTo } = pin;
  const slot = slotOf(colour);
  const free = fullHex(colour);
  const swatch = el('span', 'swatch is-window');
  if (slot !== null) swatch.style.setProperty('--c', colourToken(slot));
  else if (free !== null) swatch.style.setProperty('--c', isDark ? darkVariant(free) : free);
  const name = el('span', 'colour-pin-label', label);
  attachHint(name, key);
  const reset = keyedButton('btn btn-quiet', t({ de: 'Zurücksetzen', en: 'Reset' }), focusKey, () => {
    delete frame.config.colours.byContext[key];
    frame.render();
  });
  reset.ariaLabel = t({ de: `Farbe von ${label} zurücksetzen`, en: `Reset the colour of ${label}` });
  const row = el('li', 'colour-pin');
  row.dataset['contextKey'] = key;
  return append(
    row,
    swatch,
    name,
    el('span', 'colour-pin-value', slot === null ? colour : `${PALETTE_NAMES[slot]} (${colour})`),
    reset,
    similarTo !== null &&
      el('p', 'colour-pin-hint', t({ de: `Sehr ähnlich wie ${similarTo}`, en: `Very similar to ${similarTo}` })),
  );
}
