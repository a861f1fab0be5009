import { compareUnits } from '../day/compareText.js';
import { collator } from '../i18n/texts.js';
import type { RepoInfo } from '../model/repo.js';
import { type Absent, type AttrSession, type AttrSignal, isRedacted, textField } from './attrSignal.js';
import { isCarrier } from './carriers.js';
import { ContextCandidates, contextNames, MIN_ALIAS_LENGTH } from './contextCandidates.js';
import { indexKnownWorkspaces, matchKnownWorkspace } from './knownWorkspaces.js';
import { meetingSpansForDay, micSpans } from './meetings.js';
import { lastPathSegment } from './paths.js';
import { remembered } from './remembered.js';
import { findRepositories } from './repositories.js';
import { RootOwners } from './rootOwners.js';
import { deriveContext } from './windowContext.js';
import { workspaceNameFromTitle } from './windowTitles.js';
import { KIND_ORDER, REPO_KEY_PREFIX, WORKSPACE_KEY_PREFIX, type WorkContext } from './workContext.js';

export interface ContextCatalogInput {
  readonly signals: readonly (AttrSignal | Absent)[];
  readonly sessions: readonly (AttrSession | Absent)[];
  /** The repositories that the git collectors know. */
  readonly repos?: readonly (RepoInfo | Absent)[];
}

/** What the time of a range could be booked on. Both lookups remember their answers. */
export interface ContextCatalog {
  readonly contexts: readonly WorkContext[];
  readonly byKey: ReadonlyMap<string, WorkContext>;
  /** The key of the context that a window title names; empty for none. */
  keyForTitle(title: string): string;
  /** The key of the context whose root holds the path; empty for none. */
  keyForPath(path: string | Absent): string;
}

interface ForegroundApp {
  readonly processName: string;
  readonly windowTitle: string;
  readonly fileName: string;
}

/**
 * Collects the work contexts of a range. Workspaces come from what really knows them: repositories, the folders of agent
 * sessions, the titles of IDEs. The window in front is mostly a browser, a terminal or an agent's application; such a
 * carrier never becomes a context, unless its title names a known one.
 */
export function buildContextCatalog({ signals, sessions, repos = [] }: ContextCatalogInput): ContextCatalog {
  const candidates = new ContextCandidates();
  addRepositories(candidates, signals, repos);
  addSessionFolders(candidates, sessions);
  // Before any name is compared: between contexts of one name, the evidence decides.
  markChangedRoots(candidates, signals);
  const windows = distinctWindows(signals);
  addIdeWorkspaces(candidates, windows);
  addRemainingWindows(candidates, windows);
  addMicrophoneMeetings(candidates, signals);
  return toCatalog(candidates.toContexts());
}

function addRepositories(
  candidates: ContextCandidates,
  signals: readonly (AttrSignal | Absent)[],
  repos: readonly (RepoInfo | Absent)[],
): void {
  for (const { foldKey, name, workTrees, touched } of findRepositories(signals, repos)) {
    const key = REPO_KEY_PREFIX + foldKey;
    candidates.ensure(key, name, 'workspace', touched);
    for (const workTree of workTrees) {
      candidates.addRoot(key, workTree);
      candidates.addAlias(key, lastPathSegment(workTree));
    }
  }
}

/** A session inside a known root belongs there; any other folder is a workspace of its own. */
function addSessionFolders(candidates: ContextCandidates, sessions: readonly (AttrSession | Absent)[]): void {
  for (const session of sessions) {
    const folder = session?.project?.trim();
    if (!folder) continue;
    const name = lastPathSegment(folder) || folder;
    const key = candidates.ownerOf(folder) ?? WORKSPACE_KEY_PREFIX + name.toLowerCase();
    candidates.ensure(key, name, 'workspace');
    candidates.addRoot(key, folder);
    candidates.addAlias(key, name);
  }
}

/** File changes and agent blocks make no context, but they speak for the one whose root holds them. */
function markChangedRoots(candidates: ContextCandidates, signals: readonly (AttrSignal | Absent)[]): void {
  const paths = new Set<string>();
  for (const signal of signals) {
    if (signal?.type === 'file.changed') paths.add(textField(signal, 'FilePath'));
    else if (signal?.type === 'agent.block') paths.add(textField(signal, 'project'));
  }
  for (const path of paths) {
    const key = candidates.ownerOf(path);
    if (key !== undefined) candidates.markEvidence(key);
  }
}

/** A window stays in front for many rows and says the same each time. */
function distinctWindows(signals: readonly (AttrSignal | Absent)[]): ForegroundApp[] {
  const windows = new Map<string, ForegroundApp>();
  for (const signal of signals) {
    if (signal?.type !== 'window.active' || isRedacted(signal)) continue;
    const processName = textField(signal, 'ProcessName');
    const windowTitle = textField(signal, 'WindowTitle');
    const fileName = textField(signal, 'FileName');
    const identity = `${processName}\0${fileName}\0${windowTitle}`;
    if (!windows.has(identity)) windows.set(identity, { processName, windowTitle, fileName });
  }
  return [...windows.values()];
}

/** A solution or folder that an IDE names joins the context of that name or becomes one. */
function addIdeWorkspaces(candidates: ContextCandidates, windows: readonly ForegroundApp[]): void {
  const names = windows.map(({ processName, windowTitle, fileName }) =>
    workspaceNameFromTitle(processName, windowTitle, fileName),
  );
  for (const name of new Set(names)) {
    if (name.length < MIN_ALIAS_LENGTH) continue;
    const key = candidates.named(name) ?? WORKSPACE_KEY_PREFIX + name.toLowerCase();
    candidates.ensure(key, name, 'workspace');
    candidates.addAlias(key, name);
  }
}

/** Meetings, e-mail and the applications that speak for themselves. */
function addRemainingWindows(candidates: ContextCandidates, windows: readonly ForegroundApp[]): void {
  const names = indexKnownWorkspaces(contextNames(candidates.toContexts()));
  for (const window of windows) {
    const named = matchKnownWorkspace(window.windowTitle, names);
    if (named !== null) {
      candidates.markEvidence(named.key);
      continue;
    }
    if (isCarrier(window)) continue;
    const { fileName } = window;
    const { key, label, kind } = deriveContext(window.processName, window.windowTitle, [], { fileName });
    if (kind === 'web') continue;
    candidates.ensure(key, label, kind);
    if (kind === 'workspace') candidates.addAlias(key, label);
  }
}

/** A call leaves no other trace than the microphone's. */
function addMicrophoneMeetings(candidates: ContextCandidates, signals: readonly (AttrSignal | Absent)[]): void {
  const input = { signals, fromMs: Number.NEGATIVE_INFINITY, toMs: Number.POSITIVE_INFINITY };
  for (const { meeting } of micSpans(input)) {
    if (meeting !== null) candidates.ensure(meeting.key, meeting.label, 'meeting');
  }
  // A call of several captures can carry a title that no single one of them saw long enough.
  for (const { key, label } of meetingSpansForDay(input)) candidates.ensure(key, label, 'meeting');
}

function toCatalog(unsorted: readonly WorkContext[]): ContextCatalog {
  const labels = collator();
  const contexts = [...unsorted].sort(
    (a, b) => KIND_ORDER[a.kind] - KIND_ORDER[b.kind] || labels.compare(a.label, b.label) || compareUnits(a.key, b.key),
  );
  const names = indexKnownWorkspaces(contextNames(contexts));
  const owners = new RootOwners<string>();
  for (const { key, roots } of contexts) {
    for (const root of roots) owners.add(root, key);
  }
  return {
    contexts,
    byKey: new Map(contexts.map((context) => [context.key, context])),
    // A range asks for the same few hundred texts thousands of times.
    keyForTitle: remembered((title) => matchKnownWorkspace(title, names)?.key ?? ''),
    keyForPath: remembered((path) => owners.ownerOf(path ?? '') ?? ''),
  };
}
