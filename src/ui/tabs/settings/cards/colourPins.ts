import { deltaE2000Lab, type Lab, lab, parseHex } from '../../../../shared/colours/colourMath.js';
import { PIN_CLEARANCE } from '../../../../shared/colours/contextColours.js';
import { choiceHex, FIXED_SIGNAL_COLOURS } from '../../../../shared/colours/palette.js';
import type { ColourSettings } from '../../../../shared/config/schema.js';
import { collator, contextDisplayLabel } from '../../../../shared/i18n/texts.js';

/** The distance of two colours is at least their difference in lightness divided by this, its largest weight. */
const MAX_LIGHTNESS_WEIGHT = 1.75;

export interface ColourPin {
  readonly key: string;
  readonly label: string;
  readonly colour: string;
  /** The pin or the colour with a fixed meaning that it is hard to tell from. */
  readonly similarTo: string | null;
}

interface NamedColour {
  readonly name: string;
  readonly lab: Lab | null;
}

/** The pins by name. Each meets every other one, so each colour is converted only once. */
export function listPins({ byContext }: ColourSettings): ColourPin[] {
  const { compare } = collator();
  const pins = Object.entries(byContext)
    .map(([key, { colour, label }]) => ({ key, colour, label: label === '' ? key : contextDisplayLabel(key, label) }))
    .sort((a, b) => compare(a.label, b.label) || compare(a.key, b.key));
  const colours = [
    ...pins.map(({ label, colour }) => named(label, choiceHex(colour))),
    ...FIXED_SIGNAL_COLOURS.map(({ name, light }) => named(name, light)),
  ];
  return pins.map((pin, index) => ({ ...pin, similarTo: nearestName(colours[index], colours) }));
}

function named(name: string, hex: string | null): NamedColour {
  const rgb = parseHex(hex);
  return { name, lab: rgb && lab(rgb) };
}

/** Of two that are equally near, the earlier one. */
function nearestName(own: NamedColour | undefined, colours: readonly NamedColour[]): string | null {
  if (!own?.lab) return null;
  let name: string | null = null;
  let nearest = PIN_CLEARANCE;
  for (const other of colours) {
    if (other === own || other.lab === null) continue;
    if (Math.abs(own.lab[0] - other.lab[0]) >= nearest * MAX_LIGHTNESS_WEIGHT) continue;
    const distance = deltaE2000Lab(own.lab, other.lab);
    if (distance < nearest) [name, nearest] = [other.name, distance];
  }
  return name;
}
