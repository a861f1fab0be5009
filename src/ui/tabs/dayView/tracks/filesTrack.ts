import { hasRemoteSource, withSourceField } from '../../../../shared/day/daySources.js';
import type { FolderBlock } from '../../../../shared/day/folderBlocks.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el, px } from '../../../shared/elements.js';
import { comparablePath } from '../../../shared/gitMarks.js';
import { FENSTER_COLUMN_PX, FILE_BAR_INSET_PX } from '../constants.js';
import type { DayViewHost } from '../contract.js';
import { blockSourceField, blockTooltip } from '../fileTooltips.js';
import { byType, paintWindowColour } from '../helpers.js';
import { markSources, placeInColumn, spanBar, wireBlock } from './bars.js';
import { fileColumns } from './fileColumns.js';
import { drawColumnBands } from './nameBands.js';
import { columnTrackWidth, oncePerDraw } from './subColumns.js';
import { drawSubHead } from './subHead.js';
import type { Track, TrackDraw } from './track.js';

const CLASSES = { folder: 'bar folder', burst: 'bar folder is-burst', file: 'bar file' };
/** A file bar is painted over the block that it lies on, and a collective block over the folders. */
const PAINT_ORDER = { folder: 0, burst: 1, file: 2 };

/** Where on disk the user worked: a sub-column per folder, a bar per stretch of work in it. */
export function filesTrack(view: DayViewHost): Track {
  const columnsOfDraw = oncePerDraw(({ model }) => fileColumns(model.legend.files));

  return {
    width: (draw) => columnTrackWidth(columnsOfDraw(draw).columns.length),

    drawHead(head, draw) {
      const cells = columnsOfDraw(draw).columns.map(({ key, head: label, title }) => {
        return { label, hint: title, legendKey: key, widthPx: FENSTER_COLUMN_PX };
      });
      drawSubHead(head, cells);
    },

    draw(column, draw) {
      const { columns, indexOf } = columnsOfDraw(draw);
      const { drawn, legendPart } = view;
      legendPart.addFilterTarget('dateien', column);
      const lane = el('div', 'tl-sub is-files-col');
      lane.dataset['level'] = '1';
      lane.style.width = px(columns.length * FENSTER_COLUMN_PX + 2);
      column.append(lane);
      if (columns.length > 0) drawColumnBands(lane, 'dateien', columns, legendPart);

      const blocks = draw.model.legend.files.blocks.toSorted((a, b) => PAINT_ORDER[a.kind] - PAINT_ORDER[b.kind]);
      const bars = blocks.flatMap((block) => {
        const element = fileBar(view, block, indexOf(block), draw);
        return element ? [{ element, block }] : [];
      });
      append(lane, ...bars.map(({ element }) => element));
      drawn.fileBars.push(...bars);
      drawn.snapSpans.push(...bars.map(({ block }) => block));

      const fileBars = bars.filter(({ block }) => block.kind === 'file').length;
      Object.assign(draw.counters, {
        dateien: bars.length,
        dateienRows: byType(draw.day.signals, 'file.changed').length,
        dateienBlocks: bars.length - fileBars,
        dateienFileBars: fileBars,
        dateienLanes: columns.length,
        dateienRemote: bars.filter(({ block }) => hasRemoteSource(block.sources ?? [])).length,
      });
    },

    expected: ({ day }) => byType(day.signals, 'file.changed').length,
  };
}

function fileBar(view: DayViewHost, block: FolderBlock, index: number, draw: TrackDraw): HTMLElement | null {
  const { kind, label, legendKey, rootPath, folderPath, colorIndex, sources } = block;
  const bar = spanBar(CLASSES[kind], block, draw);
  if (!bar) return null;
  placeInColumn(bar, index, kind === 'file' ? FILE_BAR_INSET_PX : 1);
  if (colorIndex !== null) paintWindowColour(bar, colorIndex);
  bar.dataset['legendKey'] = legendKey;
  if (rootPath !== '') bar.dataset['path'] = comparablePath(`${rootPath}/${folderPath}`);
  if (sources) markSources(bar, sources);
  if (kind === 'folder') bar.ariaLabel = t({ de: `Ordner ${label}`, en: `Folder ${label}` });
  const machine = blockSourceField(draw.model.legend.daySources, sources);
  wireBlock(view, bar, block, () => withSourceField(blockTooltip(block), machine));
  return bar;
}
