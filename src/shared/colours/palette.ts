import { type BilingualText, t } from '../i18n/texts.js';
import { DARK_INK, darkVariant, inkFor, type PageTheme, parseHex, toHex } from './colourMath.js';

interface PaletteColour {
  readonly name: BilingualText;
  readonly light: string;
  readonly dark: string;
}

/** The style sheet defines `--w0` to `--w9` with exactly these values. */
const PALETTE: readonly PaletteColour[] = [
  { name: { de: 'Markenblau', en: 'Brand blue' }, light: '#25a0da', dark: '#4cb6e8' },
  { name: { de: 'Markengrün', en: 'Brand green' }, light: '#72bf44', dark: '#8fd264' },
  { name: { de: 'Tiefblau', en: 'Deep blue' }, light: '#145a8c', dark: '#3a82c9' },
  { name: { de: 'Tiefgrün', en: 'Deep green' }, light: '#256b35', dark: '#3a9f55' },
  { name: { de: 'Türkis', en: 'Turquoise' }, light: '#1aa597', dark: '#36d6c8' },
  { name: { de: 'Indigo', en: 'Indigo' }, light: '#6b52d1', dark: '#a58bea' },
  { name: { de: 'Bernstein', en: 'Amber' }, light: '#f0960e', dark: '#f2ac3a' },
  { name: { de: 'Koralle', en: 'Coral' }, light: '#e5553b', dark: '#f47e62' },
  { name: { de: 'Pflaume', en: 'Plum' }, light: '#9c3572', dark: '#e06cbd' },
  { name: { de: 'Mahagoni', en: 'Mahogany' }, light: '#6c3a3a', dark: '#a87170' },
];

/** The colours of the light page in slot order. */
export const PALETTE_LIGHT: readonly string[] = PALETTE.map(({ light }) => light);
/** The same hues for the dark page. */
export const PALETTE_DARK: readonly string[] = PALETTE.map(({ dark }) => dark);
/** The names of the palette, each in the language of the moment it is read. */
export const PALETTE_NAMES: readonly string[] = Object.freeze(
  Object.defineProperties(
    new Array<string>(PALETTE.length),
    Object.fromEntries(PALETTE.map(({ name }, slot) => [slot, { enumerable: true, get: () => t(name) }])),
  ),
);

/** A colour index from here on names a free colour of the day; below it, a slot of the palette. */
export const FREE_COLOUR_BASE = PALETTE.length;

/** The grey of everything without a colour, `--neutral`. */
export const NEUTRAL: Readonly<Record<PageTheme, string>> = { light: '#7a8290', dark: '#939bab' };
export const NEUTRAL_INK: Readonly<Record<PageTheme, string>> = { light: '#ffffff', dark: DARK_INK.dark };

export interface FixedSignalColour {
  /** In the language of the moment it is read. */
  readonly name: string;
  readonly token: string;
  readonly light: string;
  readonly dark: string;
}

/** Colours with a fixed meaning in the day view. They are not offered for a context. */
export const FIXED_SIGNAL_COLOURS: readonly FixedSignalColour[] = [
  fixedColour({ de: 'Eingaben (Aktiv)', en: 'Input (Active)' }, '--ok', '#2e8b57', '#56b883'),
  fixedColour({ de: 'Rechner an (Aktiv)', en: 'Computer on (Active)' }, '--ok-soft', '#cfe6d9', '#274436'),
  fixedColour({ de: 'Mikrofon', en: 'Microphone' }, '--mic', '#8c4bd8', '#a97bf0'),
  fixedColour({ de: 'pausiert', en: 'paused' }, '--warn', '#c9860c', '#e0a83a'),
  fixedColour({ de: 'Quelle fehlerhaft', en: 'Source failing' }, '--error', '#c0392b', '#e8695c'),
  fixedColour({ de: 'Akzent', en: 'Accent' }, '--accent', '#25a0da', '#4cb6e8'),
];

/** The values of one colour index, each `#rrggbb`. */
export interface ResolvedColour {
  /** Null for a free colour and for the neutral grey. */
  readonly slot: number | null;
  readonly light: string;
  readonly dark: string;
  readonly inkLight: string;
  readonly inkDark: string;
  readonly neutral: boolean;
}

/** The style value that draws a colour index; grey for none. */
export function colourToken(index: number | null | undefined): string {
  if (!isColourIndex(index)) return 'var(--neutral)';
  return index < FREE_COLOUR_BASE ? `var(--w${index})` : `var(--k${index - FREE_COLOUR_BASE})`;
}

/** The palette slot of a pinned choice such as `w3`, or null. */
export function slotOf(choice: string | null | undefined): number | null {
  const text = (choice ?? '').trim().toLowerCase();
  return /^w[0-9]$/.test(text) ? Number(text[1]) : null;
}

/** The light-page colour of a pinned choice, a slot or `#rrggbb`; null for an invalid one. */
export function choiceHex(choice: string | null | undefined): string | null {
  const slot = slotOf(choice);
  return slot === null ? fullHex(choice) : (PALETTE_LIGHT[slot] ?? null);
}

/** A colour written as `#rrggbb` in any letter case, in lower case; null for anything else. */
export function fullHex(text: string | null | undefined): string | null {
  const hex = (text ?? '').trim().toLowerCase();
  return /^#[0-9a-f]{6}$/.test(hex) ? hex : null;
}

/** The concrete values of a colour index for both pages. `freeColours` are those of the day. */
export function resolveColourIndex(index: number | null | undefined, freeColours: readonly string[]): ResolvedColour {
  const slot = isColourIndex(index) && index < FREE_COLOUR_BASE ? index : null;
  const light = slot === null ? freeColour(index, freeColours) : PALETTE_LIGHT[slot];
  if (light === undefined) {
    return {
      slot: null,
      light: NEUTRAL.light,
      dark: NEUTRAL.dark,
      inkLight: NEUTRAL_INK.light,
      inkDark: NEUTRAL_INK.dark,
      neutral: true,
    };
  }
  const dark = (slot === null ? undefined : PALETTE_DARK[slot]) ?? darkVariant(light);
  return { slot, light, dark, inkLight: fullInk(light, 'light'), inkDark: fullInk(dark, 'dark'), neutral: false };
}

/** The style properties `--k0`, `--k1`, … that draw the free colours of a day on a page. */
export function freeColourProperties(
  freeColours: readonly string[],
  theme: PageTheme,
): (readonly [property: string, colour: string])[] {
  return freeColours.map((colour, i) => [`--k${i}`, theme === 'dark' ? darkVariant(colour) : colour]);
}

function isColourIndex(index: number | null | undefined): index is number {
  return Number.isInteger(index) && Number(index) >= 0;
}

function freeColour(index: number | null | undefined, freeColours: readonly string[]): string | undefined {
  const rgb = isColourIndex(index) ? parseHex(freeColours[index - FREE_COLOUR_BASE]) : null;
  return rgb === null ? undefined : toHex(rgb);
}

function fullInk(colour: string, theme: PageTheme): string {
  const ink = inkFor(colour, theme);
  return ink === '#fff' ? '#ffffff' : ink;
}

function fixedColour(name: BilingualText, token: string, light: string, dark: string): FixedSignalColour {
  return {
    get name() {
      return t(name);
    },
    token,
    light,
    dark,
  };
}
