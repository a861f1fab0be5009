import type {
  AxisState,
  BurstTreeState,
  FilesBoxState,
  FilesTrackState,
  FilesTreeState,
  PanelState,
  Touched,
} from '../../../shared/sweep/dayView/filesBox.js';
import { all, hook, one, tenth, textOf, tooltipTextOf, widthOf } from '../kit.js';
import { allInDay, bottomGapOf, columnOf, headOf, inDay, misalignedTracks, selectionHeader } from './dayKit.js';
import { bandBoxes, bandId, countIn, FILES_TREE } from './panelKit.js';

export const BURSTS_TREE = '.draft .filesbox .ftree.is-bursts';

const TOP_ROW = '.ftree-row[data-depth="1"]';
const SPLIT_BY_KIND = / neu, .* geändert, .* gelöscht/;

const sum = (numbers: readonly number[]) => numbers.reduce((total, each) => total + each, 0);

/** Null without the Dateien track, its head or the right panel. */
export function filesBoxState(touched: Touched): FilesBoxState | null {
  const [head, column, panel] = [headOf('dateien'), columnOf('dateien'), inDay('.draft')];
  if (!head || !column || !panel) return null;
  return {
    ...touched,
    ...readTrack(head, column),
    ...readPanel(panel),
    ...readFilesTree(touched.clickedKey),
    ...readBurstTree(),
    ...readAxis(),
  };
}

export function rowLabel(row: HTMLElement): string {
  return textOf(one('.ftree-label', row));
}

/** A key is a path, which would not survive in a selector. */
export function rowWithKey(key: string | undefined, root: ParentNode | null): HTMLElement | null {
  return all('.ftree-row', root).find(({ dataset }) => dataset['key'] === key) ?? null;
}

function readTrack(head: HTMLElement, column: HTMLElement): FilesTrackState {
  const lanes = all('.tl-sub.is-files-col', column);
  const cells = all('.tl-subhead .tl-sublane', head);
  return {
    columns: lanes.length,
    fileColumnPx: widthOf(lanes[0]),
    trackWidth: widthOf(column),
    claudeWidth: widthOf(columnOf('claude')),
    buttons: all('.is-drillable, .is-open, [aria-expanded]', column).length,
    closeButtons: all('button', head).length,
    folderBlocks: all('.bar.folder', column).length,
    folderButtons: all('.bar.folder[role="button"]', column).length,
    headCells: cells.length,
    headTitle: tooltipTextOf(cells[0]),
    misaligned: misalignedTracks(),
    hotBars: all('.bar.is-hot', column).length,
  };
}

function readPanel(panel: HTMLElement): PanelState {
  return {
    cloud: one('.tagcloud', panel) !== null,
    box: one('.filesbox', panel) !== null,
    afterAi: one('.ai-usage + .filesbox', panel) !== null,
    draftBottomGap: bottomGapOf(panel),
    panelOrder: all('.draft-flow > *', panel).map(({ classList, tagName }) => classList[0] ?? tagName),
    titleRows: all('.titlesbox .window-title-row', panel).length,
    appRows: all('.appsbox .app-row', panel).length,
    appSwatches: all('.appsbox .app-row .swatch', panel).length,
    scope: selectionHeader(),
  };
}

function readFilesTree(clickedKey: string): FilesTreeState {
  const [box, tree] = [inDay('.draft .filesbox'), inDay(FILES_TREE)];
  const rows = all('.ftree-row', tree);
  const scroller = one('.filesbox-rows:not(.is-bursts)', box);
  const clicked = rowWithKey(clickedKey, box);
  return {
    count: textOf(one('.filesbox-count', box)),
    changes: countIn('.filesbox-count', box),
    hint: textOf(one('.hint:not(.panel-limit)', box)),
    rows: rows.length,
    folderRows: all('.ftree-row.is-folder', tree).length,
    fileRows: all('.ftree-row.is-file', tree).length,
    budget: Number(tree?.dataset['budget'] ?? -1),
    manual: tree?.dataset['manual'] === 'true',
    labels: rows.map(rowLabel),
    fileTopChanges: sum(all(TOP_ROW, tree).map((row) => countIn('.ftree-count', row))),
    detailLines: all('.ftree-detail li', box).length,
    hotRows: all('.ftree-row.is-hot', tree).length,
    boxHeight: tenth(box?.getBoundingClientRect().height ?? -1),
    scrolls: scroller !== null && scroller.scrollHeight > scroller.clientHeight + 1,
    focusedIndex: Number(one('.ftree-row:focus', box)?.dataset['index'] ?? -1),
    clickedExpanded: clicked?.ariaExpanded ?? '',
    clickedSelected: clicked?.matches('.is-selected[aria-selected="true"]') ?? false,
  };
}

function readBurstTree(): BurstTreeState {
  const tree = inDay(BURSTS_TREE);
  const rows = all('.ftree-row', tree);
  const caption = inDay('.filesbox-rows.is-bursts .ftree-caption');
  const created = all(`${TOP_ROW} .ftree-kinds [data-kind="create"]`, tree);
  return {
    burstTree: tree !== null,
    burstCaption: textOf(caption),
    burstCaptionTitle: tooltipTextOf(caption),
    burstRows: rows.length,
    burstChanges: Number(tree?.dataset['changes'] ?? 0),
    burstTopCreated: sum(created.map(({ style }) => Number(style.flexGrow))),
    burstKindSplit: all(TOP_ROW, tree).filter((row) => SPLIT_BY_KIND.test(tooltipTextOf(row))).length,
    burstLabels: rows.map(rowLabel),
    burstBudget: Number(tree?.dataset['budget'] ?? -1),
  };
}

function readAxis(): AxisState {
  return {
    selected: allInDay('.tl-selection .sel-range').length,
    keyword: hook()?.keywordHighlight() ?? '',
    keywordLayer: inDay('.tl-keywords.is-active') !== null,
    markedWords: allInDay('.draft .kw.is-selected').length,
    highlight: bandId(),
    bandBoxes: bandBoxes().length,
    gutterTitle: tooltipTextOf(inDay('.tl-gutter')),
  };
}
