import { KIND_GROUP_KEYS } from '../../../../shared/analytics/aggregate/contextRows.js';
import { OTHER_KEY } from '../../../../shared/analytics/aggregate/stacks.js';
import type { Days } from '../../../../shared/analytics/aggregate/totals.js';
import { rankRecord, sumRecords, tallyAmounts } from '../../../../shared/analytics/amounts.js';
import { ANALYTICS_UNASSIGNED_KEY } from '../../../../shared/analytics/constants.js';
import type { Amounts, AppCategory } from '../../../../shared/analytics/dayAnalytics.js';
import type { RangeAnalytics } from '../../../../shared/analytics/rangeAnalytics.js';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import { darkVariant } from '../../../../shared/colours/colourMath.js';
import { colourToken, fullHex, slotOf } from '../../../../shared/colours/palette.js';
import type { ColourSettings } from '../../../../shared/config/schema.js';
import { assignDistinctColorIndexes } from '../../../../shared/day/legend.js';
import { colorIndexForKey } from '../../../../shared/day/timeline.js';

export const UNASSIGNED_COLOUR = 'var(--neutral)';
/** Paler than the unassigned grey: both may stand in one stack. */
export const OTHER_COLOUR = 'color-mix(in srgb, var(--neutral) 50%, var(--surface))';
/** Paler than the microphone's own, so that nobody takes it for a workspace. */
export const CALLS_COLOUR = 'color-mix(in srgb, var(--mic) 45%, var(--surface))';

export const CATEGORY_COLOURS: Readonly<Record<AppCategory, string>> = {
  ide: 'var(--w2)',
  browser: 'var(--w0)',
  communication: 'var(--mic)',
  office: 'var(--w6)',
  agent: 'var(--w5)',
  other: 'var(--neutral)',
};

const FIXED_COLOURS: ReadonlyMap<string, string> = new Map([
  [ANALYTICS_UNASSIGNED_KEY, UNASSIGNED_COLOUR],
  [OTHER_KEY, OTHER_COLOUR],
  [KIND_GROUP_KEYS.meeting, CALLS_COLOUR],
  [KIND_GROUP_KEYS.mail, 'var(--w8)'],
  [KIND_GROUP_KEYS.app, 'color-mix(in srgb, var(--neutral) 70%, var(--ink))'],
]);

export const DARK_PAGE = matchMedia('(prefers-color-scheme: dark)');

/**
 * The colours of one range, in the theme of this moment. A context has the colour that the day view prefers for it,
 * unless the user pinned another or a context with more time wants the same.
 */
export class ColourBook {
  readonly #pinned: ReadonlyMap<string, string>;
  readonly #contextSlots: ReadonlyMap<string, number>;
  readonly #appSlots: ReadonlyMap<string, number>;

  constructor({ days }: RangeAnalytics, pins: ColourSettings | null) {
    this.#pinned = pinnedColours(pins);
    const weights = days.flatMap(({ contextMinutes, agents }) => [
      ...Object.entries(contextMinutes),
      ...Object.entries(agents.byContextMs).map(([key, ms]) => [key, ms / MINUTE_MS] as const),
    ]);
    const automatic = weights.filter(([key]) => key !== ANALYTICS_UNASSIGNED_KEY && !this.#pinned.has(key));
    this.#contextSlots = slotsByWeight(tallyAmounts(automatic));
    this.#appSlots = applicationSlots(days);
  }

  context(key: string): string {
    return FIXED_COLOURS.get(key) ?? this.#pinned.get(key) ?? slotColour(this.#contextSlots, key);
  }

  app(name: string): string {
    return name === OTHER_KEY ? OTHER_COLOUR : slotColour(this.#appSlots, name);
  }
}

function pinnedColours(pins: ColourSettings | null): Map<string, string> {
  const colours = new Map<string, string>();
  for (const [key, { colour }] of Object.entries(pins?.byContext ?? {})) {
    const slot = slotOf(colour);
    const hex = fullHex(colour);
    if (slot !== null) colours.set(key, colourToken(slot));
    else if (hex !== null) colours.set(key, DARK_PAGE.matches ? darkVariant(hex) : hex);
  }
  return colours;
}

/** Most holders of the microphone have a name of their own. They differ from each other, however many windows there are. */
function applicationSlots(days: Days): Map<string, number> {
  const slots = slotsByWeight(sumRecords(days, (day) => day.appMs));
  const holders = Object.entries(sumRecords(days, (day) => day.meetingByAppMs));
  const taken = holders.flatMap(([name]) => slots.get(name) ?? []);
  const unseen = Object.fromEntries(holders.filter(([name]) => !slots.has(name)));
  return new Map([...slots, ...slotsByWeight(unseen, taken)]);
}

function slotsByWeight(weights: Amounts, taken: readonly number[] = []): Map<string, number> {
  const keys = rankRecord(weights).map(([key]) => key);
  return assignDistinctColorIndexes(keys, (key) => colorIndexForKey(key), undefined, taken);
}

function slotColour(slots: ReadonlyMap<string, number>, key: string): string {
  return colourToken(slots.get(key) ?? colorIndexForKey(key));
}
