import { append, el } from './elements.js';

/** What the tooltip of a piece of data says, in the order in which it is drawn. */
export interface TooltipContent {
  /** What it is. */
  readonly title: string;
  /** When. */
  readonly range?: string;
  /** Where: a path. */
  readonly note?: string;
  /** How much. */
  readonly fields?: readonly (readonly [key: string, value: string])[];
  readonly table?: TooltipTable;
  readonly agentSession?: TooltipAgentSession;
  /** What the figures leave out, and at the very end what a click does. */
  readonly footnotes?: readonly string[];
}

export interface TooltipTable {
  readonly columns: readonly TooltipCell[];
  readonly rows: readonly TooltipRow[];
  /** Under a hairline. */
  readonly footRows?: readonly TooltipRow[];
}

interface Emphasis {
  readonly muted?: boolean;
  readonly strong?: boolean;
}

export interface TooltipRow extends Emphasis {
  readonly header: TooltipCell;
  readonly cells: readonly TooltipCell[];
}

export interface TooltipCell extends Emphasis {
  readonly text: string;
  /** A second, smaller line. */
  readonly sub?: string;
  /** `end` for numbers. */
  readonly align?: 'end';
}

/** Time and usage of an agent session. */
export interface TooltipAgentSession {
  /** Of the work context. */
  readonly colour: string;
  /** Null without any times. `share` is the part of the bar, 0 to 1. */
  readonly layers:
    | readonly { readonly key: string; readonly value: string; readonly label: string; readonly share: number }[]
    | null;
  /** One for each kind of token that was used. */
  readonly columns: readonly { readonly label: string }[];
  readonly labels: { readonly total: string; readonly tokens: string; readonly cost: string; readonly api: string };
  readonly models: readonly TooltipModel[];
  /** At API prices; empty for none. */
  readonly apiTotal: string;
  /** What it cost under a subscription. */
  readonly effectiveTotal?: string;
  readonly effectiveLabel?: string;
  /** Empty for none. */
  readonly summary: string;
}

export interface TooltipModel {
  readonly name: string;
  readonly subagents?: string;
  readonly effective?: string;
  readonly tokenMix: readonly TooltipShare[];
  readonly tokens: string;
  /** Null for a model without a price. */
  readonly costMix: readonly TooltipShare[] | null;
  readonly cost: string;
}

export interface TooltipShare {
  /** `input`, `output`, `cacheWrite` or `cacheRead`. */
  readonly kind: string;
  readonly percent: string;
  readonly share: number;
}

export function contentNodes(content: TooltipContent): Node[] {
  const { title, range, note, fields = [], table, agentSession, footnotes = [] } = content;
  const head: Node[] = [el('strong', '', title)];
  if (range) head.push(el('span', 'tip-range', range));
  const nodes = table || hasModels(agentSession) ? [append(el('div', 'tip-head'), ...head)] : head;
  if (note) nodes.push(el('div', 'tip-note', note));
  if (fields.length > 0) {
    nodes.push(append(el('dl'), ...fields.flatMap(([key, value]) => [el('dt', '', key), el('dd', '', value)])));
  }
  if (table) nodes.push(tableNode(table));
  if (agentSession) nodes.push(agentSessionNode(agentSession));
  return [...nodes, ...footnotes.map((footnote) => el('p', 'tip-footnote', footnote))];
}

export function hasModels(session: TooltipAgentSession | undefined): boolean {
  return session !== undefined && session.models.length > 0;
}

function tableNode({ columns, rows, footRows = [] }: TooltipTable): HTMLTableElement {
  const head = append(el('tr'), ...columns.map((cell) => headerCell(cell, 'col')));
  return append(
    el('table', 'tip-table'),
    append(el('thead'), head),
    append(el('tbody'), ...rows.map(rowNode)),
    footRows.length > 0 && append(el('tfoot'), ...footRows.map(rowNode)),
  );
}

function rowNode(row: TooltipRow): HTMLTableRowElement {
  const cells = row.cells.map((cell) => fillCell(el('td'), cell));
  return append(el('tr', emphasis(row)), headerCell(row.header, 'row'), ...cells);
}

function headerCell(cell: TooltipCell, scope: 'col' | 'row'): HTMLTableCellElement {
  const element = fillCell(el('th'), cell);
  element.scope = scope;
  return element;
}

function fillCell(element: HTMLTableCellElement, cell: TooltipCell): HTMLTableCellElement {
  element.className = `tip-cell ${cell.align === 'end' ? 'is-num ' : ''}${emphasis(cell)}`.trim();
  return append(element, cell.text, cell.sub ? el('span', 'tip-sub', cell.sub) : null);
}

function emphasis({ muted, strong }: Emphasis): string {
  return [muted && 'is-muted', strong && 'is-strong'].filter(Boolean).join(' ');
}

/** The body of an agent session alone. */
export function agentSessionNode(session: TooltipAgentSession): HTMLDivElement {
  const body = el('div', 'tip-session');
  body.style.setProperty('--c', session.colour);
  return append(
    body,
    ...(session.layers ? layerNodes(session.layers) : []),
    hasModels(session) && modelTable(session),
    totalNode(session),
  );
}

function layerNodes(layers: NonNullable<TooltipAgentSession['layers']>): Node[] {
  const bar = decorative(el('div', 'tip-session-bar'));
  for (const { key, share } of layers) {
    if (share <= 0) continue;
    const part = el('span', `is-${key}`);
    part.style.flexGrow = String(share);
    bar.append(part);
  }
  const figures = layers.map(({ key, value, label }) =>
    append(el('span', `tip-session-layer is-${key}`), el('b', '', value), ` ${label}`),
  );
  return [append(el('div', 'tip-session-layers'), ...figures), bar];
}

function modelTable({ columns, labels, models }: TooltipAgentSession): HTMLTableElement {
  const column = (className: string, label: string) => {
    const header = el('th', className, label);
    header.scope = 'col';
    return header;
  };
  const head = append(
    el('tr'),
    el('td'),
    ...columns.map(({ label }) => column('tip-session-kind', label)),
    column('tip-session-sum-head', labels.total),
  );
  const rowHeader = (label: string) => {
    const header = el('th', '', label);
    header.scope = 'row';
    return header;
  };

  const bodies = models.map((model) => {
    const name = el('th');
    name.colSpan = columns.length + 2;
    name.scope = 'rowgroup';
    append(
      name,
      append(
        el('div', 'tip-session-model-line'),
        append(
          el('span', 'tip-session-model-name', model.name),
          model.subagents ? el('span', 'tip-session-tag', model.subagents) : null,
        ),
        // The effective amount of a single model is the total below.
        models.length > 1 && model.effective ? el('span', 'tip-session-effective', model.effective) : null,
      ),
    );
    return append(
      el('tbody', 'tip-session-model'),
      append(el('tr', 'tip-session-model-head'), name),
      append(
        el('tr', 'is-tokens'),
        rowHeader(labels.tokens),
        ...model.tokenMix.map(shareCell),
        el('td', 'tip-session-sum', model.tokens),
      ),
      append(
        el('tr', 'is-cost'),
        rowHeader(labels.cost),
        ...(model.costMix?.map(shareCell) ?? [emptyShare(columns.length)]),
        el('td', 'tip-session-sum', model.cost),
      ),
    );
  });
  return append(el('table', 'tip-session-table'), append(el('thead'), head), ...bodies);
}

function shareCell({ kind, percent, share }: TooltipShare): HTMLTableCellElement {
  const cell = el('td', 'tip-session-share', percent);
  cell.dataset['kind'] = kind;
  const bar = decorative(el('span', 'tip-session-share-bar'));
  if (share > 0) {
    const filling = el('span');
    filling.style.width = `${(Math.min(1, share) * 100).toFixed(2)}%`;
    bar.append(filling);
  }
  cell.append(bar);
  return cell;
}

function emptyShare(columns: number): HTMLTableCellElement {
  const cell = el('td', 'tip-session-share is-empty');
  cell.colSpan = Math.max(1, columns);
  return cell;
}

function totalNode(session: TooltipAgentSession): HTMLElement | null {
  const { apiTotal, effectiveTotal, effectiveLabel = '', labels, summary } = session;
  const amounts = el('div', 'tip-session-amounts');
  if (apiTotal) amounts.append(append(el('span', 'tip-session-api'), el('b', '', apiTotal), ` ${labels.api}`));
  if (effectiveTotal !== undefined) {
    amounts.append(append(el('span'), el('b', '', effectiveTotal), ` ${effectiveLabel}`));
  }
  if (!amounts.hasChildNodes() && !summary) return null;
  return append(
    el('div', 'tip-session-total'),
    amounts.hasChildNodes() && amounts,
    summary ? el('div', 'tip-session-summary', summary) : null,
  );
}

function decorative<Node extends Element>(element: Node): Node {
  element.setAttribute('aria-hidden', 'true');
  return element;
}

/** The content as plain text, a line for each part. */
export function tooltipText(content: TooltipContent): string {
  const { title, range, note, fields = [], table, agentSession, footnotes = [] } = content;
  const lines = [title, range, note, ...fields.map(([key, value]) => `${key}: ${value}`)];
  if (table) {
    lines.push(columnLine(table.columns));
    for (const { header, cells } of [...table.rows, ...(table.footRows ?? [])]) {
      lines.push(columnLine([header, ...cells]));
    }
  }
  if (agentSession) lines.push(...sessionLines(agentSession));
  return [...lines, ...footnotes].filter(Boolean).join('\n');
}

function columnLine(cells: readonly TooltipCell[]): string {
  return cells.map(({ text, sub }) => (sub ? `${text} ${sub}` : text)).join(' | ');
}

function sessionLines(session: TooltipAgentSession): string[] {
  const { layers, columns, labels, models, apiTotal, effectiveTotal, effectiveLabel = '', summary } = session;
  const lines = [(layers ?? []).map(({ label, value }) => `${label} ${value}`).join(' · ')];
  if (models.length > 0) lines.push(['', ...columns.map(({ label }) => label), labels.total].join(' | '));
  for (const { name, subagents, effective, tokenMix, tokens, costMix, cost } of models) {
    lines.push(
      [name, subagents, models.length > 1 && effective].filter(Boolean).join(' · '),
      [labels.tokens, ...tokenMix.map(({ percent }) => percent), tokens].join(' | '),
      [labels.cost, ...(costMix ?? []).map(({ percent }) => percent), cost].join(' | '),
    );
  }
  const amounts = [
    apiTotal && `${apiTotal} ${labels.api}`,
    effectiveTotal !== undefined && `${effectiveTotal} ${effectiveLabel}`.trim(),
  ];
  return [...lines, amounts.filter(Boolean).join(' · '), summary];
}
