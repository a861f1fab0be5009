import type { WorkContext } from '../attribution/workContext.js';
import { compareUnits } from '../day/compareText.js';
import type { FirstColumn } from '../day/firstColumn.js';
import { assignDistinctColorIndexes, type ContextLegend, type SessionLegend } from '../day/legend.js';
import { colorIndexForKey, WINDOW_COLOR_COUNT } from '../day/timeline.js';
import { deltaE2000 } from './colourMath.js';
import { type ContextResolver, createContextResolver } from './contextResolver.js';
import { choiceHex, FREE_COLOUR_BASE, fullHex, PALETTE_LIGHT, slotOf } from './palette.js';

/** Two colours closer than this are easily confused. In CIEDE2000. */
export const PIN_CLEARANCE = 12;

/** The colours that the user gave to contexts, by context key. */
export type ColourPins = Readonly<Record<string, { readonly colour: string }>>;

export interface ResolvedPins {
  readonly indexByContext: ReadonlyMap<string, number>;
  /** The colours outside the palette, `#rrggbb`; index `FREE_COLOUR_BASE` + n is the n-th. */
  readonly freeColours: readonly string[];
}

/** What the colours of one day are decided from. */
export interface DayColourInput {
  readonly contexts: readonly WorkContext[];
  /** The contexts that something of the day spoke for. */
  readonly work: ContextLegend;
  readonly windowContexts: ContextLegend;
  readonly sessions: SessionLegend;
  readonly files: FirstColumn;
  /** Further contexts of the day: the meetings. */
  readonly extraContextKeys?: readonly string[];
  /** The work trees of the day's git rows. */
  readonly gitWorkTrees?: readonly string[];
  readonly pins?: ColourPins;
}

/** The same legends with one colour per context in all of them. */
export interface SharedDayColours {
  /** Its colours hold every context of the day, also those that only another column reached. */
  readonly work: ContextLegend;
  readonly windowContexts: ContextLegend;
  readonly sessions: SessionLegend;
  readonly files: FirstColumn;
  readonly resolver: ContextResolver;
  /** Only the workspaces and folders that have a context. */
  readonly contextBySessionWorkspace: ReadonlyMap<string, string>;
  readonly contextByFolder: ReadonlyMap<string, string>;
  readonly freeColours: readonly string[];
  /** The contexts whose pin took effect. */
  readonly pinnedContexts: ReadonlySet<string>;
}

const NO_PINS: ResolvedPins = { indexByContext: new Map(), freeColours: [] };

/**
 * One colour per context across the whole day view. Whatever belongs to no context is coloured after the contexts, from
 * what is left of the palette.
 */
export function shareDayColours(input: DayColourInput): SharedDayColours {
  const { work, windowContexts, sessions, files } = input;
  const resolver = createContextResolver(input.contexts);
  const contextByWindow = contextsOf(windowContexts.entries, ({ key }) => resolver.forWindowContext(key));
  const contextBySessionWorkspace = contextsOf(sessions.entries, ({ path }) =>
    resolver.forPath(path, { containing: true }),
  );
  const contextByFolder = contextsOf(files.legend.entries, ({ fullPath }) => resolver.forPath(fullPath));

  const contextKeys = new Set([
    ...work.entries.map(({ key }) => key),
    ...(input.extraContextKeys ?? []).filter((key) => key !== ''),
    ...contextByWindow.values(),
    ...contextBySessionWorkspace.values(),
    ...(input.gitWorkTrees ?? []).flatMap((workTree) => resolver.forPath(workTree) ?? []),
    ...contextByFolder.values(),
  ]);
  const ownKeys = [
    ...keysWithout(contextBySessionWorkspace, sessions.entries),
    ...keysWithout(contextByFolder, files.legend.entries),
    ...keysWithout(contextByWindow, windowContexts.entries),
  ];
  const pins = resolvePins(input.pins, contextKeys);
  const assigned = assignSharedColours([...contextKeys], ownKeys, WINDOW_COLOR_COUNT, pins);
  const colourOf = (key: string) => assigned.get(key) ?? colorIndexForKey(key);
  const colourVia = (contexts: ReadonlyMap<string, string>) => (key: string) => colourOf(contexts.get(key) ?? key);

  return {
    work: { entries: recoloured(work.entries, colourOf), colorIndexByKey: coloursOf(contextKeys, colourOf) },
    windowContexts: recolouredLegend(windowContexts, colourVia(contextByWindow)),
    sessions: recolouredSessions(sessions, colourVia(contextBySessionWorkspace)),
    files: recolouredFiles(files, colourVia(contextByFolder)),
    resolver,
    contextBySessionWorkspace,
    contextByFolder,
    freeColours: pins.freeColours,
    pinnedContexts: new Set(pins.indexByContext.keys()),
  };
}

/**
 * The colour indexes of the pins. The pin of a context that is not part of the day takes no colour away; with null, every
 * context counts as part of it.
 */
export function resolvePins(
  byContext: ColourPins | null | undefined,
  presentContexts: ReadonlySet<string> | null,
): ResolvedPins {
  const indexByContext = new Map<string, number>();
  const freeColours: string[] = [];
  // Sorted, so that free colours keep their numbers from one drawing to the next.
  for (const [key, pin] of Object.entries(byContext ?? {}).sort(([a], [b]) => compareUnits(a, b))) {
    if (presentContexts !== null && !presentContexts.has(key)) continue;
    const slot = slotOf(pin.colour);
    const hex = choiceHex(pin.colour);
    if (hex === null) continue;
    if (slot === null && !freeColours.includes(hex)) freeColours.push(hex);
    indexByContext.set(key, slot ?? FREE_COLOUR_BASE + freeColours.indexOf(hex));
  }
  return { indexByContext, freeColours };
}

/**
 * Gives every key a colour: pinned contexts theirs, then the other contexts, then the rest. A key keeps the colour that
 * its name prefers unless that one is taken, pinned or too close to a pinned free colour.
 */
export function assignSharedColours(
  contextKeysInPriorityOrder: readonly string[],
  ownKeysInPriorityOrder: readonly string[],
  paletteSize: number = WINDOW_COLOR_COUNT,
  pins: ResolvedPins = NO_PINS,
): Map<string, number> {
  const size = Number.isFinite(paletteSize) ? Math.max(1, Math.floor(paletteSize)) : WINDOW_COLOR_COUNT;
  const { indexByContext, freeColours } = pins;
  const reserved = new Set([...indexByContext.values()].filter((index) => index < size));
  for (const [slot, colour] of PALETTE_LIGHT.slice(0, size).entries()) {
    if (freeColours.some((free) => deltaE2000(colour, free) < PIN_CLEARANCE)) reserved.add(slot);
  }
  const unpinned = [...contextKeysInPriorityOrder, ...ownKeysInPriorityOrder].filter((key) => !indexByContext.has(key));
  const assigned = assignDistinctColorIndexes(unpinned, (key) => colorIndexForKey(key, size), size, reserved);
  return new Map([...indexByContext, ...assigned]);
}

/** The colour that `hex` is most easily confused with, or null when none is too close. */
export function closestConflict(
  hex: string,
  others: readonly { readonly name: string; readonly hex: string }[],
  threshold: number = PIN_CLEARANCE,
): { name: string; deltaE: number } | null {
  const colour = fullHex(hex);
  if (colour === null) return null;
  let closest: { name: string; deltaE: number } | null = null;
  for (const other of others) {
    const otherColour = fullHex(other.hex);
    if (otherColour === null) continue;
    const deltaE = deltaE2000(colour, otherColour);
    if (deltaE < (closest?.deltaE ?? threshold)) closest = { name: other.name, deltaE };
  }
  return closest;
}

/** The context of every entry that has one, by the entry's key. */
function contextsOf<Entry extends { readonly key: string }>(
  entries: readonly Entry[],
  find: (entry: Entry) => string | null,
): Map<string, string> {
  return new Map(
    entries.flatMap((entry) => {
      const context = find(entry);
      return context === null ? [] : [[entry.key, context] as const];
    }),
  );
}

function keysWithout(contexts: ReadonlyMap<string, string>, entries: readonly { readonly key: string }[]): string[] {
  return entries.map(({ key }) => key).filter((key) => !contexts.has(key));
}

type ColourOf = (key: string) => number;

function recoloured<Entry extends { readonly key: string }>(entries: readonly Entry[], colourOf: ColourOf) {
  return entries.map((entry) => ({ ...entry, colorIndex: colourOf(entry.key) }));
}

function coloursOf(keys: Iterable<string>, colourOf: ColourOf): Map<string, number> {
  return new Map([...keys].map((key) => [key, colourOf(key)]));
}

function recolouredLegend({ entries, colorIndexByKey }: ContextLegend, colourOf: ColourOf): ContextLegend {
  return { entries: recoloured(entries, colourOf), colorIndexByKey: coloursOf(colorIndexByKey.keys(), colourOf) };
}

function recolouredSessions({ entries, legendKeyBySessionId }: SessionLegend, colourOf: ColourOf): SessionLegend {
  return {
    entries: recoloured(entries, colourOf),
    colorIndexByKey: new Map([...legendKeyBySessionId].map(([id, workspace]) => [id, colourOf(workspace)])),
    legendKeyBySessionId,
  };
}

function recolouredFiles(files: FirstColumn, colourOf: ColourOf): FirstColumn {
  const colorIndexByKey = coloursOf(files.colorIndexByKey.keys(), colourOf);
  return {
    ...files,
    // File bars and collective rows have no colour and stay without one.
    blocks: files.blocks.map((block) => ({
      ...block,
      colorIndex: block.colorIndex === null ? null : (colorIndexByKey.get(block.legendKey) ?? block.colorIndex),
    })),
    legend: { ...files.legend, entries: recoloured(files.legend.entries, colourOf) },
    colorIndexByKey,
  };
}
