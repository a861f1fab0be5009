import { buildContextCatalog } from '../../shared/attribution/contextCatalog.js';
import { MINUTE_MS } from '../../shared/base/time.js';
import type { NoteColour, NoteWorkspace } from '../../shared/bridge/noteApi.js';
import { shareDayColours } from '../../shared/colours/contextColours.js';
import { buildDayWorkspaceColumns, type ColouredDay } from '../../shared/colours/dayWorkspaceColumns.js';
import { type ResolvedColour, resolveColourIndex } from '../../shared/colours/palette.js';
import type { ContextSegment } from '../../shared/day/contextBlocks.js';
import { collator } from '../../shared/i18n/texts.js';
import { validateNoteWorkspace } from '../../shared/model/notes.js';
import type { RepoInfo } from '../../shared/model/repo.js';
import { NOTE_CONTEXT_KINDS } from '../../shared/notes/contextKinds.js';

export const MAX_NOTE_WORKSPACES = 6;

/** How far back "in front right now" looks. */
const FOREGROUND_LOOKBACK_MS = 15 * MINUTE_MS;

/** Today so far, as plain data: it crosses threads as a copy. */
export interface NoteDay extends ColouredDay {
  readonly repos?: readonly RepoInfo[];
}

export interface NoteWorkspaces {
  /** The most used first. */
  readonly workspaces: readonly NoteWorkspace[];
  /** Key of the one in front. */
  readonly foreground: string | null;
}

/** The work contexts that a note can be filed under, in the colours of the day view. */
export function noteWorkspaces(day: NoteDay): NoteWorkspaces {
  const { segments, colourInput } = buildDayWorkspaceColumns(day, buildContextCatalog(day));
  const { resolver, windowContexts, work, freeColours } = shareDayColours(colourInput);
  const catalogKey = (key: string) => resolver.forWindowContext(key) ?? key;

  const pills = new Map<string, NoteWorkspace>();
  for (const entry of windowContexts.entries) {
    const key = catalogKey(entry.key);
    // Some meetings have endless titles, and a save refuses a key that is too long.
    if (!NOTE_CONTEXT_KINDS.includes(entry.kind) || !validateNoteWorkspace(key).ok) continue;
    const minutes = entry.durationMs / MINUTE_MS;
    const known = pills.get(key);
    const colour = work.colorIndexByKey.get(key) ?? windowContexts.colorIndexByKey.get(entry.key);
    pills.set(key, {
      key,
      label: resolver.labelOf(key) || entry.label,
      colour: toNoteColour(resolveColourIndex(colour, freeColours)),
      ...known,
      minutes: minutes + (known?.minutes ?? 0),
    });
  }

  const sorted = [...pills.values()]
    .map((pill) => ({ ...pill, minutes: Math.round(pill.minutes) }))
    .sort((a, b) => b.minutes - a.minutes || collator().compare(a.label, b.label));
  const offered = sorted.slice(0, MAX_NOTE_WORKSPACES);
  const keyInFront = foregroundKey(segments, day.nowMs);
  const inFront = sorted.find(({ key }) => keyInFront !== null && key === catalogKey(keyInFront));
  // However little time it had so far.
  if (inFront && !offered.includes(inFront)) offered.splice(-1, 1, inFront);
  return { workspaces: offered, foreground: inFront?.key ?? null };
}

/** The last context in front that a note can be filed under, unless that is too long ago. */
function foregroundKey(segments: readonly ContextSegment[], nowMs: number): string | null {
  for (const { endMs, context } of segments.toSorted((a, b) => b.beginMs - a.beginMs)) {
    if ((endMs ?? nowMs) < nowMs - FOREGROUND_LOOKBACK_MS) return null;
    if (NOTE_CONTEXT_KINDS.includes(context.kind)) return context.key;
  }
  return null;
}

function toNoteColour({ slot, light, dark }: ResolvedColour): NoteColour {
  return slot === null ? { hex: light, darkHex: dark } : { slot };
}
