import { agentWindows, agentWorkspaceForSpan } from '../attribution/agentWindows.js';
import { agentWorkspaceName } from '../attribution/agentWorkspace.js';
import { appFamily } from '../attribution/appFamily.js';
import { type AttrSession, type AttrSignal, isRedacted, textField } from '../attribution/attrSignal.js';
import { indexKnownWorkspaces, type KnownWorkspace } from '../attribution/knownWorkspaces.js';
import { type MeetingSpan, meetingSpansForDay } from '../attribution/meetings.js';
import { lastPathSegment } from '../attribution/paths.js';
import { deriveContext } from '../attribution/windowContext.js';
import { workspaceNameFromTitle } from '../attribution/windowTitles.js';
import type { WorkContext } from '../attribution/workContext.js';
import {
  buildContextBlocks,
  buildContextLegend,
  type ContextBlock,
  type ContextSegment,
  REDACTED_APP_KEY,
} from '../day/contextBlocks.js';
import { type DaySource, daySources, type SourcedDay, sourceLabel } from '../day/daySources.js';
import { buildFileForest, type FileForest, type RemoteFolders, type TrackedFolder } from '../day/fileForest.js';
import { buildFirstColumn, type FirstColumn } from '../day/firstColumn.js';
import { buildContextCatalogLegend, buildSessionLegend } from '../day/legend.js';
import { t } from '../i18n/texts.js';
import type { ColourPins, DayColourInput } from './contextColours.js';

/** The shortest workspace name that may be looked for in a window title: shorter ones match by accident. */
export const MIN_KNOWN_NAME_LENGTH = 3;

/** A day as far as its colours depend on it. The window's day answer satisfies it. */
export interface ColouredDay<Signal extends AttrSignal = AttrSignal> extends Pick<SourcedDay, 'sources'> {
  /** The local midnight of the day, and the next one. */
  readonly fromMs: number;
  readonly toMs: number;
  /** The main process's clock: it alone can say how long a running call has lasted. */
  readonly nowMs: number;
  readonly signals: readonly (Signal & { readonly source?: string })[];
  readonly sessions: readonly (AttrSession & { readonly source?: string })[];
  readonly includeFolders?: readonly TrackedFolder[];
  readonly remoteFolders?: readonly RemoteFolders[];
  readonly colours?: { readonly byContext: ColourPins };
}

/** The columns of the day view that show which workspace something belonged to. */
export interface DayWorkspaceColumns<Signal extends AttrSignal = AttrSignal> {
  /** The foreground rows, in the day's order. */
  readonly windowSignals: readonly Signal[];
  /** One per foreground row. */
  readonly segments: readonly ContextSegment[];
  readonly blocks: readonly ContextBlock[];
  readonly machines: readonly DaySource[];
  readonly fileForest: FileForest;
  readonly files: FirstColumn;
  readonly meetings: readonly MeetingSpan[];
  readonly colourInput: DayColourInput;
}

/** The window and the API build a day with this same function, so both come to the same colours. */
export function buildDayWorkspaceColumns<Signal extends AttrSignal>(
  day: ColouredDay<Signal>,
  work: { readonly contexts: readonly WorkContext[] },
): DayWorkspaceColumns<Signal> {
  const { fromMs, toMs, nowMs, signals, sessions } = day;
  const windowSignals = signals.filter(({ type }) => type === 'window.active');
  const segments = contextSegments(windowSignals, day);
  const blocks = buildContextBlocks(segments, { dayStartMs: fromMs, fromMs, toMs });
  const machines = daySources(day);
  const fileForest = buildFileForest(
    signals.filter(({ type }) => type === 'file.changed'),
    day.includeFolders ?? [],
    (id) => sourceLabel(machines, id),
    day.remoteFolders,
  );
  // Every tracked folder is a row of the sidebar, so every one gets a colour as far as the palette goes.
  const files = buildFirstColumn(fileForest, { maxLegendEntries: Number.MAX_SAFE_INTEGER });
  const meetings = meetingSpansForDay({ signals, fromMs, toMs, nowMs });
  return {
    windowSignals,
    segments,
    blocks,
    machines,
    fileForest,
    files,
    meetings,
    colourInput: {
      contexts: work.contexts,
      work: buildContextCatalogLegend(work.contexts),
      windowContexts: buildContextLegend(blocks),
      sessions: buildSessionLegend(sessions),
      files,
      extraContextKeys: meetings.map(({ key }) => key),
      gitWorkTrees: ['git.commit', 'git.checkout', 'git.event'].flatMap((type) => workTreesOf(signals, type)),
      pins: day.colours?.byContext ?? {},
    },
  };
}

function contextSegments(windowSignals: readonly AttrSignal[], day: ColouredDay): ContextSegment[] {
  // A solution that an IDE named in the morning is what makes a browser tab of the afternoon the same context.
  const known = indexKnownWorkspaces(collectKnownNames(windowSignals, day));
  const agents = agentWindows(day.sessions);
  return windowSignals.map((signal) => {
    const { beginMs, endMs } = signal;
    const redacted = isRedacted(signal);
    const processName = textField(signal, 'ProcessName');
    const fileName = textField(signal, 'FileName');
    const title = redacted ? '' : textField(signal, 'WindowTitle');
    const agentWorkspace =
      appFamily(processName, fileName) === 'agent' ? agentWorkspaceForSpan(beginMs, endMs ?? beginMs, agents) : '';
    return {
      beginMs,
      endMs,
      context: deriveContext(processName, title, known, { redacted, fileName, agentWorkspace }),
      appKey: redacted ? REDACTED_APP_KEY : processName,
      appLabel: redacted ? t({ de: 'geschwärzt', en: 'redacted' }) : processName,
      title,
    };
  });
}

/** The workspace names of the day: of its agent sessions, its repositories and the titles of its IDEs. */
function collectKnownNames(windowSignals: readonly AttrSignal[], { sessions, signals }: ColouredDay): KnownWorkspace[] {
  const names = [
    ...sessions.map(({ project }) => agentWorkspaceName(project)),
    ...workTreesOf(signals, 'git.commit').map(lastPathSegment),
    ...workTreesOf(signals, 'git.checkout').map(lastPathSegment),
    ...windowSignals
      .filter((signal) => !isRedacted(signal))
      .map((signal) =>
        workspaceNameFromTitle(
          textField(signal, 'ProcessName'),
          textField(signal, 'WindowTitle'),
          textField(signal, 'FileName'),
        ),
      ),
  ];
  return [...new Set(names)].filter((name) => name.trim().length >= MIN_KNOWN_NAME_LENGTH).map((name) => ({ name }));
}

function workTreesOf(signals: readonly AttrSignal[], type: string): string[] {
  return signals.filter((signal) => signal.type === type).map((signal) => textField(signal, 'ArtifactUri'));
}
