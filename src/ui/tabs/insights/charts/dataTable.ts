import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';

export interface TableColumn {
  readonly label: string;
  /** `end` for numbers. */
  readonly align?: 'end';
}

/** The first entry is the head of the row. A cell that is one already is taken as it is. */
export type TableRow = readonly (string | HTMLElement)[];

/** Scrolls sideways where it is too wide. */
export function dataTable(columns: readonly TableColumn[], rows: readonly TableRow[]): HTMLElement {
  const aligned = (cell: HTMLTableCellElement, column: number) => {
    cell.classList.toggle('is-num', columns[column]?.align === 'end');
    return cell;
  };
  const head = columns.map(({ label }, column) => aligned(headCell('col', label), column));
  const body = rows.map((row) =>
    append(
      el('tr'),
      ...row.map((entry, column) => aligned(column === 0 ? headCell('row', entry) : cell(entry), column)),
    ),
  );
  const table = el('table', 'ins-table');
  table.append(append(el('thead'), append(el('tr'), ...head)), append(el('tbody'), ...body));
  return append(el('div', 'ins-table-wrap'), table);
}

export function numberColumn(label: string): TableColumn {
  return { label, align: 'end' };
}

/** The numbers of a chart. Few people open it, so its table is built then. */
export function numbersFold(buildTable: () => HTMLElement): HTMLElement {
  const summary = el('summary', '', t({ de: 'Zahlen als Tabelle', en: 'Numbers as a table' }));
  const fold = append(el('details', 'ins-numbers'), summary);
  fold.addEventListener('toggle', () => fold.append(buildTable()), { once: true });
  return fold;
}

function headCell(scope: 'col' | 'row', content: string | HTMLElement): HTMLTableCellElement {
  const head = append(el('th'), content);
  head.scope = scope;
  return head;
}

function cell(content: string | HTMLElement): HTMLTableCellElement {
  return content instanceof HTMLTableCellElement ? content : append(el('td'), content);
}
