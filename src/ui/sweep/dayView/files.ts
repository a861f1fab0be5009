import {
  type BurstBlock,
  type CommonFolder,
  FILES_SCRIPTS,
  type FilesLegend,
  type FolderTooltip,
} from '../../../shared/sweep/dayView/files.js';
import {
  all,
  distinct,
  missing,
  offerScripts,
  one,
  textOf,
  textsOf,
  titleOf,
  tooltipTextOf,
  whileFocused,
  withText,
} from '../kit.js';
import { colourOf, columnOf, isDimmed, legendHeads, legendKeyOf } from './dayKit.js';
import { folderOf, isFiltering } from './panelKit.js';

const isBurst = (block: HTMLElement) => block.matches('.is-burst');
const tableRows = (tooltip: HTMLElement | null) => all('table.tip-table tbody tr', tooltip);

offerScripts(FILES_SCRIPTS, {
  readTrack() {
    if (!one('#panel-heute') || !one('#tooltip')) return missing('the day view or the shared tooltip is missing');
    const column = columnOf('dateien');
    if (!column) return missing('the Dateien column is missing');
    const lane = one('.tl-sub.is-files-col[data-level="1"]', column) ?? column;
    const blocks = all('.bar.folder', lane);
    const plain = blocks.filter((block) => !isBurst(block));
    return {
      ok: true,
      folderBlocks: plain.length,
      folders: distinct(plain.map(legendKeyOf)).length,
      folderNames: distinct(plain.map(folderOf)).sort(),
      labelled: plain.filter((block) => one('.bar-label', block)).length,
      bands: textsOf('.fenster-band-name', lane),
      fileBarNames: all('.bar.file', lane).map((bar) => whileFocused(bar, titleOf)),
      ...readBurst(blocks),
      ticks: all('.tick', column).length,
      ...readLegend(blocks, plain),
      nativeTitles: blocks.filter(({ title }) => title).length,
      ...richestTooltip(blocks),
      commonFolders: plain.map(readCommonFolder),
    };
  },
});

function readBurst(blocks: readonly HTMLElement[]): BurstBlock {
  return whileFocused(blocks.find(isBurst), (tooltip) => ({
    burstBlocks: blocks.filter(isBurst).length,
    burstTitle: titleOf(tooltip),
    burstFolderRows: tableRows(tooltip).map((row) => textsOf('th, td', row).join('|')),
    burstBlockIndex: blocks.findIndex(isBurst),
  }));
}

function readLegend(blocks: readonly HTMLElement[], plain: readonly HTMLElement[]): FilesLegend {
  const entries = legendHeads('dateien');
  const colours = new Map(entries.map((entry) => [legendKeyOf(entry), colourOf(entry)]));
  const known = plain.filter((block) => colours.has(legendKeyOf(block)));
  const isOfFirst = (block: HTMLElement) => legendKeyOf(block) === legendKeyOf(entries[0]);
  const { filtering, undimmed } = whileFocused(entries[0], () => ({
    filtering: isFiltering('dateien'),
    undimmed: blocks.filter((block) => !isDimmed(block)),
  }));
  return {
    legendEntries: entries.length,
    distinctColors: distinct(entries.map(colourOf)).length,
    paths: distinct(entries.flatMap((entry) => tooltipTextOf(entry).split('\n')[1] || [])),
    unknownKeys: plain.length - known.length,
    colourMismatches: known.filter((block) => colourOf(block) !== colours.get(legendKeyOf(block))).length,
    filtering,
    highlighted: undimmed.length,
    expectedHighlighted: blocks.filter(isOfFirst).length,
    wronglyUndimmed: undimmed.filter((block) => !isOfFirst(block)).length,
    clearedAfterBlur: !isFiltering('dateien'),
  };
}

function richestTooltip(blocks: readonly HTMLElement[]): FolderTooltip {
  return blocks
    .flatMap((block, index) => (isBurst(block) ? [] : whileFocused(block, (tooltip) => readTooltip(tooltip, index))))
    .reduce((best, next) => (next.tooltipFileRows > best.tooltipFileRows ? next : best), readTooltip(null, -1));
}

function readTooltip(tooltip: HTMLElement | null, index: number): FolderTooltip {
  return {
    tooltipTitle: titleOf(tooltip),
    tooltipNote: textOf(one('.tip-note', tooltip)),
    tooltipColumns: textsOf('thead th', tooltip),
    tooltipFileRows: tooltip ? tableRows(tooltip).length : -1,
    // Without the muted line under it.
    tooltipFootHeaders: all('tfoot th', tooltip).map(({ firstChild }) => textOf(firstChild)),
    tooltipBlockIndex: index,
  };
}

function readCommonFolder(block: HTMLElement): CommonFolder {
  const line = one('.bar-path', block);
  const rightOf = (element: Element) => element.getBoundingClientRect().right;
  return {
    name: folderOf(block),
    line: textOf(line),
    field: whileFocused(block, (tooltip) => textOf(withText('dt', 'Alle Änderungen in', tooltip)?.nextElementSibling)),
    lastVisible: !line || rightOf(one('bdi', line) ?? line) <= rightOf(line) + 1,
  };
}
