import type { FirstColumn } from '../../../../shared/day/firstColumn.js';
import type { FolderBlock } from '../../../../shared/day/folderBlocks.js';
import { formatCompactCount } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import {
  changesText,
  fileColumnKey,
  OTHER_FOLDERS_KEY,
  OUTSIDE_TITLE,
  REMOTE_FOLDERS_TITLE,
  windowColour,
} from '../helpers.js';
import type { TrackColumn } from './subColumns.js';

export interface FileColumns {
  readonly columns: readonly TrackColumn[];
  /** The index of the column that holds the block. */
  indexOf(block: FolderBlock): number;
}

/** A column per folder of the legend, and a last one for what lies above the level shown. */
export function fileColumns({ legend, blocks }: FirstColumn): FileColumns {
  const folders = legend.entries.map(
    ({ key, legendLabel, fullPath, remote, changes, colorIndex }): TrackColumn => ({
      key,
      label: legendLabel,
      colour: windowColour(colorIndex),
      head: formatCompactCount(changes),
      title: changesTitle(fullPath || (remote ? REMOTE_FOLDERS_TITLE : OUTSIDE_TITLE), changes),
    }),
  );
  const indexByKey = new Map(folders.map(({ key }, index) => [key, index]));
  // Blocks of one group and legend entry share a column: a day has thousands of blocks and few of those.
  const indexByGroup = new Map<string, number>();
  const indexOf = (block: FolderBlock) => {
    const group = `${block.groupKey}\n${block.legendKey}`;
    const known = indexByGroup.get(group);
    if (known !== undefined) return known;
    const index = indexByKey.get(fileColumnKey(block, folders) ?? OTHER_FOLDERS_KEY) ?? folders.length;
    indexByGroup.set(group, index);
    return index;
  };

  const homeless = blocks.filter((block) => indexOf(block) === folders.length);
  if (homeless.length === 0 && legend.rest.length === 0) return { columns: folders, indexOf };
  const sum = (items: readonly { readonly changes: number }[]) =>
    items.reduce((total, { changes }) => total + changes, 0);
  const other: TrackColumn = {
    key: OTHER_FOLDERS_KEY,
    label: t({ de: 'andere', en: 'other' }),
    colour: 'var(--neutral)',
    head: formatCompactCount(sum(legend.rest) + sum(homeless.filter(({ key }) => !indexByKey.has(key)))),
    title: [
      ...legend.rest.map(({ label, changes }) => changesTitle(label, changes)),
      ...(homeless.length > 0
        ? [t({ de: 'Dateien oberhalb der gezeigten Ebene', en: 'Files above the level shown' })]
        : []),
    ].join('\n'),
  };
  return { columns: [...folders, other], indexOf };
}

/** Such as "C:\Work\App · 12 Änderungen". The column of a block is found by the path in front. */
function changesTitle(where: string, changes: number): string {
  return `${where} · ${changesText(changes)}`;
}
