import { MINUTE_MS } from '../../../shared/base/time.js';
import type { UiDay } from '../../../shared/bridge/day.js';
import { addRange, invertRanges, removeRange, type TimeRange } from '../../../shared/day/rangeSelection.js';
import { mergeSpans, type TimelineView, timeToY } from '../../../shared/day/timeline.js';
import { append, clear, el, px } from '../../shared/elements.js';
import { selectionKey } from '../../shared/highlightRanges.js';
import type { DayViewHost } from './contract.js';
import { markHighlightNode } from './highlightMark.js';
import type { SelectionPart } from './parts.js';
import { type DragOutcome, followRangeDrag } from './timeline/rangeDrag.js';
import { type LegendFilter, sameFilter } from './viewState.js';

/** The band ids of the rows about the agents, which arrive after the rest of the right panel. */
const AI_HIGHLIGHT_PREFIX = 'ai';
/** What a click on the tracks does not count as empty room: their items, and the bands that a double-click folds. */
const NOT_EMPTY = '[tabindex], button, .tl-col.is-fenster .fenster-band, .fenster-band.is-foldable';

/** The two marks that the user puts on the axis: the selected time, and the one band of a word or a row. */
export class AxisSelection implements SelectionPart {
  /** What the selection would be if the running drag ended now. */
  #pending: readonly TimeRange[] | null = null;

  constructor(private readonly view: DayViewHost) {}

  wireRangeDrag(handle: HTMLElement, body: HTMLElement, day: UiDay, axis: TimelineView): void {
    const { snapSpans } = this.view.drawn;
    handle.addEventListener('pointerdown', (press) => {
      if (press.button !== 0) return;
      const isAdding = adds(press);
      followRangeDrag(
        press,
        { handle, body, day, axis, snapSpans },
        {
          moved: (range, edgeMs) => {
            this.#pending = this.#withRange(range, isAdding);
            this.renderSelectionOverlay();
            this.#showSnapGuide(edgeMs);
          },
          ended: (outcome) => this.#endDrag(outcome, isAdding),
        },
      );
    });
  }

  wireEmptyClick(body: HTMLElement, handles: readonly HTMLElement[]): void {
    body.addEventListener('click', (event) => {
      const { target } = event;
      if (adds(event) || this.view.selection.length === 0 || !(target instanceof Element)) return;
      const isItem = body.contains(target.closest(NOT_EMPTY));
      if (!isItem && !handles.some((handle) => handle.contains(target))) this.setSelection([]);
    });
  }

  makeSelectable(element: HTMLElement, beginMs: number, endMs: number, ring = true): void {
    // The block of an agent session may reach over midnight.
    const { fromMs = beginMs, toMs = endMs } = this.view.day ?? {};
    const span = { beginMs: Math.max(beginMs, fromMs), endMs: Math.min(endMs, toMs) };
    if (span.endMs <= span.beginMs) return;
    element.classList.add('is-selectable');
    element.role = 'button';
    element.dataset['spanBegin'] = String(span.beginMs);
    element.dataset['spanEnd'] = String(span.endMs);
    if (!ring) element.dataset['spanDetail'] = 'true';
    else if (this.#isSelected(span)) element.classList.add('is-selected');
    element.addEventListener('click', (event) => this.#selectSpan(span, adds(event)));
    element.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' && event.key !== ' ') return;
      event.preventDefault();
      this.#selectSpan(span, adds(event));
    });
  }

  setSelection(ranges: readonly TimeRange[]): void {
    const { view } = this;
    view.selection = [...ranges];
    view.wifiBoxOverride = null;
    this.renderSelectionOverlay();
    view.rightPanelPart.renderRightPanel({});
    this.#markSelectedBlocks();
  }

  setHighlight(id: string | null, ranges: readonly TimeRange[] = [], filter?: LegendFilter): void {
    const { view } = this;
    const filterBefore = view.stickyFilter;
    if (sameFilter(view.stickyFilter, view.highlight?.filter)) view.stickyFilter = null;
    if (id === null || id === view.highlight?.id) {
      view.highlight = null;
    } else {
      view.highlight = { id, ranges: [...ranges], selection: selectionKey(view.selection), ...(filter && { filter }) };
      if (filter) view.stickyFilter = filter;
    }
    this.renderHighlightOverlay();
    if (view.stickyFilter !== filterBefore) view.legendPart.applyFilter();
    this.#markHighlighted();
  }

  refreshHighlight(): void {
    const { view } = this;
    const { highlight } = view;
    if (!highlight) return;
    const selection = selectionKey(view.selection);
    const source = view.highlightSources.get(highlight.id);
    const isAwaited = view.aiPending && highlight.id.startsWith(AI_HIGHLIGHT_PREFIX);
    const isHiddenBySearch = view.searchTerms.length > 0 && highlight.selection === selection;
    if (source) view.highlight = { ...highlight, ranges: [...source.ranges], selection };
    else if (!isAwaited && !isHiddenBySearch) view.highlight = null;
    this.#markHighlighted();
  }

  followFilter(): void {
    const { view } = this;
    if (!view.highlight?.filter || sameFilter(view.stickyFilter, view.highlight.filter)) return;
    view.highlight = null;
    this.renderHighlightOverlay();
    this.#markHighlighted();
  }

  renderSelectionOverlay(): void {
    const { day, drawn, selection } = this.view;
    const { selectionLayer: layer, view: axis } = drawn;
    if (!layer || !axis || !day) return;
    const ranges = this.#pending ?? selection;
    clear(layer);
    layer.classList.toggle('is-active', ranges.length > 0);
    if (ranges.length === 0) return;
    const rest = invertRanges(
      ranges,
      day.fromMs + axis.startMinutes * MINUTE_MS,
      day.fromMs + axis.endMinutes * MINUTE_MS,
    );
    append(layer, ...boxes('sel-dim', rest, day, axis), ...boxes('sel-range', ranges, day, axis));
  }

  renderHighlightOverlay(): void {
    const { day, drawn, highlight } = this.view;
    const { keywordLayer: layer, view: axis } = drawn;
    if (!layer || !axis || !day) return;
    const ranges = mergeSpans(highlight?.ranges ?? []);
    layer.classList.toggle('is-active', ranges.length > 0);
    if (highlight) layer.dataset['highlightId'] = highlight.id;
    else delete layer.dataset['highlightId'];
    layer.replaceChildren(...boxes('tl-keyword-hit', ranges, day, axis));
  }

  #withRange(range: TimeRange, isAdding: boolean): TimeRange[] {
    return isAdding ? addRange(this.view.selection, range) : [range];
  }

  #endDrag(outcome: DragOutcome, isAdding: boolean): void {
    this.#pending = null;
    this.#showSnapGuide(null);
    if (typeof outcome === 'object') {
      this.setSelection(this.#withRange(outcome, isAdding));
      return;
    }
    this.renderSelectionOverlay();
    if (outcome === 'click' && !isAdding) this.#clearAxisMarks();
  }

  /** The band first, so that the panel is rebuilt without it. */
  #clearAxisMarks(): void {
    if (this.view.highlight) this.setHighlight(null);
    if (this.view.selection.length > 0) this.setSelection([]);
  }

  #showSnapGuide(edgeMs: number | null): void {
    const { day, drawn } = this.view;
    const { snapGuide: guide, view: axis } = drawn;
    if (!guide || !axis || !day) return;
    guide.hidden = edgeMs === null;
    if (edgeMs === null) return;
    guide.dataset['edgeMs'] = String(edgeMs);
    guide.style.top = px(timeToY(edgeMs, day.fromMs, axis));
  }

  #selectSpan(span: TimeRange, isAdding: boolean): void {
    const { selection } = this.view;
    const isCovered = selection.some(({ beginMs, endMs }) => beginMs <= span.beginMs && endMs >= span.endMs);
    this.setSelection(isAdding && isCovered ? removeRange(selection, span) : this.#withRange(span, isAdding));
  }

  #isSelected(span: TimeRange): boolean {
    return this.view.selection.some(({ beginMs, endMs }) => beginMs === span.beginMs && endMs === span.endMs);
  }

  #markSelectedBlocks(): void {
    for (const { classList, dataset } of this.view.panel.querySelectorAll<HTMLElement>('[data-span-begin]')) {
      const span = { beginMs: Number(dataset['spanBegin']), endMs: Number(dataset['spanEnd']) };
      classList.toggle('is-selected', dataset['spanDetail'] !== 'true' && this.#isSelected(span));
    }
  }

  #markHighlighted(): void {
    const { drawn, highlight, highlightSources, panel, stickyFilter } = this.view;
    for (const element of panel.querySelectorAll<HTMLElement>('[data-highlight-id]')) {
      // The layer names the band that it shows; it is no source of it.
      if (element === drawn.keywordLayer) continue;
      const id = element.dataset['highlightId'] ?? '';
      markHighlightNode(element, id === highlight?.id, sameFilter(highlightSources.get(id)?.filter, stickyFilter));
    }
  }
}

function adds({ ctrlKey, metaKey }: MouseEvent | KeyboardEvent): boolean {
  return ctrlKey || metaKey;
}

/** One box over each range that has a height on the axis. */
function boxes(className: string, ranges: readonly TimeRange[], { fromMs }: UiDay, axis: TimelineView): HTMLElement[] {
  return ranges.flatMap(({ beginMs, endMs }) => {
    const top = timeToY(beginMs, fromMs, axis);
    const height = timeToY(endMs, fromMs, axis) - top;
    if (height <= 0) return [];
    const box = el('div', className);
    box.style.top = px(top);
    box.style.height = px(height);
    return [box];
  });
}
