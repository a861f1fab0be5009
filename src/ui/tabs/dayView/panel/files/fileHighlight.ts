import { pathKeyOf } from '../../../../../shared/day/filePlacement.js';
import type { FileNode } from '../../../../../shared/day/folderNode.js';
import type { FilesTree } from '../../../../shared/folderPanel.js';
import type { DrawState } from '../../viewState.js';

/** Lights the bars of the open files in the track: a file's own, or else those of the folders that hold it. */
export function applyFileHighlight({ fileBars }: DrawState, open: readonly FileNode[], { treeOf }: FilesTree): void {
  const barsOf = ({ key, segments }: FileNode) => {
    const own = fileBars.filter(({ block }) => block.kind === 'file' && block.key === key);
    if (own.length > 0) return own;
    const groupKey = treeOf.get(key)?.groupKey;
    const pathKey = pathKeyOf(segments);
    return fileBars.filter(
      ({ block }) => block.groupKey === groupKey && block.files.some(({ path }) => path.toLowerCase() === pathKey),
    );
  };
  const hot = new Set(open.flatMap(barsOf));
  for (const bar of fileBars) bar.element.classList.toggle('is-hot', hot.has(bar));
}
