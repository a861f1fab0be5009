import type { UiDay } from '../../../../shared/bridge/day.js';
import type { HintSource } from '../../../../shared/day/emptyHint.js';
import { hourMarks, type TimelineView, viewHeight } from '../../../../shared/day/timeline.js';
import { t, tf } from '../../../../shared/i18n/texts.js';
import { agentLogoIcon } from '../../../shared/agentLogo.js';
import { isAgentTrack } from '../../../shared/agentTracks.js';
import { append, el, px } from '../../../shared/elements.js';
import { PANEL_WIDTH_MIN } from '../../../shared/paneSplitter.js';
import { AKTIV_TRACK_PX, FALLBACK_SCROLL_PX, TIME_COLUMN_PX } from '../constants.js';
import type { DayViewHost } from '../contract.js';
import { trackEmptyNote } from '../emptyNotes.js';
import { isLiveDay } from '../helpers.js';
import { applyPanelWidth, buildPanelSplitter } from '../panelWidth.js';
import { drawTracker } from '../tracks/recorderStrip.js';
import type { HeadDraw, Track, TrackDraw, Tracks } from '../tracks/track.js';
import { type TimelineTrack, type TrackId, visibleTracks } from '../trackTable.js';
import { axisNote, hourLines, liveMark, timeGutter, zoomNote } from './axis.js';
import { hourHeight } from './hourHeight.js';
import { drawNowLine, moveNowLine } from './nowLine.js';
import { axisMinutesOf, workSpanOf } from './workingDay.js';

/** The tracks that say at their top why they are empty, with the source of their signals. */
const HINTED_TRACKS: readonly (readonly [TrackId, HintSource])[] = [
  ['fenster', 'windows'],
  ['claude', 'claude'],
  ['git', 'git'],
  ['dateien', 'files'],
];

/** A drawn track with its elements. */
interface Lane {
  readonly id: TrackId;
  readonly label: string;
  readonly track: Track;
  /** What the row's minimum counts for it. */
  readonly minPx: number;
  readonly head: HTMLElement;
  readonly column: HTMLElement;
}

interface Frame {
  /** Holds the timeline and the right panel. */
  readonly row: HTMLElement;
  readonly scroll: HTMLElement;
  readonly body: HTMLElement;
  readonly gutter: HTMLElement;
  readonly lanes: readonly Lane[];
}

/**
 * Builds the timeline of a draw into the panel. The height of an hour is a measurement of the window, which fixes the
 * order: everything that takes room around the axis is in the document before the room is measured, and the tracks draw
 * into columns that nothing moves any more.
 */
export class TimelineLayoutPart {
  constructor(
    private readonly view: DayViewHost,
    private readonly tracks: Tracks,
  ) {}

  buildTimeline(header: HTMLElement, draw: HeadDraw): void {
    const { view } = this;
    const { drawn, panel } = view;
    const { day, counters } = draw;

    const row = append(el('div', 'today-main'), header);
    panel.append(row);
    const lanes = visibleTracks(day).map((entry) => this.#buildLane(entry, draw));
    const rowMinPx = lanes.reduce((sum, { minPx }) => sum + minPx, TIME_COLUMN_PX);
    counters['rowMinPx'] = rowMinPx;

    const head = append(el('div', 'tl-head'), this.#buildTimeHead(), ...lanes.map((lane) => lane.head));
    const body = el('div', 'tl-body');
    const scroll = append(el('div', 'tl-scroll'), head, body);
    const note = el('div', 'timeline-note', axisNote(day));
    drawn.head = head;
    drawn.scroll = scroll;
    drawn.rightPanel = el('div', 'draft');
    append(row, append(timelineRegion(), scroll, note), drawn.rightPanel);
    drawn.panelSplitter = buildPanelSplitter(view, row, () => drawn.rightPanel?.offsetWidth ?? PANEL_WIDTH_MIN);
    applyPanelWidth(row, drawn.panelSplitter, view.panelWidth);
    setMinWidth(scroll, [head, body], rowMinPx);
    for (const { track } of lanes) track.fitHead?.();
    scroll.style.setProperty('--tl-head-h', px(head.offsetHeight));

    const axis = this.#fitAxis(day);
    const gutter = timeGutter(day, axis);
    for (const { column } of lanes) column.append(...hourLines(day, axis));
    append(body, gutter, ...lanes.map(({ column }) => column), ...this.#buildOverlays());
    describeAxis(body, axis);
    if (drawn.fitSpan) {
      body.dataset['fitStartMinutes'] = String(drawn.fitSpan.startMinutes);
      body.dataset['fitEndMinutes'] = String(drawn.fitSpan.endMinutes);
    }
    note.append(` · ${zoomNote(axis, view.zoomMode)}`);
    if (isLiveDay(day)) note.prepend(liveMark(view.ageText()), ' · ');
    if (drawNowLine(body, gutter, day, axis)) counters['nowLine'] = 1;
    counters['hourLines'] = hourMarks(axis).length;
    counters['pixelsPerHour'] = axis.pixelsPerHour;

    this.#drawTracks(lanes, { ...draw, view: axis });
    this.#wire({ row, scroll, body, gutter, lanes }, { ...draw, view: axis });
  }

  /** Moves the now line of an unchanged day; false when that takes a draw. */
  moveNow(day: UiDay): boolean {
    return moveNowLine(this.view.panel, day, this.view.drawn.view);
  }

  /** Hands the finished timeline to the parts around it, the keyboard last: it may take the focus back. */
  #wire({ row, scroll, body, gutter, lanes }: Frame, { day, view: axis, counters }: TrackDraw): void {
    const { keysPart, legendPart, rightPanelPart, selectionPart, zoomPart } = this.view;
    const aktiv = lanes.filter(({ id }) => id === 'aktiv').map(({ column }) => column);
    const handles = [gutter, ...aktiv];
    for (const handle of handles) {
      handle.classList.add('is-range-handle');
      selectionPart.wireRangeDrag(handle, body, day, axis);
    }
    selectionPart.wireEmptyClick(body, handles);
    rightPanelPart.renderRightPanel(counters);
    selectionPart.renderSelectionOverlay();
    zoomPart.wireScrollZoom(scroll);
    zoomPart.applyScroll(day, axis);
    zoomPart.watchResize(row);
    legendPart.wireHeadKeys();
    keysPart.attach(body, lanes);
  }

  #buildLane(entry: TimelineTrack, draw: HeadDraw): Lane {
    const { id, label } = entry;
    const track = this.tracks[id];
    const ownPx = track.width?.(draw) ?? null;
    if (ownPx !== null || id === 'fenster') draw.counters[`${id}TrackPx`] = ownPx ?? 0;

    const head = el('div', `tl-track-head is-${id}`);
    const column = el('div', `tl-col is-${id}`);
    const { flex, minPx, isGrowing } = sizeOf(entry, ownPx);
    // The same rule for both: they resolve the same share of the same width.
    head.style.flex = flex;
    column.style.flex = flex;
    column.classList.toggle('grow', isGrowing);
    append(head, append(el('div', 'tl-head-label'), isAgentTrack(id) && agentLogoIcon(id), label));
    track.drawHead?.(head, draw);
    return { id, label, track, minPx, head, column };
  }

  #buildTimeHead(): HTMLElement {
    const { legendPart, zoomPart } = this.view;
    const head = el('div', 'tl-track-head is-zeit');
    head.style.flex = `0 0 ${px(TIME_COLUMN_PX)}`;
    head.append(zoomPart.buildZoomControls(legendPart.buildHelpButton()));
    return head;
  }

  #buildOverlays(): HTMLElement[] {
    const { drawn } = this.view;
    drawn.selectionLayer = el('div', 'tl-selection');
    drawn.keywordLayer = el('div', 'tl-keywords');
    drawn.snapGuide = el('div', 'tl-snap-guide');
    drawn.snapGuide.hidden = true;
    return [drawn.selectionLayer, drawn.keywordLayer, drawn.snapGuide];
  }

  #fitAxis(day: UiDay): TimelineView {
    const { drawn, zoomMode, zoomPart } = this.view;
    drawn.availablePx = drawn.axisHeight() || FALLBACK_SCROLL_PX;
    drawn.fitSpan = zoomMode === 'auto' ? workSpanOf(day) : null;
    const endMinutes = axisMinutesOf(day);
    const pixelsPerHour = hourHeight(zoomMode, drawn.availablePx, drawn.fitSpan, endMinutes);
    drawn.view = { startMinutes: 0, endMinutes, pixelsPerHour };
    zoomPart.updateZoomButtons(drawn.view);
    return drawn.view;
  }

  #drawTracks(lanes: readonly Lane[], draw: TrackDraw): void {
    const { view } = this;
    for (const { track, column, head } of lanes) track.draw(column, draw, head);
    const aktiv = lanes.find(({ id }) => id === 'aktiv');
    if (aktiv) drawTracker(aktiv.column, draw);

    for (const { id, label, track, column } of lanes) {
      const isEmpty = !draw.counters[id];
      const expected = isEmpty ? track.expected(draw) : 0;
      if (expected > 0) draw.problems.push(brokenTrack(label, expected));
      const source = HINTED_TRACKS.find(([hinted]) => hinted === id)?.[1];
      if (source === undefined) continue;
      const hint = view.emptyHint(source);
      // The head of the Claude track says already that there is no session.
      const isNoted = isEmpty && expected === 0 && (id !== 'claude' || hint.settingsSection !== null);
      draw.counters[`${id}EmptyNote`] = isNoted ? 1 : 0;
      if (isNoted) column.append(trackEmptyNote(hint, view.onOpenSettings));
    }
    view.drawn.sourceTargets = lanes.map(({ column }) => column);
  }
}

/** @param ownPx the width by the track's sub-columns */
function sizeOf(entry: TimelineTrack, ownPx: number | null) {
  if (ownPx === null && 'grow' in entry) {
    return { flex: `${entry.grow} 1 ${px(entry.basisPx)}`, minPx: entry.basisPx, isGrowing: true };
  }
  const fixedPx = ownPx ?? ('width' in entry ? entry.width : 0);
  return { flex: `0 0 ${px(fixedPx)}`, minPx: fixedPx, isGrowing: false };
}

function timelineRegion(): HTMLElement {
  const region = el('div', 'timeline');
  region.role = 'region';
  region.setAttribute('aria-labelledby', 'tl-title');
  const title = el('h2', 'sr-only', t({ de: 'Zeitachse', en: 'Timeline' }));
  title.id = 'tl-title';
  region.setAttribute('aria-describedby', 'tl-keys');
  const keys = el(
    'p',
    'sr-only',
    t({
      de: 'Tab wechselt die Spur. Pfeil auf und ab gehen in der Zeit zum vorigen oder nächsten Eintrag, Pfeil links und rechts zur Nachbarspalte, Pos1 und Ende zum ersten und letzten Eintrag der Spur.',
      en: 'Tab moves to the next track. Arrow up and down go to the previous or next entry in time, arrow left and right to the neighbouring column, Home and End to the first and last entry of the track.',
    }),
  );
  keys.id = 'tl-keys';
  return append(region, title, keys);
}

/** A row wider than its container scrolls sideways instead of squeezing a track. */
function setMinWidth(scroll: HTMLElement, rows: readonly HTMLElement[], minPx: number): void {
  // What the container reserves for its scrollbar would cut the last track off.
  const gutterPx = minPx > scroll.clientWidth ? scroll.offsetWidth - scroll.clientWidth : 0;
  for (const row of rows) row.style.minWidth = px(minPx + gutterPx);
  scroll.style.setProperty('--tl-time-w', px(TIME_COLUMN_PX));
  scroll.style.setProperty('--tl-sticky-w', px(TIME_COLUMN_PX + AKTIV_TRACK_PX));
}

function describeAxis(body: HTMLElement, view: TimelineView): void {
  body.style.height = px(viewHeight(view));
  body.dataset['startMinutes'] = String(view.startMinutes);
  body.dataset['endMinutes'] = String(view.endMinutes);
  body.dataset['pixelsPerHour'] = String(view.pixelsPerHour);
}

function brokenTrack(label: string, expected: number): string {
  return tf(
    {
      de: (name: string, n: number) => `Spur "${name}" ist leer, obwohl ${n} Signale dazu vorliegen.`,
      en: (name: string, n: number) => `Track “${name}” is empty although there are ${n} signals for it.`,
    },
    label,
    expected,
  );
}
