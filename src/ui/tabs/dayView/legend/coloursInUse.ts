import { choiceHex, FIXED_SIGNAL_COLOURS, resolveColourIndex } from '../../../../shared/colours/palette.js';
import type { ColourSettings } from '../../../../shared/config/schema.js';
import { contextDisplayLabel } from '../../../../shared/i18n/texts.js';
import type { LegendModel } from '../../../shared/dayModel.js';

export interface ColourInUse {
  readonly name: string;
  /** As on the light page. */
  readonly hex: string;
}

/** What a new colour of a context could be mistaken for: the other contexts of the day, other pins, the fixed signals. */
export function coloursInUse(
  contextKey: string,
  { work, resolver, freeColours }: Pick<LegendModel, 'work' | 'resolver' | 'freeColours'>,
  { byContext }: ColourSettings,
): ColourInUse[] {
  const nameOf = (key: string, label: string) => contextDisplayLabel(key, label || key);
  const onDay = [...work.colorIndexByKey]
    .filter(([key]) => key !== contextKey)
    .map(([key, index]) => ({
      name: nameOf(key, resolver.labelOf(key)),
      hex: resolveColourIndex(index, freeColours).light,
    }));
  const pinned = Object.entries(byContext)
    .filter(([key]) => key !== contextKey && !work.colorIndexByKey.has(key))
    .flatMap(([key, { colour, label }]) => {
      const hex = choiceHex(colour);
      return hex === null ? [] : [{ name: nameOf(key, label), hex }];
    });
  return [...onDay, ...pinned, ...FIXED_SIGNAL_COLOURS.map(({ name, light }) => ({ name, hex: light }))];
}
