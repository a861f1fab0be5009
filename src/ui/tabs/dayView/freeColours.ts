import { freeColourProperties } from '../../../shared/colours/palette.js';

/** Gives the page the pinned colours of a day, in the variant of its theme, and takes those of another day away. */
export function applyFreeColours(colours: readonly string[], former: readonly string[]): void {
  const { style } = document.documentElement;
  const theme = matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light';
  for (const [property] of freeColourProperties(former, theme)) style.removeProperty(property);
  for (const [property, colour] of freeColourProperties(colours, theme)) style.setProperty(property, colour);
}
