import { type BurstFolderSummary, burstFoldersUnknownLabel, formatShare } from '../../../shared/day/burstFolders.js';
import { burstOtherLabel } from '../../../shared/day/burstTree.js';
import {
  type DaySource,
  LOCAL_SOURCE_ID,
  sourceField,
  sourceFieldLabel,
  sourceLabel,
} from '../../../shared/day/daySources.js';
import { displayPath } from '../../../shared/day/filePlacement.js';
import type { BlockFile, FolderBlock } from '../../../shared/day/folderBlocks.js';
import { formatCount, formatCounted } from '../../../shared/i18n/formatters.js';
import { t, tf } from '../../../shared/i18n/texts.js';
import type { TooltipContent, TooltipRow } from '../../shared/tooltipContent.js';
import { MAX_TOOLTIP_FILES } from './constants.js';
import { fileRange, OUTSIDE_TITLE, rangeText, type TooltipField } from './helpers.js';

/** Explains a block of the Dateien track. */
export function blockTooltip(block: FolderBlock): TooltipContent {
  if (block.kind === 'file') return fileTooltip(block);
  return block.kind === 'burst' ? burstTooltip(block) : folderTooltip(block);
}

/** The machine of a block; several where its rows come from several. */
export function blockSourceField(machines: readonly DaySource[], sources: readonly string[] = []): TooltipField | null {
  if (sources.length <= 1) return sourceField(machines, sources[0] ?? LOCAL_SOURCE_ID);
  return [sourceFieldLabel(), sources.map((id) => sourceLabel(machines, id)).join(', ')];
}

function fileTooltip(block: FolderBlock): TooltipContent {
  const [file] = block.files;
  const range = rangeText(block.beginMs, block.endMs);
  return {
    title: block.label,
    range,
    note: blockPath(block),
    fields: [
      [changesLabel(), formatCount(block.changes)],
      [fromToLabel(), file ? fileRange(file.firstMs, file.lastMs) : range],
    ],
    footnotes: [eventsFootnote()],
  };
}

function folderTooltip(block: FolderBlock): TooltipContent {
  const { title, beginMs, endMs, changes, files } = block;
  const hidden = files.slice(MAX_TOOLTIP_FILES);
  const footRows: TooltipRow[] = [];
  if (hidden.length > 0) {
    const more = {
      de: (count: number) => `+ ${formatCounted(count, 'weitere Datei', 'weitere Dateien')}`,
      en: (count: number) => `+ ${formatCounted(count, 'more file', 'more files')}`,
    };
    const hiddenChanges = hidden.reduce((sum, file) => sum + file.changes, 0);
    footRows.push({ ...filesRow(tf(more, hidden.length), hiddenChanges), muted: true });
  }
  const total = {
    de: (count: string) => `Summe (${count} ${files.length === 1 ? 'Datei' : 'Dateien'})`,
    en: (count: string) => `Total (${count} ${files.length === 1 ? 'file' : 'files'})`,
  };
  footRows.push({ ...filesRow(tf(total, formatCount(files.length)), changes), strong: true });
  return {
    title,
    range: rangeText(beginMs, endMs),
    note: blockPath(block),
    fields: commonFolderField(block),
    table: {
      columns: [
        { text: t({ de: 'Datei', en: 'File' }) },
        { text: changesLabel(), align: 'end' },
        { text: fromToLabel() },
      ],
      rows: files.slice(0, MAX_TOOLTIP_FILES).map(fileRow),
      footRows,
    },
    footnotes: [eventsFootnote()],
  };
}

function fileRow({ name, folder, changes, firstMs, lastMs }: BlockFile): TooltipRow {
  return {
    header: folder === '' ? { text: name } : { text: name, sub: folder },
    cells: [{ text: formatCount(changes), align: 'end' }, { text: fileRange(firstMs, lastMs) }],
  };
}

function filesRow(label: string, changes: number): TooltipRow {
  return { header: { text: label }, cells: [{ text: formatCount(changes), align: 'end' }, { text: '' }] };
}

function burstTooltip(block: FolderBlock): TooltipContent {
  const { title, beginMs, endMs, rootPath, changes, rows, burstFolders } = block;
  return {
    title: `${title} (${t({ de: 'Sammelzeile', en: 'collective row' })})`,
    range: rangeText(beginMs, endMs),
    note: rootPath,
    fields: [
      [changesLabel(), formatCount(changes)],
      [t({ de: 'Zeilen', en: 'Rows' }), formatCount(rows)],
      ...commonFolderField(block),
    ],
    ...(burstFolders && { table: burstTable(burstFolders) }),
    footnotes: [
      t({
        de: 'Zu viele Dateien auf einmal für Einzelzeilen, etwa ein Build oder eine Paketinstallation.',
        en: 'Too many files at once for single rows, such as a build or a package installation.',
      }),
    ],
  };
}

function burstTable(summary: BurstFolderSummary): NonNullable<TooltipContent['table']> {
  const { folders, hiddenFolders, hiddenChanges, total, otherChanges, unknownRows, unknownChanges } = summary;
  const row = (label: string, changes: number): TooltipRow => ({
    header: { text: label },
    cells: [
      { text: formatCount(changes), align: 'end' },
      { text: formatShare(total > 0 ? changes / total : 0), align: 'end' },
    ],
  });
  const footRows: TooltipRow[] = [];
  if (hiddenFolders > 0) {
    const more = {
      de: (count: number) => `+ ${formatCounted(count, 'weiterer Ordner', 'weitere Ordner')}`,
      en: (count: number) => `+ ${formatCounted(count, 'more folder', 'more folders')}`,
    };
    footRows.push(row(tf(more, hiddenFolders), hiddenChanges));
  }
  if (otherChanges > 0) {
    const spread = {
      de: 'kein Ordner überwiegt (verteilt oder direkt im Ordner)',
      en: 'no folder dominates (spread out or directly in the folder)',
    };
    footRows.push(row(folders.length === 0 ? t(spread) : burstOtherLabel(), otherChanges));
  }
  if (unknownRows > 0) footRows.push(row(burstFoldersUnknownLabel(), unknownChanges));
  return {
    columns: [
      { text: t({ de: 'Ordner', en: 'Folder' }) },
      { text: changesLabel(), align: 'end' },
      { text: t({ de: 'Anteil', en: 'Share' }), align: 'end' },
    ],
    rows: folders.map(({ relative, changes }) => row(relative, changes)),
    footRows: footRows.map((each) => ({ ...each, muted: true })),
  };
}

function blockPath({ rootPath, folderPath }: FolderBlock): string {
  return displayPath(rootPath, folderPath.split('/').filter(Boolean)) || OUTSIDE_TITLE;
}

function commonFolderField({ commonFolder }: FolderBlock): TooltipField[] {
  return commonFolder ? [[t({ de: 'Alle Änderungen in', en: 'All changes in' }), commonFolder]] : [];
}

function changesLabel(): string {
  return t({ de: 'Änderungen', en: 'Changes' });
}

function fromToLabel(): string {
  return t({ de: 'von–bis', en: 'from–to' });
}

function eventsFootnote(): string {
  return t({
    de: 'Änderungen zählen Dateisystem-Ereignisse; ein Speichern sind oft mehrere.',
    en: 'Changes count file system events; one save is often several.',
  });
}
