import type { UiSignal } from '../../../../../shared/bridge/day.js';
import { type BurstTree, buildBurstTree, burstRootLabel } from '../../../../../shared/day/burstTree.js';
import { isRemoteSource, sourceIdOf, sourceLabel } from '../../../../../shared/day/daySources.js';
import { buildFileForest, type FileForest } from '../../../../../shared/day/fileForest.js';
import { readFilePath } from '../../../../../shared/day/filePlacement.js';
import type { FolderNode } from '../../../../../shared/day/folderNode.js';
import { formatCount } from '../../../../../shared/i18n/formatters.js';
import { t } from '../../../../../shared/i18n/texts.js';
import { append, el } from '../../../../shared/elements.js';
import {
  BURSTS_BOX_ROWS,
  buildFilesTree,
  entryFullPath,
  FILES_BOX_ROWS,
  type FilesTree,
  rowsInSelection,
} from '../../../../shared/folderPanel.js';
import { selectionKey } from '../../../../shared/highlightRanges.js';
import { type PanelBand, summaryLine } from '../../../../shared/panelBand.js';
import { attachHint } from '../../../../shared/tooltip.js';
import { byType, changesText, OUTSIDE_TITLE } from '../../helpers.js';
import { wireCtrlWheel } from '../panelLimit.js';
import { RowSearch } from '../rowSearch.js';
import { type EmptyTexts, emptySection, type PanelDraw, type PanelSection } from '../section.js';
import { applyFileHighlight } from './fileHighlight.js';
import { filesSummary } from './filesSummary.js';
import { FilesTreeView, type TreeMemory, type TreeSpec } from './filesTreeView.js';

const EMPTY: EmptyTexts = {
  search: { de: 'Keine Datei passt zur Suche.', en: 'No file matches the search.' },
  selection: { de: 'Keine Dateiänderungen in der Auswahl.', en: 'No file changes in the selection.' },
  day: 'files',
};

/** The changed folders and files as one tree, and under it the collective changes, which count nowhere else. */
export class FilesBox implements PanelSection {
  readonly #search = new RowSearch<UiSignal>();
  readonly #memory: TreeMemory = { expansions: new Map(), focusKey: null };
  #dayKey = '';

  build(draw: PanelDraw): HTMLElement {
    const { view, day, counters } = draw;
    if (day.dayKey !== this.#dayKey) this.#memory.focusKey = null;
    this.#dayKey = day.dayKey;
    const forest = this.#forestOf(draw);
    const files = buildFilesTree(forest, OUTSIDE_TITLE);
    const bursts = buildBurstTree(forest, { outside: OUTSIDE_TITLE });
    const hasFiles = files.root.children.length > 0;
    const band = filesBand(draw, files.root, bursts !== null);

    const filesView = hasFiles ? new FilesTreeView(draw, filesSpec(draw, files), this.#memory) : null;
    const burstsView = bursts && new FilesTreeView(draw, burstsSpec(draw, bursts), this.#memory);
    const trees = [filesView, burstsView].filter((tree) => tree !== null);
    if (hasFiles) band.body.append(...filesSummary(files.root, forest));
    else applyFileHighlight(view.drawn, [], files);
    append(band.body, ...trees.map(({ element }) => element), trees.length === 0 && emptySection(draw, EMPTY));
    if (trees.some(({ levels }) => levels > 1)) {
      wireCtrlWheel(band.section, (direction) => trees.some((tree) => tree.stepLevel(direction)));
    }

    counters['filesBoxChanges'] = files.root.changes;
    counters['filesBoxRows'] = filesView?.rowCount ?? 0;
    counters['burstBoxChanges'] = bursts?.root.changes ?? 0;
    counters['burstBoxRows'] = burstsView?.rowCount ?? 0;
    return band.section;
  }

  #forestOf({ view, day, model, isSearching, hasSelection }: PanelDraw): FileForest {
    const { fileForest, daySources } = model.legend;
    if (!isSearching && !hasSelection) return fileForest;
    const hostName = (id: string) => (isRemoteSource(id) ? sourceLabel(daySources, id) : '');
    const textOf = (row: UiSignal) => `${readFilePath(row.data)} ${hostName(sourceIdOf(row))}`;
    const selected = rowsInSelection(byType(day.signals, 'file.changed'), view.selection);
    const rows = isSearching ? selected.filter(this.#search.matcher(view.searchTerms, textOf)) : selected;
    return buildFileForest(rows, day.includeFolders, hostName, day.remoteFolders);
  }
}

function filesBand({ folds, hasSelection }: PanelDraw, root: FolderNode, hasBursts: boolean): PanelBand {
  const band = folds.section({
    id: 'dateien',
    name: 'filesbox',
    title: t({ de: 'Dateien', en: 'Files' }),
    tooltip: hasSelection
      ? t({
          de: 'Die Ordner und Dateien, die in der Auswahl geändert wurden',
          en: 'The folders and files that were changed in the selection',
        })
      : t({
          de: 'Die Ordner und Dateien, die an diesem Tag geändert wurden. Ein gezogener Bereich grenzt sie ein.',
          en: 'The folders and files that were changed on this day. A dragged range narrows them down.',
        }),
    figure: root.changes > 0 ? formatCount(root.changes) : t({ de: 'keine', en: 'none' }),
    summary: summaryLine(root.children.map(({ name, changes }) => `${name} ${formatCount(changes)}`)),
    hits: root.children.length > 0 || hasBursts,
  });
  band.setFigureHint(changesText(root.changes));
  return band;
}

function filesSpec(draw: PanelDraw, files: FilesTree): TreeSpec {
  return {
    kind: 'files',
    key: filesBoxKey(draw),
    root: files.root,
    budget: budgetOf(draw, FILES_BOX_ROWS),
    name: draw.hasSelection
      ? t({ de: 'Geänderte Dateien der Auswahl', en: 'Changed files in the selection' })
      : t({ de: 'Geänderte Dateien des Tages', en: 'Changed files of the day' }),
    counted: { de: 'Änderungen', en: 'changes' },
    titleOf: (entry) => entryFullPath(entry, files.treeOf, OUTSIDE_TITLE),
    onOpenFiles: (open) => applyFileHighlight(draw.view.drawn, open, files),
  };
}

function burstsSpec(draw: PanelDraw, { root, paths }: BurstTree): TreeSpec {
  const caption = el('span', 'ftree-caption', burstRootLabel());
  attachHint(
    caption,
    t({
      de: 'Zu viele Dateien auf einmal für Einzelzeilen, etwa ein Build oder eine Paketinstallation.',
      en: 'Too many files at once for single rows, such as a build or a package installation.',
    }),
  );
  return {
    kind: 'bursts',
    key: `${filesBoxKey(draw)}|sammel`,
    root,
    budget: budgetOf(draw, BURSTS_BOX_ROWS),
    name: draw.hasSelection
      ? t({ de: 'Sammeländerungen der Auswahl', en: 'Collective changes in the selection' })
      : t({ de: 'Sammeländerungen des Tages', en: 'Collective changes of the day' }),
    counted: { de: 'Sammeländerungen', en: 'collective changes' },
    titleOf: ({ key, label }) => paths.get(key) ?? label,
    head: append(
      el('div', 'ftree-head'),
      caption,
      el('span', 'ftree-head-note', t({ de: 'nicht mitgezählt', en: 'not counted' })),
      el('span', 'ftree-head-count', formatCount(root.changes)),
    ),
  };
}

/** The question that a tree answers: what the user opened belongs to it alone. */
function filesBoxKey({ view, day, isSearching }: PanelDraw): string {
  const scope = `${day.dayKey}|${selectionKey(view.selection)}`;
  return isSearching ? `${scope}|suche:${view.searchTerms.join(' ')}` : scope;
}

/** A search opens every folder down to what it found. */
function budgetOf({ isSearching }: PanelDraw, rows: number): number {
  return isSearching ? Number.MAX_SAFE_INTEGER : rows;
}
