import { AGENT_TRACK_IDS } from '../../../../shared/agents/tracks.js';
import type { UiSignal } from '../../../../shared/bridge/day.js';
import { createPathMatcher } from '../../../../shared/colours/pathMatcher.js';
import { isRemoteSource, sourceField, sourceIdOf, withSourceField } from '../../../../shared/day/daySources.js';
import { timeToY } from '../../../../shared/day/timeline.js';
import { formatClock, formatCompactCount, formatCount, formatCounted } from '../../../../shared/i18n/formatters.js';
import { contextDisplayLabel, t } from '../../../../shared/i18n/texts.js';
import type { LegendModel } from '../../../shared/dayModel.js';
import { el, px } from '../../../shared/elements.js';
import {
  commitFolderPaths,
  commitFoldersText,
  commitSize,
  commitSizeText,
  GIT_EVENT_LABELS,
  gitEventFields,
  isGitEventKind,
  pathsOverlap,
} from '../../../shared/gitMarks.js';
import { readString } from '../../../shared/readString.js';
import { attachTooltip } from '../../../shared/tooltip.js';
import { GIT_NEUTRAL_COLOUR } from '../constants.js';
import type { DayViewHost } from '../contract.js';
import { byType, dataFields, type TooltipField, windowColour } from '../helpers.js';
import { gitEventIcon } from '../icons.js';
import { markSources } from './bars.js';
import { drawSum } from './subHead.js';
import type { Track, TrackDraw } from './track.js';

/** Data that the tooltip names in lines of its own. */
const COMMIT_SUMMARY_FIELDS: ReadonlySet<string> = new Set(['Changes', 'insertions', 'deletions', 'folders']);
const EVENT_SUMMARY_FIELDS: ReadonlySet<string> = new Set(['kind', 'ref', 'detail']);

/** The day's commits, branch switches and other events of git as points in the colour of their work context. */
export function gitTrack(view: DayViewHost): Track {
  return {
    drawHead(head, { day }) {
      const [commits = 0, checkouts = 0, events = 0] = countsOf(day.signals);
      const text = t({
        de: `${formatCounted(commits, 'Commit', 'Commits')}, ${formatCount(checkouts)} Branchwechsel und ${formatCounted(events, 'weiteres Git-Ereignis', 'weitere Git-Ereignisse')} (Merge, Pull, Rebase, Reset, Cherry-Pick, Stash, Push) an diesem Tag`,
        en: `${formatCounted(commits, 'commit', 'commits')}, ${formatCounted(checkouts, 'branch switch', 'branch switches')} and ${formatCounted(events, 'other Git event', 'other Git events')} (merge, pull, rebase, reset, cherry-pick, stash, push) on this day`,
      });
      drawSum(head, formatCompactCount(commits), text);
    },

    draw(column, draw) {
      const { drawn } = view;
      // The column has no legend of its own and follows the workspaces of the agents.
      for (const lane of AGENT_TRACK_IDS) {
        drawn.filterFollowers.push({ lane, element: column, attribute: 'claudeKey' });
      }
      const marks = buildMarks(draw);
      for (const { element, signal, folderPaths } of marks) {
        drawn.snapSpans.push({ beginMs: signal.beginMs, endMs: null });
        if (folderPaths.length > 0) linkCommitFolders(element, folderPaths, view.panel);
        column.append(element);
      }
      Object.assign(draw.counters, {
        git: marks.length,
        gitKontext: marks.filter(({ contextKey }) => contextKey !== null).length,
        gitRemote: marks.filter(({ signal }) => isRemoteSource(sourceIdOf(signal))).length,
        gitEvents: marks.filter(({ signal }) => signal.type === 'git.event').length,
        gitLinkable: marks.filter(({ folderPaths }) => folderPaths.length > 0).length,
      });
    },

    expected: ({ day }) => countsOf(day.signals).reduce((sum, count) => sum + count, 0),
  };
}

function countsOf(signals: readonly UiSignal[]): number[] {
  return ['git.commit', 'git.checkout', 'git.event'].map((type) => byType(signals, type).length);
}

interface GitMark {
  readonly element: HTMLElement;
  readonly signal: UiSignal;
  readonly contextKey: string | null;
  /** Of a commit: what its bars in the Dateien track are found by. */
  readonly folderPaths: readonly string[];
}

/** What a mark says of its own row. */
interface MarkText {
  readonly title: string;
  readonly fields: () => TooltipField[];
}

function buildMarks(draw: TrackDraw): GitMark[] {
  const { day, view, model } = draw;
  const { resolver, work, sessions, daySources } = model.legend;
  const workspaceOf = createPathMatcher(
    sessions.entries.map(({ key, path, sessionCount }) => ({ key, paths: [path], weight: sessionCount })),
  );

  const buildMark = (signal: UiSignal, element: HTMLElement, text: MarkText, folderPaths: readonly string[] = []) => {
    const workTree = readString(signal.data, 'ArtifactUri');
    const contextKey = resolver.forPath(workTree);
    const colour = contextKey === null ? undefined : work.colorIndexByKey.get(contextKey);
    const workspaceKey = workspaceOf(workTree, { containing: true });
    const sourceId = sourceIdOf(signal);
    element.style.top = px(timeToY(signal.beginMs, day.fromMs, view));
    element.style.setProperty('--c', colour === undefined ? GIT_NEUTRAL_COLOUR : windowColour(colour));
    markSources(element, [sourceId]);
    if (contextKey !== null) element.dataset['legendKey'] = contextKey;
    if (workspaceKey !== null) element.dataset['claudeKey'] = workspaceKey;
    element.tabIndex = 0;
    attachTooltip(element, () =>
      withSourceField(
        {
          title: text.title,
          range: formatClock(signal.beginMs),
          fields: [...placeFields(model.legend, contextKey, workspaceKey), ...text.fields()],
        },
        sourceField(daySources, sourceId),
      ),
    );
    return { element, signal, contextKey, folderPaths };
  };

  return [
    ...byType(day.signals, 'git.commit').map((signal) => {
      const element = el('div', `mark commit is-${commitSize(signal.data)}`);
      const text = { title: 'Commit', fields: () => commitFields(signal) };
      return buildMark(signal, element, text, commitFolderPaths(signal.data));
    }),
    ...byType(day.signals, 'git.checkout').map((signal) => {
      const text = { title: t({ de: 'Branchwechsel', en: 'Branch switch' }), fields: () => dataFields(signal) };
      return buildMark(signal, el('div', 'mark'), text);
    }),
    ...byType(day.signals, 'git.event').flatMap((signal) => {
      const { kind } = signal.data;
      if (!isGitEventKind(kind)) return [];
      const element = el('div', `mark git-event is-${kind}`);
      element.ariaLabel = GIT_EVENT_LABELS[kind];
      element.append(gitEventIcon(kind));
      const fields = () => [...gitEventFields(signal.data), ...otherFields(signal, EVENT_SUMMARY_FIELDS)];
      return [buildMark(signal, element, { title: GIT_EVENT_LABELS[kind], fields })];
    }),
  ];
}

function placeFields(
  { resolver, sessions }: LegendModel,
  contextKey: string | null,
  workspaceKey: string | null,
): TooltipField[] {
  const fields: TooltipField[] = [];
  if (contextKey !== null) {
    const label = contextDisplayLabel(contextKey, resolver.labelOf(contextKey) || contextKey);
    fields.push([t({ de: 'Kontext', en: 'Context' }), label]);
  }
  if (workspaceKey !== null) {
    const label = sessions.entries.find(({ key }) => key === workspaceKey)?.label || workspaceKey;
    fields.push([t({ de: 'Agent-Arbeitsbereich', en: 'Agent workspace' }), label]);
  }
  return fields;
}

function commitFields(signal: UiSignal): TooltipField[] {
  const size = commitSizeText(signal.data);
  const folders = commitFoldersText(signal.data);
  const fields: TooltipField[] = [];
  if (size !== null) fields.push([t({ de: 'Umfang', en: 'Size' }), size]);
  if (folders !== null) fields.push([t({ de: 'Ordner', en: 'Folders' }), folders]);
  return [...fields, ...otherFields(signal, COMMIT_SUMMARY_FIELDS)];
}

function otherFields(signal: UiSignal, named: ReadonlySet<string>): TooltipField[] {
  return dataFields(signal).filter(([key]) => !named.has(key));
}

/** Rings the bars of the folders that a commit changed while the commit is pointed at or focused. */
function linkCommitFolders(mark: HTMLElement, folderPaths: readonly string[], panel: HTMLElement): void {
  const light = (isLit: (barPath: string) => boolean) => {
    // The Dateien track draws after this one.
    for (const bar of panel.querySelectorAll<HTMLElement>('.tl-col.is-dateien [data-path]')) {
      bar.classList.toggle('is-git-linked', isLit(bar.dataset['path'] ?? ''));
    }
  };
  const on = () => light((barPath) => folderPaths.some((folder) => pathsOverlap(barPath, folder)));
  const off = () => light(() => false);
  mark.addEventListener('mouseenter', on);
  mark.addEventListener('focus', on);
  mark.addEventListener('mouseleave', off);
  mark.addEventListener('blur', off);
}
