import type { UiSignal } from '../../../../../shared/bridge/day.js';
import { formatDuration, formatPercent } from '../../../../../shared/i18n/formatters.js';
import { t } from '../../../../../shared/i18n/texts.js';
import { append, el, markedEl, setChildren } from '../../../../shared/elements.js';
import type { PanelBand } from '../../../../shared/panelBand.js';
import { readString } from '../../../../shared/readString.js';
import { attachTooltip } from '../../../../shared/tooltip.js';
import { type WindowPiece, type WindowTitleRow, windowPieces } from '../../../../shared/windowSummary.js';
import { panelClickNote } from '../../clickNotes.js';
import { paintWindowColour, type TooltipField } from '../../helpers.js';
import { boxRow, DURATION_LABEL, SHARE_LABEL, shareOf, thinBar } from '../boxPieces.js';
import { wireHighlight } from '../panelHighlight.js';
import type { RowLimit } from '../panelLimit.js';
import { RowSearch } from '../rowSearch.js';
import type { PanelDraw } from '../section.js';

// What the boxes of the window titles and of the applications share.

const search = new RowSearch<UiSignal>();
const piecesByDraw = new WeakMap<PanelDraw, readonly WindowPiece[]>();

/** The windows inside the selection that the search finds; worked out once for both boxes. */
export function windowsOf(draw: PanelDraw): readonly WindowPiece[] {
  const { view, day, isSearching } = draw;
  const textOf = ({ data }: UiSignal) => `${readString(data, 'ProcessName')} ${readString(data, 'WindowTitle')}`;
  const match = isSearching ? search.matcher(view.searchTerms, textOf) : undefined;
  const pieces = piecesByDraw.get(draw) ?? windowPieces(day, view.selection, match);
  piecesByDraw.set(draw, pieces);
  return pieces;
}

export function appName(app: string): string {
  return app === '' ? t({ de: 'unbekannt', en: 'unknown' }) : app;
}

/** In the colour of the application's bars in the track. */
export function paintApp({ model }: PanelDraw, element: HTMLElement, app: string): HTMLElement {
  paintWindowColour(element, model.legend.windows.colorIndexByKey.get(app));
  return element;
}

export function appKey(draw: PanelDraw, app: string): HTMLElement {
  return paintApp(draw, el('span', 'swatch is-window window-key'), app);
}

/** A list of titles, as each of its rows needs it. */
export interface TitleList {
  readonly className: string;
  /** Before a title, the id of its band. */
  readonly idPrefix: string;
  readonly totalMs: number;
  readonly longestMs: number;
  /** The list holds several applications, so each row names its own. */
  readonly namesApp: boolean;
  /** What a share is a share of. */
  readonly shareText: (percent: string) => string;
}

export function titleRow(draw: PanelDraw, { title, app, ms, spans }: WindowTitleRow, list: TitleList): HTMLElement {
  const { view } = draw;
  const percent = formatPercent(shareOf(ms, list.totalMs));
  const label = markedEl('span', 'window-row-label', title, view.searchTerms);
  const row = boxRow(list.className, [list.namesApp && appKey(draw, app), label], percent, formatDuration(ms));
  append(paintApp(draw, row, app), thinBar(shareOf(ms, list.longestMs)));
  attachTooltip(row, () => {
    const fields: TooltipField[] = [
      [t(DURATION_LABEL), formatDuration(ms)],
      [t(SHARE_LABEL), list.shareText(percent)],
    ];
    if (list.namesApp) fields.unshift([t({ de: 'Anwendung', en: 'Application' }), appName(app)]);
    return { title, fields, ...panelClickNote(spans) };
  });
  wireHighlight(view, row, `${list.idPrefix}${title}`, spans);
  return row;
}

export interface WindowList<Item> {
  readonly className: string;
  readonly items: readonly Item[];
  readonly limit: RowLimit;
  readonly buildRow: (item: Item) => HTMLElement;
  /** The row of the band on the axis stays on screen beyond the limit. */
  readonly ownsBand: (item: Item, id: string) => boolean;
}

/** A search shows all that it found; else rows are built when the limit first shows them. */
export function appendWindowList<Item>(draw: PanelDraw, band: PanelBand, spec: WindowList<Item>): void {
  const { items } = spec;
  const list = el('div', spec.className);
  list.dataset['total'] = String(items.length);
  band.body.append(list);
  if (draw.isSearching) {
    for (const item of items) list.append(spec.buildRow(item));
    return;
  }
  const built = new Map<Item, HTMLElement>();
  spec.limit.wire(band, items.length, (limit) => {
    const id = draw.view.highlight?.id;
    const marked = id === undefined ? [] : items.slice(limit).filter((item) => spec.ownsBand(item, id));
    const rows = [...items.slice(0, limit), ...marked.slice(0, 1)].map((item) => {
      const row = built.get(item) ?? spec.buildRow(item);
      built.set(item, row);
      return row;
    });
    setChildren(list, rows);
  });
}
