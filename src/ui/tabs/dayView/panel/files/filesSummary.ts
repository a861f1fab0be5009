import { sumChangeKinds } from '../../../../../shared/day/changeKinds.js';
import type { FileForest } from '../../../../../shared/day/fileForest.js';
import type { FolderNode } from '../../../../../shared/day/folderNode.js';
import { formatCount, formatPercent } from '../../../../../shared/i18n/formatters.js';
import { t } from '../../../../../shared/i18n/texts.js';
import { append, el } from '../../../../shared/elements.js';
import { countFiles, FILE_CHANGE_KINDS } from '../../../../shared/folderPanel.js';
import { attachHint, attachTooltip } from '../../../../shared/tooltip.js';
import { fact, facts, fromToFact, SHARE_LABEL, shareOf, splitPart, total } from '../boxPieces.js';
import { CHANGES_LABEL, FILES_TEXT } from './fileRow.js';

/** The head of the box: the changes, where and when they were made, and their kinds. */
export function filesSummary(root: FolderNode, forest: FileForest): HTMLElement[] {
  const tracked = forest.trees.filter((tree) => tree.rootPath !== '' && tree.root.rows.length > 0).length;
  const folders = fact(
    {
      de: (v, n) => `in ${v} ${n === 1 ? 'überwachten Ordner' : 'überwachten Ordnern'}`,
      en: (v, n) => `in ${v} ${n === 1 ? 'watched folder' : 'watched folders'}`,
    },
    tracked,
  );
  return [
    total(
      formatCount(root.changes),
      root.changes === 1 ? { de: 'Änderung', en: 'change' } : { de: 'Änderungen in Dateien', en: 'changes in files' },
    ),
    facts(fact(FILES_TEXT, countFiles(root)), tracked > 0 && folders, fromToFact(root.firstMs, root.lastMs)),
    ...kindsBarAndLegend(root),
  ];
}

function kindsBarAndLegend({ rows, changes }: FolderNode): HTMLElement[] {
  const counts = sumChangeKinds(rows);
  const present = FILE_CHANGE_KINDS.filter(({ kind }) => counts[kind] > 0);
  const bar = el('div', 'window-split files-split');
  const legend = el('div', 'window-legend');
  for (const { kind, label, title } of present) {
    const count = formatCount(counts[kind]);
    const share = shareOf(counts[kind], changes);
    const part = splitPart(counts[kind], share);
    if (present.length === 1) part.textContent = '';
    const key = el('span', 'swatch window-key');
    for (const painted of [part, key]) {
      painted.classList.add('files-kind');
      painted.dataset['kind'] = kind;
    }
    attachTooltip(part, () => ({
      title: t(label),
      fields: [
        [t(CHANGES_LABEL), count],
        [t(SHARE_LABEL), formatPercent(share)],
      ],
    }));
    const entry = append(el('span', 'window-legend-entry'), key, `${t(label)} `, el('b', '', count));
    attachHint(entry, t(title));
    bar.append(part);
    legend.append(entry);
  }
  return [bar, legend];
}
