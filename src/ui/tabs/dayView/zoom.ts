import type { UiDay } from '../../../shared/bridge/day.js';
import { MAX_ZOOM_HOUR_PX, MIN_ZOOM_HOUR_PX, nextZoom, type TimelineView } from '../../../shared/day/timeline.js';
import { t } from '../../../shared/i18n/texts.js';
import { append, el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import { attachHint, hideTooltip } from '../../shared/tooltip.js';
import { RESIZE_DEBOUNCE_MS } from './constants.js';
import type { DayViewHost } from './contract.js';
import { applyPanelWidth } from './panelWidth.js';
import type { ZoomPart } from './parts.js';
import { writeZoomMode } from './storedChoices.js';
import { openingMinuteOf } from './timeline/workingDay.js';
import type { ScrollAnchor, ZoomMode } from './viewState.js';

const SCROLL_TOLERANCE_PX = 2;

const BUTTONS = {
  out: {
    text: { de: '−', en: '−' },
    name: { de: 'Zeitachse kleiner (Strg und −)', en: 'Shrink the timeline (Ctrl and −)' },
  },
  in: {
    text: { de: '+', en: '+' },
    name: { de: 'Zeitachse größer (Strg und +)', en: 'Enlarge the timeline (Ctrl and +)' },
  },
  auto: {
    text: { de: 'Auto', en: 'Auto' },
    name: {
      de: 'Arbeitstag ins Fenster passen, von der ersten bis zur letzten Aktivität (Strg und 0)',
      en: 'Fit the working day into the window, from the first to the last activity (Ctrl and 0)',
    },
  },
  day: {
    text: { de: 'Tag', en: 'Day' },
    name: { de: 'Ganzen Tag 00:00–24:00 ins Fenster passen', en: 'Fit the whole day 00:00–24:00 into the window' },
  },
} as const;

type ZoomAction = keyof typeof BUTTONS;

/** By the character or the code of a key. Plus needs Shift on many keyboards, so both characters of its key count. */
const KEY_ACTIONS: ReadonlyMap<string, ZoomAction> = new Map([
  ['+', 'in'],
  ['=', 'in'],
  ['NumpadAdd', 'in'],
  ['-', 'out'],
  ['_', 'out'],
  ['NumpadSubtract', 'out'],
  ['0', 'auto'],
  ['Numpad0', 'auto'],
]);

/** How high an hour is, and where the axis stands after each draw. */
export class AxisZoom implements ZoomPart {
  #buttons: Readonly<Record<ZoomAction, HTMLButtonElement>> | null = null;
  #watch: ResizeObserver | null = null;
  #debounce: ReturnType<typeof setTimeout> | undefined;
  /** Where the last draw put the axis. */
  #placedPx = 0;
  #hasSteppedThisFrame = false;

  constructor(private readonly view: DayViewHost) {}

  buildZoomControls(helpButton: HTMLElement): HTMLElement {
    const buttons = {
      out: this.#buildButton('out'),
      in: this.#buildButton('in'),
      auto: this.#buildButton('auto'),
      day: this.#buildButton('day'),
    };
    this.#buttons = buttons;
    const controls = append(el('div', 'tl-zoom'), ...Object.values(buttons), helpButton);
    controls.role = 'group';
    controls.ariaLabel = t({ de: 'Zoom der Zeitachse', en: 'Timeline zoom' });
    return controls;
  }

  updateZoomButtons({ pixelsPerHour }: TimelineView): void {
    const buttons = this.#buttons;
    if (!buttons) return;
    buttons.out.disabled = pixelsPerHour <= MIN_ZOOM_HOUR_PX;
    buttons.in.disabled = pixelsPerHour >= MAX_ZOOM_HOUR_PX;
    for (const mode of ['auto', 'day'] as const) {
      const isChosen = this.view.zoomMode === mode;
      buttons[mode].classList.toggle('is-active', isChosen);
      buttons[mode].ariaPressed = String(isChosen);
    }
  }

  setZoom(mode: ZoomMode): void {
    const { view } = this;
    if (mode === 'auto') view.autoFollow = true;
    else if (mode === view.zoomMode) return;
    if (mode !== view.zoomMode) writeZoomMode(mode);
    view.zoomMode = mode;
    hideTooltip();
    view.render();
  }

  handleZoomKey(event: KeyboardEvent): void {
    const action = KEY_ACTIONS.get(event.key) ?? KEY_ACTIONS.get(event.code);
    if (action === undefined || !(event.ctrlKey || event.metaKey) || event.altKey) return;
    event.preventDefault();
    this.#act(action);
  }

  wireScrollZoom(scroll: HTMLElement): void {
    scroll.addEventListener('wheel', (event) => this.#turnWheel(scroll, event), { passive: false });
    scroll.addEventListener('scroll', () => {
      hideTooltip();
      // A window that grows pulls the axis up with it: that was not the user.
      const placedPx = Math.min(this.#placedPx, scroll.scrollHeight - scroll.clientHeight);
      if (Math.abs(scroll.scrollTop - placedPx) > SCROLL_TOLERANCE_PX) this.view.autoFollow = false;
    });
  }

  currentAnchor(): ScrollAnchor | null {
    return this.#anchorAt(0);
  }

  applyScroll(day: UiDay, axis: TimelineView): void {
    const { drawn, autoFollow, scrollAnchor } = this.view;
    const { scroll, fitSpan } = drawn;
    if (!scroll) return;
    this.view.scrollAnchor = null;
    const followed = autoFollow && fitSpan ? { minute: fitSpan.startMinutes, offsetPx: 0 } : null;
    const { minute, offsetPx } = followed ?? scrollAnchor ?? { minute: openingMinuteOf(day), offsetPx: 0 };
    scroll.scrollTo({ top: ((minute - axis.startMinutes) / 60) * axis.pixelsPerHour - offsetPx, behavior: 'instant' });
    this.#placedPx = scroll.scrollTop;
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

  #buildButton(action: ZoomAction): HTMLButtonElement {
    const { text, name } = BUTTONS[action];
    const isFit = action === 'auto' || action === 'day';
    const button = keyedButton(isFit ? 'tl-zoom-btn is-auto' : 'tl-zoom-btn', t(text), `zoom-${action}`, () => {
      const hadFocus = document.activeElement === button;
      this.#act(action);
      // At the last step the new button cannot take the focus back.
      if (hadFocus && this.#buttons?.[action].disabled) this.#buttons[action === 'in' ? 'out' : 'in'].focus();
    });
    button.dataset['zoom'] = action;
    button.ariaLabel = t(name);
    attachHint(button, t(name));
    return button;
  }

  #act(action: ZoomAction): void {
    if (action === 'in' || action === 'out') this.#step(action === 'in' ? 1 : -1, null);
    else this.setZoom(action);
  }

  #step(direction: number, anchor: ScrollAnchor | null): void {
    const { view } = this;
    const chosenPx = typeof view.zoomMode === 'number' ? view.zoomMode : MIN_ZOOM_HOUR_PX;
    const nextPx = nextZoom(view.drawn.view?.pixelsPerHour ?? chosenPx, direction);
    // Without a draw the anchor would wait for the next one, and move the axis then.
    if (nextPx === view.zoomMode) return;
    if (anchor) view.scrollAnchor = anchor;
    this.setZoom(nextPx);
  }

  #turnWheel(scroll: HTMLElement, event: WheelEvent): void {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    // A pinch on a touchpad sends more events than can be drawn.
    if (Math.abs(event.deltaY) < 1 || this.#hasSteppedThisFrame) return;
    const headPx = this.view.drawn.head?.offsetHeight ?? 0;
    const anchor = this.#anchorAt(event.clientY - scroll.getBoundingClientRect().top - headPx);
    if (!anchor) return;
    this.#hasSteppedThisFrame = true;
    requestAnimationFrame(() => {
      this.#hasSteppedThisFrame = false;
    });
    this.#step(-Math.sign(event.deltaY), anchor);
  }

  /** The minute that stands so far below the upper edge of what is seen of the axis. */
  #anchorAt(offsetPx: number): ScrollAnchor | null {
    const { scroll, view: axis } = this.view.drawn;
    if (!scroll || !axis) return null;
    return { minute: axis.startMinutes + ((scroll.scrollTop + offsetPx) / axis.pixelsPerHour) * 60, offsetPx };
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
