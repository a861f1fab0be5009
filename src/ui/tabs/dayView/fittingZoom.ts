import type { UiDay } from '../../../shared/bridge/day.js';
import { minutesOfDay, type TimelineSpan, type TimelineView, workSpan } from '../../../shared/day/timeline.js';
import { todayKey } from '../../../shared/i18n/formatters.js';
import { el } from '../../shared/elements.js';
import { NON_SPANNING_TYPES, RESIZE_DEBOUNCE_MS } from './constants.js';
import type { DayViewHost } from './contract.js';
import { applyPanelWidth } from './panelWidth.js';
import type { ZoomPart } from './parts.js';
import type { MinuteRange, ScrollAnchor } from './viewState.js';

const SCROLL_TOLERANCE_PX = 2;

/** Fits the axis into the window and keeps it where it stands. It offers no controls of its own. */
export class FittingZoom implements ZoomPart {
  #watch: ResizeObserver | null = null;
  #debounce: ReturnType<typeof setTimeout> | undefined;
  /** Where the last draw put the axis. */
  #placedPx = 0;

  constructor(private readonly view: DayViewHost) {}

  buildZoomControls(helpButton: HTMLElement | null): HTMLElement {
    const controls = el('div', 'tl-zoom');
    if (helpButton) controls.append(helpButton);
    return controls;
  }

  updateZoomButtons(): void {}
  handleZoomKey(): void {}
  setZoom(): void {}

  /** Whoever scrolls away from the working day is not taken back to it by the next draw. */
  wireScrollZoom(scroll: HTMLElement): void {
    scroll.addEventListener('scroll', () => {
      if (Math.abs(scroll.scrollTop - this.#placedPx) > SCROLL_TOLERANCE_PX) this.view.autoFollow = false;
    });
  }

  workSpanOf(day: UiDay): MinuteRange | null {
    const isLive = day.dayKey === todayKey();
    const minutesOf = ({ beginMs, endMs }: TimelineSpan) => ({
      beginMinute: minutesOfDay(Math.max(beginMs, day.fromMs), day.fromMs),
      endMinute: minutesOfDay(Math.min(endMs ?? (isLive ? day.nowMs : beginMs), day.toMs), day.fromMs),
    });
    const work: TimelineSpan[] = [
      ...day.signals.filter(({ type }) => type === 'user.active'),
      ...day.sessions.flatMap(({ blocks }) => blocks),
    ];
    const spans = work.length > 0 ? work : day.signals.filter(({ type }) => !NON_SPANNING_TYPES.has(type));
    const now = isLive && spans.length > 0 ? [{ beginMs: day.nowMs, endMs: day.nowMs }] : [];
    return workSpan([...spans, ...now].map(minutesOf));
  }

  currentAnchor(): ScrollAnchor | null {
    const { scroll, view } = this.view.drawn;
    if (!scroll || !view) return null;
    return { minute: view.startMinutes + (scroll.scrollTop / view.pixelsPerHour) * 60, offsetPx: 0 };
  }

  applyScroll(_day: UiDay, axis: TimelineView): void {
    const { drawn, autoFollow, scrollAnchor } = this.view;
    this.view.scrollAnchor = null;
    const fitStart = autoFollow ? drawn.fitSpan?.startMinutes : undefined;
    const minute = fitStart ?? scrollAnchor?.minute ?? axis.startMinutes;
    drawn.scroll?.scrollTo({ top: ((minute - axis.startMinutes) / 60) * axis.pixelsPerHour, behavior: 'instant' });
    this.#placedPx = drawn.scroll?.scrollTop ?? 0;
  }

  watchResize(row: HTMLElement): void {
    this.stopResizeWatch();
    this.#watch = new ResizeObserver(() => {
      clearTimeout(this.#debounce);
      this.#debounce = setTimeout(() => this.#answerResize(row), RESIZE_DEBOUNCE_MS);
    });
    this.#watch.observe(row);
  }

  stopResizeWatch(): void {
    clearTimeout(this.#debounce);
    this.#watch?.disconnect();
  }

  #answerResize(row: HTMLElement): void {
    const { drawn, panelWidth, visible, zoomMode } = this.view;
    if (!visible || !drawn.scroll) return;
    if (panelWidth !== null) applyPanelWidth(row, drawn.panelSplitter, panelWidth);
    const height = drawn.axisHeight();
    // A draw reports the size of its own new row, and that must not cause the next one.
    const isNew = height > 0 && Math.abs(height - drawn.availablePx) >= 1;
    if (isNew && typeof zoomMode !== 'number') this.view.render();
  }
}
