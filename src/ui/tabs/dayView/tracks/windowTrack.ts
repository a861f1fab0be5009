import type { WindowLegend } from '../../../../shared/day/legend.js';
import { pixelsToMs } from '../../../../shared/day/timeline.js';
import { formatCount, formatDuration } from '../../../../shared/i18n/formatters.js';
import { t, tf } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { formatLegendDuration } from '../../../shared/legendTimes.js';
import { attachHint, hideTooltip } from '../../../shared/tooltip.js';
import {
  type AppLane,
  type AppLanes,
  appLanes,
  buildAppLanes,
  buildWindowStripes,
  OTHER_LANE_KEY,
  prepareSegments,
  type WindowBlock,
} from '../../../shared/windowLanes.js';
import { APPS_MAX_COLUMNS, FENSTER_COLUMN_PX, FENSTER_TRACK_MIN_PX, WINDOW_JOIN_PX } from '../constants.js';
import type { DayViewHost } from '../contract.js';
import { byType, windowColour } from '../helpers.js';
import { windowTrackIcon } from '../icons.js';
import { readFensterCollapsed, writeFensterCollapsed } from '../storedChoices.js';
import { focusToggle, type HeadToggle, onDoubleClick, onPress } from './folds.js';
import { type ColumnBand, drawColumnBands } from './nameBands.js';
import { columnTrackWidth, oncePerDraw } from './subColumns.js';
import { bracketOf, drawSubHead } from './subHead.js';
import type { HeadDraw, Track, TrackDraw } from './track.js';
import { windowBar } from './windowBar.js';

/**
 * A double-click on the bracket ends with a double-click event on the head that the first click drew. So soon after the
 * bracket it would undo the fold.
 */
const BRACKET_GUARD_MS = 600;

/** Which application was in front: a sub-column for each, or all windows in one as they followed each other. */
export class WindowTrack implements Track {
  #isFolded = readFensterCollapsed();
  /** The applications beyond the limit have sub-columns too, for as long as the window lives. */
  #showsAll = false;
  #bracketUsedAt = Number.NEGATIVE_INFINITY;

  readonly #segmentsOf = oncePerDraw(({ day }) =>
    prepareSegments(byType(day.signals, 'window.active'), day.fromMs, day.toMs),
  );

  constructor(private readonly view: DayViewHost) {}

  width(draw: HeadDraw): number | null {
    const { legend, maxLanes } = this.#applications(draw);
    const lanes = appLanes(this.#segmentsOf(draw), legend, maxLanes);
    if (lanes.length === 0) return null;
    return this.#isFolded ? FENSTER_COLUMN_PX + 2 : columnTrackWidth(lanes.length, FENSTER_TRACK_MIN_PX);
  }

  drawHead(head: HTMLElement, draw: HeadDraw): void {
    // Filled when the track draws, after the room for the axis was measured.
    drawSubHead(head, [{ label: '\u00a0' }]);
    const name = head.querySelector<HTMLElement>('.tl-head-label');
    if (!name) return;
    if (this.width(draw) !== null) this.#wireHeadFold(head, name);
    this.#addSwitch(name, draw);
  }

  draw(column: HTMLElement, draw: TrackDraw, head: HTMLElement): void {
    this.view.legendPart.addFilterTarget('fenster', column);
    column.classList.toggle('is-folded', this.#isFolded);
    const drawn = this.#lanes(draw);
    const { lanes, blocks } = drawn;
    if (lanes.length > 0) {
      head.querySelector('.tl-subhead')?.remove();
      const bands = this.#isFolded
        ? this.#drawFoldedHeads(column, head, drawn)
        : this.#drawHeads(column, head, drawn, draw);
      for (const band of bands) {
        onDoubleClick(band, () => this.#foldByDoubleClick());
        band.addEventListener('mouseenter', () => head.classList.add('is-pointed'));
        band.addEventListener('mouseleave', () => head.classList.remove('is-pointed'));
      }
    }
    const bars = blocks.flatMap((block) => windowBar(block, lanes[block.lane], this.#isFolded, draw) ?? []);
    append(column, ...bars);

    const { counters, problems } = draw;
    counters['fenster'] = bars.length;
    counters['fensterLanes'] = this.#isFolded ? Math.min(1, lanes.length) : lanes.length;
    counters['fensterCollapsed'] = this.#isFolded ? 1 : 0;
    if (bars.length === 0 && this.expected(draw) > 0) {
      problems.push(
        t({
          de: 'Fenstersegmente vorhanden, aber keines gezeichnet.',
          en: 'There are window segments, but none was drawn.',
        }),
      );
    }
  }

  expected({ day }: HeadDraw): number {
    return byType(day.signals, 'window.active').length;
  }

  #lanes(draw: TrackDraw): AppLanes {
    const segments = this.#segmentsOf(draw);
    if (this.#isFolded) return buildWindowStripes(segments, draw.model.legend.windows, APPS_MAX_COLUMNS);
    const { legend, maxLanes } = this.#applications(draw);
    return buildAppLanes(segments, legend, { joinMs: pixelsToMs(WINDOW_JOIN_PX, draw.view), maxLanes });
  }

  /** The legend whose first entries get a sub-column, and how many do. */
  #applications({ model }: HeadDraw): { readonly legend: WindowLegend; readonly maxLanes: number } {
    const { windows } = model.legend;
    if (!this.#showsAll) return { legend: windows, maxLanes: APPS_MAX_COLUMNS };
    const rest = windows.rest.map(({ label, durationMs }) => {
      return { key: label, label, durationMs, colorIndex: windows.colorIndexByKey.get(label) ?? 0 };
    });
    const entries = [...windows.entries, ...rest];
    return { legend: { ...windows, entries, rest: [] }, maxLanes: entries.length };
  }

  #drawHeads(
    column: HTMLElement,
    head: HTMLElement,
    { lanes, blocks }: AppLanes,
    draw: TrackDraw,
  ): readonly HTMLElement[] {
    const times = lanes.map((_, index) => foregroundMs(blocks.filter(({ lane }) => lane === index)));
    const inFront = {
      de: (name: string, time: string) => `${name} · ${time} im Vordergrund`,
      en: (name: string, time: string) => `${name} · ${time} in the foreground`,
    };
    const bands = lanes.map((lane, index): ColumnBand => {
      const title = tf(inFront, laneTitle(lane), formatDuration(times[index] ?? 0));
      return { key: lane.key, label: lane.label, colour: colourOf(lane), title: `${title}\n${this.#foldHint()}` };
    });
    const cells = lanes.map((lane, index) => {
      return { label: formatLegendDuration(times[index] ?? 0), widthPx: FENSTER_COLUMN_PX, hint: laneTitle(lane) };
    });
    const bracket = bracketOf(lanes.map(colourOf), FENSTER_COLUMN_PX);
    drawSubHead(head, [{ cells, toggle: this.#bracketToggle(), bracket }]);
    const elements = drawColumnBands(column, 'fenster', bands, this.view.legendPart);
    const other = elements[lanes.findIndex(({ key }) => key === OTHER_LANE_KEY)];
    if (other) this.#wireOtherBand(other, hiddenApps(draw));
    return elements;
  }

  #drawFoldedHeads(column: HTMLElement, head: HTMLElement, { lanes, blocks }: AppLanes): readonly HTMLElement[] {
    const totalMs = foregroundMs(blocks);
    const total = formatDuration(totalMs);
    const columnsText = {
      de: (count: string) => `${count} Spalten in einer · ${total} im Vordergrund`,
      en: (count: string) => `${count} columns in one · ${total} in the foreground`,
    };
    drawSubHead(head, [
      {
        label: formatLegendDuration(totalMs),
        widthPx: FENSTER_COLUMN_PX,
        hint: t({
          de: `${total} im Vordergrund, alle Anwendungen`,
          en: `${total} in the foreground, all applications`,
        }),
        toggle: this.#bracketToggle(),
        bracket: bracketOf(lanes.map(colourOf)),
      },
    ]);
    const band: ColumnBand = {
      label: t({ de: 'alle Anwendungen', en: 'all applications' }),
      colour: 'var(--neutral)',
      title: `${tf(columnsText, formatCount(lanes.length))}\n${this.#foldHint()}`,
    };
    return drawColumnBands(column, 'fenster', [band], this.view.legendPart);
  }

  #wireHeadFold(head: HTMLElement, name: HTMLElement): void {
    head.classList.add('is-foldable');
    onDoubleClick(head, () => this.#foldByDoubleClick());
    const what = this.#foldLabel();
    const gesture = t({
      de: `Klick auf die Klammer oder Doppelklick: ${what}`,
      en: `Click the bracket or double-click: ${what}`,
    });
    if (!this.#isFolded) {
      attachHint(name, gesture);
      return;
    }
    // The head of one column is too narrow for the name.
    const label = name.textContent;
    name.replaceChildren(windowTrackIcon());
    name.role = 'img';
    name.ariaLabel = label;
    attachHint(name, `${label} · ${gesture}`);
  }

  /** "+4" opens the applications that share a sub-column, "weniger" puts them back. */
  #addSwitch(name: HTMLElement, draw: HeadDraw): void {
    const hidden = hiddenApps(draw);
    if (hidden === 0 && !this.#showsAll) return;
    const count = formatCount(hidden);
    const label = this.#showsAll
      ? t({
          de: 'Weitere Anwendungen wieder in „andere“ zusammenfassen',
          en: 'Put the other applications back into “other”',
        })
      : t({
          de: `„andere“ aufklappen: ${count} weitere Anwendungen als eigene Spalten`,
          en: `Open “other”: ${count} more applications as columns of their own`,
        });
    const button = el('button', 'tl-head-more', this.#showsAll ? t({ de: 'weniger', en: 'fewer' }) : `+${count}`);
    button.type = 'button';
    // It changes nothing while all applications share one column, which has no room for it either.
    button.hidden = this.#isFolded;
    button.ariaLabel = label;
    button.ariaExpanded = String(this.#showsAll);
    attachHint(button, label);
    button.addEventListener('click', (event) => {
      event.stopPropagation();
      if (event.detail > 1) return;
      this.#toggleAll();
    });
    button.addEventListener('dblclick', (event) => event.stopPropagation());
    name.after(button);
  }

  #wireOtherBand(band: HTMLElement, hidden: number): void {
    const name = band.querySelector<HTMLElement>('.fenster-band-name');
    if (hidden === 0 || !name) return;
    const count = formatCount(hidden);
    name.classList.add('is-legend-head');
    name.role = 'button';
    name.tabIndex = -1;
    name.ariaLabel = t({
      de: `andere: ${count} weitere Anwendungen als eigene Spalten zeigen`,
      en: `other: show ${count} more applications as columns of their own`,
    });
    onPress(name, () => this.#toggleAll());
  }

  #bracketToggle(): HeadToggle {
    const what = this.#foldLabel();
    return {
      isOpen: !this.#isFolded,
      label: t({ de: `Fenster: ${what}`, en: `Windows: ${what}` }),
      onToggle: () => {
        this.#toggleFold();
        // After the draw, which on a long day would use up the guard.
        this.#bracketUsedAt = performance.now();
        focusToggle(this.view.drawn.head, 'fenster');
      },
    };
  }

  #foldLabel(): string {
    return this.#isFolded
      ? t({ de: 'eine Spalte je Anwendung zeigen', en: 'show one column per application' })
      : t({ de: 'Anwendungen in eine Spalte zusammenfassen', en: 'merge the applications into one column' });
  }

  #foldHint(): string {
    return t({ de: `Doppelklick: ${this.#foldLabel()}`, en: `Double-click: ${this.#foldLabel()}` });
  }

  #foldByDoubleClick(): void {
    if (performance.now() - this.#bracketUsedAt >= BRACKET_GUARD_MS) this.#toggleFold();
  }

  #toggleFold(): void {
    this.#isFolded = !this.#isFolded;
    writeFensterCollapsed(this.#isFolded);
    hideTooltip();
    this.view.render();
  }

  #toggleAll(): void {
    this.#showsAll = !this.#showsAll;
    hideTooltip();
    this.view.render();
    this.view.drawn.head?.querySelector<HTMLElement>('.is-fenster .tl-head-more')?.focus({ preventScroll: true });
  }
}

/** How many applications share a sub-column while "andere" is closed. */
function hiddenApps({ model }: HeadDraw): number {
  const { entries, rest } = model.legend.windows;
  return Math.max(0, entries.length + rest.length - APPS_MAX_COLUMNS);
}

function colourOf({ colorIndex }: AppLane): string {
  return windowColour(colorIndex);
}

function laneTitle({ key, label }: AppLane): string {
  return key === OTHER_LANE_KEY
    ? t({ de: 'weitere Anwendungen und geschwärzte Fenster', en: 'other applications and redacted windows' })
    : label;
}

function foregroundMs(blocks: readonly WindowBlock[]): number {
  return blocks.reduce((sum, block) => sum + block.foregroundMs, 0);
}
