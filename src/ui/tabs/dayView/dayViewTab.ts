import { MINUTE_MS } from '../../../shared/base/time.js';
import type { UiPairing } from '../../../shared/bridge/pairing.js';
import { addRange } from '../../../shared/day/rangeSelection.js';
import { buildSnapEdges } from '../../../shared/day/snapEdges.js';
import { clampZoom } from '../../../shared/day/timeline.js';
import type { DayViewArea } from '../../areaContract.js';
import { DayView } from './dayView.js';

/** The day view as the window sees it. */
export class DayViewTab implements DayViewArea {
  readonly #view: DayView;

  constructor(panel: HTMLElement) {
    this.#view = new DayView(panel);
  }

  get onRendered(): DayViewArea['onRendered'] {
    return this.#view.onRendered;
  }

  set onRendered(listener: DayViewArea['onRendered']) {
    this.#view.onRendered = listener;
  }

  get onOpenTab(): DayViewArea['onOpenTab'] {
    return this.#view.onOpenTab;
  }

  set onOpenTab(open: DayViewArea['onOpenTab']) {
    this.#view.onOpenTab = open;
  }

  get onOpenSettings(): DayViewArea['onOpenSettings'] {
    return this.#view.onOpenSettings;
  }

  set onOpenSettings(open: DayViewArea['onOpenSettings']) {
    this.#view.onOpenSettings = open;
  }

  get dayKey(): string {
    return this.#view.dayKey;
  }

  setPlatform(platform: string): void {
    this.#view.platform = platform;
  }

  activate(): Promise<void> {
    return this.#view.activate();
  }

  deactivate(): void {
    this.#view.deactivate();
  }

  setWindowHidden(hidden: boolean): void {
    this.#view.setWindowHidden(hidden);
  }

  forgetRecorded(): void {
    this.#view.forgetRecorded();
  }

  load(dayKey: string): Promise<void> {
    return this.#view.load(dayKey);
  }

  startOn(dayKey: string): void {
    this.#view.startOn(dayKey);
  }

  setPairing(pairing: UiPairing): void {
    void this.#view.setPairing(pairing);
  }

  reloadNotes(): void {
    this.#view.reloadNotes();
  }

  render(): void {
    this.#view.render();
  }

  startInDetailsForTest(): void {
    this.#view.setMode('details');
  }

  selectMinutesForTest(start: number, end: number): boolean {
    const { day, selection, selectionPart } = this.#view;
    if (!day) return false;
    const range = { beginMs: day.fromMs + start * MINUTE_MS, endMs: day.fromMs + end * MINUTE_MS };
    selectionPart.setSelection(addRange(selection, range));
    return true;
  }

  clearSelectionForTest(): void {
    this.#view.selectionPart.setSelection([]);
  }

  selectionMinutesForTest(): readonly (readonly [start: number, end: number])[] {
    return this.#view.selection.map(({ beginMs, endMs }) => [this.#minuteOf(beginMs), this.#minuteOf(endMs)] as const);
  }

  snapEdgesForTest(): readonly number[] {
    const { day, drawn } = this.#view;
    return day ? buildSnapEdges(day.fromMs, day.toMs, drawn.snapSpans).map((edge) => this.#minuteOf(edge)) : [];
  }

  zoomForTest(): { readonly mode: string | number; readonly pixelsPerHour: number } {
    const { drawn, zoomMode } = this.#view;
    return { mode: zoomMode, pixelsPerHour: drawn.view?.pixelsPerHour ?? 0 };
  }

  setZoomForTest(mode: 'auto' | 'day' | number): void {
    this.#view.zoomPart.setZoom(typeof mode === 'number' ? clampZoom(mode) : mode);
  }

  keywordHighlightForTest(): string | null {
    return this.#view.highlightedKeyword();
  }

  highlightIdForTest(): string | null {
    return this.#view.highlight?.id ?? null;
  }

  cloudWordsForTest(): number {
    return this.#view.drawn.model?.keywords.length ?? 0;
  }

  #minuteOf(atMs: number): number {
    return (atMs - (this.#view.day?.fromMs ?? atMs)) / MINUTE_MS;
  }
}
