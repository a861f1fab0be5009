import { openTooltip, tooltipNameOf } from '../../shared/tooltip.js';
import { TIME_COLUMN_PX } from './constants.js';
import type { DayViewHost } from './contract.js';
import type { KeyedTrack, TimelineKeysPart } from './parts.js';
import { FocusRing, reveal, sticks } from './timeline/focusRing.js';
import { beginningAt, nearestTo, type Place, sideways } from './timeline/timelineWalk.js';
import type { TrackId } from './trackTable.js';

/** The names of the columns are the legend, which has keys of its own. */
const ENTRIES = '[tabindex]:not([aria-hidden="true"], .fenster-bands *)';
/** A body whose size changed by less has not moved its entries. */
const SIZE_TOLERANCE_PX = 0.5;

interface Entry extends Place {
  readonly element: HTMLElement;
  readonly track: TrackId;
  readonly left: number;
  /** The left edge of its track. */
  readonly trackLeft: number;
}

/** The entries of a draw as they were measured, track by track in the order of walking. */
interface Survey {
  readonly size: DOMRect;
  readonly entries: readonly Entry[];
  readonly byElement: ReadonlyMap<EventTarget | null, Entry>;
}

/** Where the tab stop of a track stood, in terms that outlive a zoom and a change of the day. */
interface StopPosition {
  readonly minute: number;
  /** From the left edge of the track. */
  readonly x: number;
  /** Which one it was of the entries that begin there. */
  readonly rank: number;
}

type Walk = (entries: readonly Entry[], from: Entry) => Entry | null | undefined;

const along =
  (step: number): Walk =>
  (entries, from) => {
    const next = entries[entries.indexOf(from) + step];
    return next?.track === from.track ? next : null;
  };

const WALKS: ReadonlyMap<string, Walk> = new Map<string, Walk>([
  ['ArrowUp', along(-1)],
  ['ArrowDown', along(1)],
  ['Home', (entries, from) => entries.find(({ track }) => track === from.track)],
  ['End', (entries, from) => entries.findLast(({ track }) => track === from.track)],
  ['ArrowLeft', (entries, from) => sideways(entries, from, -1)],
  ['ArrowRight', (entries, from) => sideways(entries, from, 1)],
]);

/** Makes each track one tab stop, inside which the arrow keys walk, and keeps the place of the keyboard across draws. */
export class TimelineKeys implements TimelineKeysPart {
  readonly #positions = new Map<TrackId, StopPosition>();
  readonly #stops = new Map<TrackId, HTMLElement>();
  #survey: Survey | null = null;
  #watch: ResizeObserver | null = null;
  #trackToRefocus: TrackId | null = null;

  constructor(private readonly view: DayViewHost) {}

  beforeRedraw(): void {
    this.#trackToRefocus = this.#entryOf(document.activeElement)?.track ?? null;
    this.#watch?.disconnect();
    this.#stops.clear();
    this.#survey = null;
  }

  attach(body: HTMLElement, tracks: readonly KeyedTrack[]): void {
    // All reading comes before any writing: mixed, every entry would cost a layout.
    this.#measure(body, tracks);
    for (const { id, label, column } of tracks) {
      column.role = 'group';
      column.ariaLabel = label;
      for (const element of column.querySelectorAll<HTMLElement>(ENTRIES)) element.tabIndex = -1;
      const stop = this.#rememberedStop(this.#entriesOf(id));
      if (stop) this.#makeStop(stop);
    }

    const ring = new FocusRing(body);
    body.addEventListener('keydown', (event) => this.#pressKey(event, ring));
    body.addEventListener('focusin', ({ target }) => this.#takeFocus(this.#entryOf(target), ring));
    body.addEventListener('focusout', () => ring.surround(null));
    this.view.drawn.scroll?.addEventListener('scroll', () => ring.follow());
    this.#watch = new ResizeObserver(() => {
      if (this.#survey && isSameSize(this.#survey.size, body.getBoundingClientRect())) return;
      // An area that is not shown has no places to measure.
      if (this.view.visible) this.#measure(body, tracks);
      ring.follow();
    });
    this.#watch.observe(body);

    if (this.#trackToRefocus) this.#stops.get(this.#trackToRefocus)?.focus({ preventScroll: true });
  }

  #measure(body: HTMLElement, tracks: readonly KeyedTrack[]): void {
    const size = body.getBoundingClientRect();
    const entries = tracks.flatMap((track) => measureTrack(track, size));
    this.#survey = { size, entries, byElement: new Map(entries.map((entry) => [entry.element, entry])) };
  }

  #entryOf(target: EventTarget | null): Entry | undefined {
    return this.#survey?.byElement.get(target);
  }

  #entriesOf(id: TrackId): Entry[] {
    return this.#survey?.entries.filter(({ track }) => track === id) ?? [];
  }

  #rememberedStop(entries: readonly Entry[]): Entry | undefined {
    const [first] = entries;
    const position = first && this.#positions.get(first.track);
    const axis = this.view.drawn.view;
    if (!position || !axis) return first;
    const y = ((position.minute - axis.startMinutes) / 60) * axis.pixelsPerHour;
    const place = { top: y, bottom: y, x: first.trackLeft + position.x };
    // Nearness alone would also fit the entry that ends there, and the one around it.
    const beginning = beginningAt(entries, place);
    return beginning[position.rank] ?? beginning[0] ?? nearestTo(entries, place) ?? first;
  }

  #makeStop({ element, track }: Entry): void {
    const former = this.#stops.get(track);
    if (former) former.tabIndex = -1;
    element.tabIndex = 0;
    this.#stops.set(track, element);
    nameEntry(element);
  }

  #takeFocus(entry: Entry | undefined, ring: FocusRing): void {
    if (!entry) return;
    const { element, track, top, x, trackLeft } = entry;
    const axis = this.view.drawn.view;
    this.#makeStop(entry);
    if (axis) {
      const minute = axis.startMinutes + (top / axis.pixelsPerHour) * 60;
      const rank = beginningAt(this.#entriesOf(track), entry).indexOf(entry);
      this.#positions.set(track, { minute, x: x - trackLeft, rank });
    }
    if (!element.matches(':focus-visible')) return;
    ring.surround(element);
    // The scrolling that brings the entry into sight closes its tooltip.
    requestAnimationFrame(() => {
      if (document.activeElement === element) openTooltip(element);
    });
  }

  #pressKey(event: KeyboardEvent, ring: FocusRing): void {
    const from = this.#entryOf(event.target);
    const walk = WALKS.get(event.key);
    if (!from || !walk || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    // Also where there is nowhere to go: the axis would scroll.
    event.preventDefault();
    const target = walk(this.#survey?.entries ?? [], from)?.element;
    const { scroll, head } = this.view.drawn;
    if (!target || target === from.element || !scroll) return;
    nameEntry(target);
    target.focus({ preventScroll: true });
    reveal(target, scroll, head?.offsetHeight ?? 0);
    ring.surround(target);
  }
}

function measureTrack({ id, column }: KeyedTrack, origin: DOMRect): Entry[] {
  const columnLeft = column.getBoundingClientRect().left;
  // A column that sticks counts where it would stand, however far the others have moved under it.
  const trackLeft = sticks(column) ? TIME_COLUMN_PX : columnLeft - origin.left;
  return [...column.querySelectorAll<HTMLElement>(ENTRIES)]
    .flatMap((element) => {
      const box = element.getBoundingClientRect();
      if (box.width === 0 && box.height === 0) return [];
      const top = box.top - origin.top;
      const left = trackLeft + box.left - columnLeft;
      return [{ element, track: id, trackLeft, top, bottom: top + box.height, left, x: left + box.width / 2 }];
    })
    .sort((a, b) => a.top - b.top || a.left - b.left);
}

function isSameSize(a: DOMRect, b: DOMRect): boolean {
  return Math.abs(a.width - b.width) < SIZE_TOLERANCE_PX && Math.abs(a.height - b.height) < SIZE_TOLERANCE_PX;
}

/** Names an entry after its tooltip. That costs, so it is done only where the keyboard comes. */
function nameEntry(entry: HTMLElement): void {
  const text = entry.textContent.trim();
  if (!entry.ariaLabel && !entry.hasAttribute('aria-labelledby') && !(entry.role && text)) {
    const name = tooltipNameOf(entry) ?? text;
    if (name === '') return;
    entry.ariaLabel = name;
  }
  // Screen readers ignore the name of an element without a role.
  entry.role ??= 'img';
}
