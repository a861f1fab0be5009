import type { ChangeKinds } from '../../../../../shared/day/changeKinds.js';
import type { FileNode } from '../../../../../shared/day/folderNode.js';
import type { TimeRange } from '../../../../../shared/day/rangeSelection.js';
import { formatCount, formatPercent } from '../../../../../shared/i18n/formatters.js';
import { type BilingualFormat, type BilingualText, t, tf } from '../../../../../shared/i18n/texts.js';
import { append, el, markedEl, px } from '../../../../shared/elements.js';
import { keyed } from '../../../../shared/focusKeys.js';
import { changeKindsText, countFiles, FILE_CHANGE_KINDS, fileStretches } from '../../../../shared/folderPanel.js';
import type { FolderEntry, FolderRow } from '../../../../shared/folderRows.js';
import { scopeRanges, sliceRanges } from '../../../../shared/highlightRanges.js';
import { attachHint, attachTooltip } from '../../../../shared/tooltip.js';
import { panelClickNote } from '../../clickNotes.js';
import { MAX_FILE_STRETCHES } from '../../constants.js';
import { changesText, fileRange, type TooltipField } from '../../helpers.js';
import { SHARE_LABEL, shareOf } from '../boxPieces.js';
import { wireHighlight } from '../panelHighlight.js';
import type { PanelDraw } from '../section.js';

const INDENT_PX = 14;
/** The shortest bar of a row, in percent. */
const MIN_BAR_PERCENT = 2;

export const CHANGES_LABEL: BilingualText = { de: 'Änderungen', en: 'Changes' };
export const FILES_TEXT: BilingualFormat<[value: string, count: number]> = {
  de: (v, n) => `${v} ${n === 1 ? 'Datei' : 'Dateien'}`,
  en: (v, n) => `${v} ${n === 1 ? 'file' : 'files'}`,
};

/** What the rows of one tree have in common. */
export interface RowTexts {
  readonly kind: 'files' | 'bursts';
  /** What its shares are shares of. */
  readonly counted: BilingualText;
  /** The full path of a row. */
  readonly titleOf: (entry: FolderEntry) => string;
}

/** Where a row stands in its tree. */
export interface RowPlace {
  /** The row that it lies in; null directly below the root. */
  readonly parent: FolderEntry | null;
  readonly rootChanges: number;
  /** Of the busiest row directly below the root. */
  readonly topChanges: number;
}

/** @param toggle what its chevron does */
export function fileRow(
  draw: PanelDraw,
  tree: RowTexts,
  row: FolderRow,
  place: RowPlace,
  toggle: () => void,
): HTMLElement {
  const { entry } = row;
  const { parent } = place;
  const percent = formatPercent(shareOf(entry.changes, parent?.changes ?? place.rootChanges));
  // Collective changes name no files: "0 files" beside thousands of changes would mislead.
  const files = entry.kind === 'folder' && tree.kind === 'files' ? countFiles(entry.node) : null;
  const label = markedEl('span', 'ftree-label', entry.label, draw.view.searchTerms);
  const element = append(
    treeItem(row),
    append(el('span', 'ftree-name'), caret(row, toggle), label),
    el('span', 'ftree-meta', files === null ? percent : `${tf(FILES_TEXT, formatCount(files), files)} · ${percent}`),
    el('span', 'ftree-count', formatCount(entry.changes)),
    kindsBar(entry.kinds, shareOf(entry.changes, parent?.changes ?? place.topChanges)),
  );

  const ranges = changeRanges(draw, entry);
  attachTooltip(element, () => ({
    title: entry.label,
    note: tree.titleOf(entry),
    fields: [...entryFields(entry, files), [t(SHARE_LABEL), shareText(draw, tree, percent, parent)]],
    ...panelClickNote(ranges),
  }));
  const id = `file:${tree.kind}:${row.key}`;
  wireHighlight(draw.view, keyed(element, id), id, ranges);
  return element;
}

/** When an open file was worked on, under its row. */
export function fileStretchList(file: FileNode, depth: number): HTMLElement {
  const stretches = fileStretches(file);
  const [changes, count] = [changesText(file.changes), formatCount(stretches.length)];
  const isOne = stretches.length === 1;
  const head = t({
    de: `${changes} in ${count} ${isOne ? 'Abschnitt' : 'Abschnitten'} · im Zeitstrahl markiert`,
    en: `${changes} in ${count} ${isOne ? 'stretch' : 'stretches'} · marked in the timeline`,
  });
  const items = stretches.slice(0, MAX_FILE_STRETCHES).map((stretch) => {
    const counted = `${formatCount(stretch.changes)} ${t({ de: 'Änd.', en: 'chg.' })}`;
    return el('li', '', `${fileRange(stretch.beginMs, stretch.endMs)} · ${counted}`);
  });
  if (stretches.length > items.length) {
    const more = formatCount(stretches.length - items.length);
    items.push(el('li', 'is-more', t({ de: `+ ${more} weitere`, en: `+ ${more} more` })));
  }
  const detail = append(el('div', 'ftree-detail'), el('p', '', head), append(el('ul'), ...items));
  detail.role = 'group';
  return indented(detail, depth);
}

function treeItem({ entry, key, depth, expandable, expanded }: FolderRow): HTMLElement {
  const item = el('div', `ftree-row is-${entry.kind}`);
  item.classList.toggle('is-hot', entry.kind === 'file' && expanded);
  item.role = 'treeitem';
  item.tabIndex = -1;
  item.ariaLevel = String(depth);
  if (expandable) item.ariaExpanded = String(expanded);
  Object.assign(item.dataset, { key, depth });
  return indented(item, depth);
}

function indented(element: HTMLElement, depth: number): HTMLElement {
  element.style.setProperty('--indent', px((depth - 1) * INDENT_PX));
  return element;
}

function caret({ entry: { label }, expandable, expanded }: FolderRow, toggle: () => void): HTMLElement {
  if (!expandable) {
    const space = el('span', 'ftree-caret row-fold-space');
    space.ariaHidden = 'true';
    return space;
  }
  const button = el('button', 'ftree-caret row-fold');
  button.type = 'button';
  button.tabIndex = -1;
  button.ariaExpanded = String(expanded);
  button.ariaLabel = expanded
    ? t({ de: `${label} zuklappen`, en: `Collapse ${label}` })
    : t({ de: `${label} aufklappen`, en: `Expand ${label}` });
  attachHint(button, t(expanded ? { de: 'zuklappen', en: 'collapse' } : { de: 'aufklappen', en: 'expand' }));
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    toggle();
  });
  return button;
}

function kindsBar(kinds: ChangeKinds, length: number): HTMLElement {
  const bar = el('span', 'ftree-kinds');
  bar.style.width = `${Math.min(100, Math.max(MIN_BAR_PERCENT, length * 100)).toFixed(1)}%`;
  const present = FILE_CHANGE_KINDS.map(({ kind }) => kind).filter((kind) => kinds[kind] > 0);
  for (const kind of present.length > 0 ? present : (['unknown'] as const)) {
    const part = el('span', 'files-kind');
    part.dataset['kind'] = kind;
    part.style.flexGrow = String(Math.max(1, kinds[kind]));
    bar.append(part);
  }
  return append(el('span', 'ftree-bar'), bar);
}

/** Whole slices, like the words of the cloud: a single save would be a hairline. */
function changeRanges({ view, day, model }: PanelDraw, entry: FolderEntry): TimeRange[] {
  const { rows } = entry.kind === 'file' ? entry.file : entry.node;
  return scopeRanges(sliceRanges(rows, day.fromMs, model.sliceMs), day.fromMs, day.toMs, view.selection);
}

function entryFields({ changes, kinds, rows, firstMs, lastMs }: FolderEntry, files: number | null): TooltipField[] {
  const fields: TooltipField[] = [
    [t(CHANGES_LABEL), formatCount(changes)],
    [t({ de: 'nach Art', en: 'by kind' }), changeKindsText(kinds)],
    [t({ de: 'Zeilen', en: 'Rows' }), formatCount(rows)],
    [t({ de: 'von–bis', en: 'from–to' }), fileRange(firstMs, lastMs)],
  ];
  if (files !== null) fields.push([t({ de: 'Dateien', en: 'Files' }), formatCount(files)]);
  return fields;
}

function shareText({ hasSelection }: PanelDraw, tree: RowTexts, percent: string, parent: FolderEntry | null): string {
  const scope = hasSelection ? { de: 'der Auswahl', en: 'in the selection' } : { de: 'des Tages', en: 'of the day' };
  const whole = t(parent ? { de: `von ${parent.label}`, en: `in ${parent.label}` } : scope);
  const counted = t(tree.counted);
  return t({ de: `${percent} der ${counted} ${whole}`, en: `${percent} of the ${counted} ${whole}` });
}
