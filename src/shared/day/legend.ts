import { agentWorkspaceName, agentWorkspacePath } from '../attribution/agentWorkspace.js';
import { type Absent, type AttrSession, type AttrSignal, isRedacted } from '../attribution/attrSignal.js';
import type { WorkContext, WorkContextKind } from '../attribution/workContext.js';
import { compareText } from './compareText.js';
import { colorIndexForKey, WINDOW_COLOR_COUNT } from './timeline.js';

/** How many applications the window legend names before the others collapse into one entry. */
export const MAX_WINDOW_LEGEND_ENTRIES = 10;

export interface WindowLegend {
  /** Longest first. */
  readonly entries: readonly {
    readonly key: string;
    readonly label: string;
    readonly colorIndex: number;
    readonly durationMs: number;
  }[];
  /** The applications beyond the cap. */
  readonly rest: readonly { readonly label: string; readonly durationMs: number }[];
  /** The colour of every application, those of `rest` included. Bars take theirs from here. */
  readonly colorIndexByKey: ReadonlyMap<string, number>;
  readonly hasRedacted: boolean;
}

export interface SessionLegend {
  /** One per workspace, in the order of its first session. */
  readonly entries: readonly {
    readonly key: string;
    readonly label: string;
    readonly path: string;
    readonly sessionCount: number;
    readonly colorIndex: number;
  }[];
  /** By session id. */
  readonly colorIndexByKey: ReadonlyMap<string, number>;
  /** The workspace key of every session, by session id. */
  readonly legendKeyBySessionId: ReadonlyMap<string, string>;
}

/** The work contexts of a day with their colours. */
export interface ContextLegend {
  readonly entries: readonly ContextLegendEntry[];
  readonly colorIndexByKey: ReadonlyMap<string, number>;
}

export interface ContextLegendEntry {
  readonly key: string;
  readonly label: string;
  /** `web` stands for the browser, a context of foreground windows only. */
  readonly kind: WorkContextKind | 'web';
  readonly durationMs: number;
  readonly colorIndex: number;
}

type LegendSession = Pick<AttrSession, 'id' | 'project' | 'title'>;

/**
 * Gives every key a colour of its own while the palette lasts. The keys come in priority order: the most important one
 * keeps the colour it has on every other day, a later one that wants the same moves on to the next free one.
 *
 * @param reserved colours that are taken before the first key
 */
export function assignDistinctColorIndexes(
  keysByPriority: Iterable<string>,
  preferred: (key: string) => number,
  paletteSize: number = WINDOW_COLOR_COUNT,
  reserved: Iterable<number> = [],
): Map<string, number> {
  const size = Number.isFinite(paletteSize) ? Math.max(1, Math.floor(paletteSize)) : WINDOW_COLOR_COUNT;
  const colorIndexByKey = new Map<string, number>();
  const taken = new Set(reserved);
  for (const key of keysByPriority) {
    if (colorIndexByKey.has(key)) continue;
    let index = insidePalette(preferred(key), size);
    if (taken.size < size) {
      while (taken.has(index)) index = (index + 1) % size;
      taken.add(index);
    }
    colorIndexByKey.set(key, index);
  }
  return colorIndexByKey;
}

/** The key that a window bar and its legend entry share: the process name exactly as recorded. */
export function windowLegendKey(processName: unknown): string {
  return typeof processName === 'string' ? processName : '';
}

export function windowColorIndex(processName: string): number {
  return colorIndexForKey(processName);
}

/** What groups agent lanes: the workspace, or the session itself when it has no folder. */
export function sessionWorkspaceKey(session: Pick<AttrSession, 'id' | 'project'>): string {
  return agentWorkspacePath(session.project) || session.id;
}

export function sessionLegendLabel(session: LegendSession): string {
  return agentWorkspaceName(session.project) || session.title || session.id;
}

/** The applications of the day by their foreground time inside it. Redacted windows only set the flag. */
export function buildWindowLegend(
  signals: readonly (AttrSignal | Absent)[],
  dayFromMs: number,
  dayToMs: number,
  maxEntries: number = MAX_WINDOW_LEGEND_ENTRIES,
): WindowLegend {
  const durationByKey = new Map<string, number>();
  let hasRedacted = false;
  for (const signal of signals) {
    if (signal?.type !== 'window.active') continue;
    if (isRedacted(signal)) {
      hasRedacted = true;
      continue;
    }
    const key = windowLegendKey((signal.data as { ProcessName?: unknown } | Absent)?.ProcessName);
    if (key === '') continue;
    durationByKey.set(key, (durationByKey.get(key) ?? 0) + durationInside(signal, dayFromMs, dayToMs));
  }

  const apps = [...durationByKey].sort((a, b) => b[1] - a[1] || compareText(a[0], b[0]));
  const cap = Number.isFinite(maxEntries) ? Math.max(0, Math.floor(maxEntries)) : MAX_WINDOW_LEGEND_ENTRIES;
  const listed = apps.slice(0, cap);
  const rest = apps.slice(cap);
  const colorIndexByKey = assignDistinctColorIndexes(
    listed.map(([key]) => key),
    windowColorIndex,
  );
  for (const [key] of rest) colorIndexByKey.set(key, windowColorIndex(key));
  return {
    entries: listed.map(([key, durationMs]) => ({
      key,
      label: key,
      colorIndex: colorIndexByKey.get(key) ?? windowColorIndex(key),
      durationMs,
    })),
    rest: rest.map(([label, durationMs]) => ({ label, durationMs })),
    colorIndexByKey,
    hasRedacted,
  };
}

/** The workspaces of the agent lanes: several sessions of one workspace are several lanes in one colour. */
export function buildSessionLegend(sessions: readonly (LegendSession | Absent)[]): SessionLegend {
  const workspaces = new Map<string, { first: LegendSession; sessionCount: number }>();
  const legendKeyBySessionId = new Map<string, string>();
  for (const session of sessions) {
    if (!session) continue;
    const key = sessionWorkspaceKey(session);
    const workspace = workspaces.get(key);
    if (workspace) workspace.sessionCount += 1;
    else workspaces.set(key, { first: session, sessionCount: 1 });
    legendKeyBySessionId.set(session.id, key);
  }

  const colorIndexByWorkspace = assignDistinctColorIndexes(workspaces.keys(), colorIndexForKey);
  const colorOf = (key: string) => colorIndexByWorkspace.get(key) ?? colorIndexForKey(key);
  return {
    entries: [...workspaces].map(([key, { first, sessionCount }]) => ({
      key,
      label: sessionLegendLabel(first),
      path: agentWorkspacePath(first.project),
      sessionCount,
      colorIndex: colorOf(key),
    })),
    colorIndexByKey: new Map([...legendKeyBySessionId].map(([id, key]) => [id, colorOf(key)])),
    legendKeyBySessionId,
  };
}

/**
 * The contexts of the day's catalog that something of the day spoke for. An idle repository takes no colour: a dozen of
 * them would leave none for the work that was really in front.
 */
export function buildContextCatalogLegend(contexts: readonly WorkContext[]): ContextLegend {
  const contextByKey = new Map<string, WorkContext>();
  for (const context of contexts) {
    if (context.evidence && !contextByKey.has(context.key)) contextByKey.set(context.key, context);
  }
  return colourContexts(
    [...contextByKey.values()].map(({ key, label, kind }) => ({ key, label, kind, durationMs: 0 })),
  );
}

/** The legend of contexts that come in priority order, each key once. */
export function colourContexts(contexts: readonly Omit<ContextLegendEntry, 'colorIndex'>[]): ContextLegend {
  const colorIndexByKey = assignDistinctColorIndexes(
    contexts.map(({ key }) => key),
    colorIndexForKey,
  );
  return {
    entries: contexts.map((context) => ({
      ...context,
      colorIndex: colorIndexByKey.get(context.key) ?? colorIndexForKey(context.key),
    })),
    colorIndexByKey,
  };
}

function insidePalette(index: number, size: number): number {
  if (!Number.isFinite(index)) return 0;
  return ((Math.floor(index) % size) + size) % size;
}

function durationInside(signal: AttrSignal, fromMs: number, toMs: number): number {
  if (signal.endMs === null || !Number.isFinite(signal.beginMs) || !Number.isFinite(signal.endMs)) return 0;
  const begin = Number.isFinite(fromMs) ? Math.max(signal.beginMs, fromMs) : signal.beginMs;
  const end = Number.isFinite(toMs) ? Math.min(signal.endMs, toMs) : signal.endMs;
  return Math.max(0, end - begin);
}
