import type { FileNode, FolderNode } from '../../../../../shared/day/folderNode.js';
import { formatCount } from '../../../../../shared/i18n/formatters.js';
import { t } from '../../../../../shared/i18n/texts.js';
import { append, el, setChildren } from '../../../../shared/elements.js';
import { focusByKey, focusedKey, giveFocus } from '../../../../shared/focusKeys.js';
import {
  buildFolderRows,
  canCloseLevel,
  canOpenLevel,
  collapseOneLevel,
  defaultExpansion,
  type Expansion,
  expandOneLevel,
  type FolderRow,
  shownLevels,
  toggleExpansion,
  treeKeyAction,
  treeLevels,
} from '../../../../shared/folderRows.js';
import { TREE_KEYS } from '../../constants.js';
import { type LimitLine, type LimitLineState, limitLine, type StepDirection, wireCtrlWheel } from '../panelLimit.js';
import type { PanelDraw } from '../section.js';
import { fileRow, fileStretchList, type RowTexts } from './fileRow.js';

/** What the trees keep between rebuilds of the panel. */
export interface TreeMemory {
  /** By the key of a tree, what the user made of it. One without an entry shows its default. */
  readonly expansions: Map<string, Expansion>;
  /** The row with the tab stop. A tree that lacks it has its stop on the first row. */
  focusKey: string | null;
}

export interface TreeSpec extends RowTexts {
  readonly key: string;
  readonly root: FolderNode;
  /** The rows that its default fills. */
  readonly budget: number;
  /** For a screen reader. */
  readonly name: string;
  readonly head?: HTMLElement;
  /** Told after every draw of the tree which of its visible files are open. */
  readonly onOpenFiles?: (files: readonly FileNode[]) => void;
}

/** One tree of the box. Opening a row or a level draws it alone. */
export class FilesTreeView {
  readonly element: HTMLElement;
  readonly levels: number;
  readonly #tree: HTMLElement;
  readonly #line: LimitLine | null;
  /** Here a file opens too, to its stretches of work. */
  #rows: readonly FolderRow[] = [];
  #items: readonly HTMLElement[] = [];
  #tabStop: HTMLElement | undefined;

  constructor(
    private readonly draw: PanelDraw,
    private readonly spec: TreeSpec,
    private readonly memory: TreeMemory,
  ) {
    const variant = spec.kind === 'bursts' ? ' is-bursts' : '';
    this.levels = treeLevels(spec.root);
    this.#tree = el('div', `ftree${variant}`);
    this.#tree.role = 'tree';
    this.#tree.ariaLabel = spec.name;
    this.#tree.addEventListener('keydown', (event) => this.#pressKey(event));
    this.#tree.addEventListener('focusin', (event) => this.#followFocus(this.#indexOf(event)));
    this.#line = this.levels > 1 ? this.#buildLine() : null;
    this.element = append(el('div', `filesbox-rows${variant}`), spec.head, this.#tree, this.#line?.node);
    if (this.#line) wireCtrlWheel(this.element, (direction) => this.stepLevel(direction));
    this.#drawRows();
  }

  get rowCount(): number {
    return this.#rows.length;
  }

  /** Opens or closes one level; false when there is none to. */
  stepLevel(direction: StepDirection): boolean {
    const next = (direction > 0 ? expandOneLevel : collapseOneLevel)(this.spec.root, this.#expansion());
    if (!next) return false;
    const focusKey = focusedKey(this.#tree);
    this.#show(next);
    if (focusKey !== null && !focusByKey(this.#tree, focusKey)) giveFocus(this.#tabStop);
    return true;
  }

  #buildLine(): LimitLine {
    return limitLine({
      focusKey: `levels:${this.spec.kind}`,
      className: 'ftree-limit',
      moreHint: t({
        de: 'Eine Ebene mehr aufklappen (oder Strg + Mausrad nach oben)',
        en: 'Expand one more level (or Ctrl + mouse wheel up)',
      }),
      fewerHint: t({
        de: 'Eine Ebene weniger aufklappen (oder Strg + Mausrad nach unten)',
        en: 'Expand one level less (or Ctrl + mouse wheel down)',
      }),
      onStep: (direction) => this.stepLevel(direction),
    });
  }

  #expansion(): Expansion {
    const { key, root, budget } = this.spec;
    return this.memory.expansions.get(key) ?? defaultExpansion(root, budget);
  }

  #show(expansion: Expansion): void {
    this.memory.expansions.set(this.spec.key, expansion);
    this.#drawRows();
  }

  #drawRows(): void {
    const { draw, spec, memory } = this;
    const open = this.#expansion();
    const folders = buildFolderRows(spec.root, open);
    const rows = folders.map((row) =>
      row.entry.kind === 'file' ? { ...row, expandable: true, expanded: open.has(row.key) } : row,
    );
    const scale = { rootChanges: spec.root.changes, topChanges: rows[0]?.entry.changes ?? 0 };
    // A search may show thousands of rows, of which a chevron changes one and those inside it.
    const drawn = new Map(this.#rows.map(({ key, expanded }, index) => [key, { expanded, item: this.#items[index] }]));
    const content: HTMLElement[] = [];
    const openFiles: FileNode[] = [];
    this.#rows = rows;
    this.#items = rows.map((row, index) => {
      const former = drawn.get(row.key);
      const place = { ...scale, parent: rows[row.parent]?.entry ?? null };
      const item: HTMLElement =
        (former?.expanded === row.expanded && former.item) ||
        fileRow(draw, spec, row, place, () => this.#toggle(this.#items.indexOf(item)));
      item.dataset['index'] = String(index);
      content.push(item);
      if (row.entry.kind === 'file' && row.expanded) {
        openFiles.push(row.entry.file);
        content.push(fileStretchList(row.entry.file, row.depth));
      }
      return item;
    });
    setChildren(this.#tree, content);
    Object.assign(this.#tree.dataset, {
      budget: spec.budget,
      rows: rows.length,
      manual: memory.expansions.has(spec.key),
      changes: spec.root.changes,
    });
    this.#moveTabStop(
      Math.max(
        0,
        rows.findIndex(({ key }) => key === memory.focusKey),
      ),
    );
    this.#line?.update(levelState(folders, this.levels));
    spec.onOpenFiles?.(openFiles);
  }

  #toggle(index: number): void {
    const row = this.#rows[index];
    if (!row) return;
    this.#show(toggleExpansion(this.#expansion(), row.key, !row.expanded));
    // Only rows behind it came or went.
    this.#focusRow(index);
  }

  #pressKey(event: KeyboardEvent): void {
    if (event.altKey || event.ctrlKey || event.metaKey || !TREE_KEYS.has(event.key)) return;
    event.preventDefault();
    const index = this.#indexOf(event);
    const item = this.#items[index];
    if ((event.key === 'Enter' || event.key === ' ') && item?.dataset['highlightId'] !== undefined) {
      item.click();
      return;
    }
    const action = treeKeyAction(this.#rows, index, event.key);
    if (action?.kind === 'focus') this.#focusRow(action.index);
    else if (action) this.#toggle(action.index);
  }

  #indexOf({ target }: Event): number {
    const item = target instanceof Element ? target.closest<HTMLElement>('.ftree-row') : null;
    return Number(item?.dataset['index'] ?? -1);
  }

  #focusRow(index: number): void {
    this.#followFocus(index);
    giveFocus(this.#items[index]);
    this.#items[index]?.scrollIntoView({ block: 'nearest' });
  }

  #followFocus(index: number): void {
    const row = this.#rows[index];
    if (!row) return;
    this.memory.focusKey = row.key;
    this.#moveTabStop(index);
  }

  #moveTabStop(index: number): void {
    if (this.#tabStop) this.#tabStop.tabIndex = -1;
    this.#tabStop = this.#items[index];
    if (this.#tabStop) this.#tabStop.tabIndex = 0;
  }
}

function levelState(rows: readonly FolderRow[], levels: number): LimitLineState {
  const [shown, all] = [formatCount(shownLevels(rows)), formatCount(levels)];
  const more = canOpenLevel(rows);
  const text = more
    ? t({
        de: `${shown} von ${all} Ebenen offen · Strg + Mausrad öffnet `,
        en: `${shown} of ${all} levels open · Ctrl + mouse wheel opens `,
      })
    : t({ de: `Alle ${all} Ebenen offen · `, en: `All ${all} levels open · ` });
  return { text, more, fewer: canCloseLevel(rows) };
}
