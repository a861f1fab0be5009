import { type AttrSignal, textField } from '../attribution/attrSignal.js';
import { isGitRow } from '../attribution/repositories.js';
import type { WorkContext } from '../attribution/workContext.js';
import { type SharedDayColours, shareDayColours } from './contextColours.js';
import { buildDayWorkspaceColumns, type ColouredDay } from './dayWorkspaceColumns.js';
import { resolveColourIndex } from './palette.js';
import { colourPathKey } from './pathMatcher.js';

/**
 * What a served colour belongs to. `claude-project` names the workspace of any agent's session: clients read that kind
 * since the time when there was one agent.
 */
export type ServedColourKind = 'context' | 'window-context' | 'claude-project' | 'git-work-tree' | 'folder';

/** One colour of a day as the API serves it: as values, so that a client needs no palette. */
export interface ServedColourEntry {
  readonly kind: ServedColourKind;
  /** What a client matches. */
  readonly key: string;
  readonly path?: string;
  /** The context whose colour this entry repeats. */
  readonly contextKey?: string;
  /** Null for a free colour and for the neutral grey. */
  readonly slot: number | null;
  readonly light: string;
  readonly dark: string;
  readonly inkLight: string;
  readonly inkDark: string;
  /** Whether the user pinned the entry's context. */
  readonly pinned: boolean;
  /** The entry has no colour and shows the neutral grey. */
  readonly neutral?: true;
}

/** The colours that the day view draws a day with, for a client that has none of its knowledge. */
export function computeServedDayColours(
  day: ColouredDay,
  work: { readonly contexts: readonly WorkContext[] },
): ServedColourEntry[] {
  return servedDayColours(shareDayColours(buildDayWorkspaceColumns(day, work).colourInput), day);
}

export function servedDayColours(
  shared: SharedDayColours,
  day: { readonly signals: readonly AttrSignal[] },
): ServedColourEntry[] {
  const { work, windowContexts, sessions, files, resolver, contextBySessionWorkspace, contextByFolder } = shared;
  const entry = (
    kind: ServedColourKind,
    key: string,
    colorIndex: number | null,
    contextKey: string | null,
    path = '',
  ): ServedColourEntry => {
    const { slot, light, dark, inkLight, inkDark, neutral } = resolveColourIndex(colorIndex, shared.freeColours);
    const pinnedKey = kind === 'context' ? key : contextKey;
    return {
      kind,
      key,
      ...(path !== '' && { path }),
      ...(contextKey !== null && !neutral && { contextKey }),
      slot,
      light,
      dark,
      inkLight,
      inkDark,
      pinned: !neutral && pinnedKey !== null && shared.pinnedContexts.has(pinnedKey),
      ...(neutral && { neutral }),
    };
  };

  return [
    ...[...work.colorIndexByKey].map(([key, colorIndex]) => entry('context', key, colorIndex, null)),
    ...windowContexts.entries
      .filter(({ key }) => !work.colorIndexByKey.has(key))
      .map(({ key, colorIndex }) => entry('window-context', key, colorIndex, resolver.forWindowContext(key))),
    ...sessions.entries.map(({ key, colorIndex, path }) =>
      entry('claude-project', key, colorIndex, contextBySessionWorkspace.get(key) ?? null, path),
    ),
    ...distinctWorkTrees(day.signals).map((workTree) => {
      const contextKey = resolver.forPath(workTree);
      const colorIndex = contextKey === null ? null : (work.colorIndexByKey.get(contextKey) ?? null);
      return entry('git-work-tree', workTree, colorIndex, contextKey, workTree);
    }),
    ...files.legend.entries.map(({ key, colorIndex, fullPath }) =>
      entry('folder', key, colorIndex, contextByFolder.get(key) ?? null, fullPath),
    ),
  ];
}

/** The work trees of the day's git rows, each as its first row writes it. */
function distinctWorkTrees(signals: readonly AttrSignal[]): string[] {
  const workTrees = new Map<string, string>();
  for (const signal of signals.filter(isGitRow)) {
    const workTree = textField(signal, 'ArtifactUri');
    const key = colourPathKey(workTree);
    if (key !== '' && !workTrees.has(key)) workTrees.set(key, workTree);
  }
  return [...workTrees.values()];
}
