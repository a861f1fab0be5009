import { el, px } from './elements.js';
import { contentNodes, hasModels, type TooltipContent, tooltipText } from './tooltipContent.js';

// Hundreds of elements of a day explain themselves in the one box of the page. What it says is asked for at the moment
// it opens.

/** How long the pointer rests on a control before its hint opens. */
const HINT_DELAY_MS = 400;
const POINTER_GAP_PX = 14;
const WINDOW_MARGIN_PX = 6;
/** How far the pointer goes from a click before anything opens: a tooltip would cover what the click brought. */
const CLICK_RADIUS_PX = 4;

interface Point {
  readonly x: number;
  readonly y: number;
}

const texts = new WeakMap<Element, () => string>();
const contents = new WeakMap<Element, () => TooltipContent>();
/** Of nested hints, the innermost one answers a focus. */
const answeredFocus = new WeakSet<Event>();

let foundBox: HTMLElement | null = null;
let waitingHint: ReturnType<typeof setTimeout> | null = null;
let described: { readonly element: Element; readonly formerIds: string | null } | null = null;
let redraws: MutationObserver | null = null;
let isWatchingPresses = false;
/** Where the pointer was pressed, for as long as it rests there. */
let pressedAt: Point | null = null;

/** Explains a piece of data: opens at once, and for the keyboard too. */
export function attachTooltip(target: Element, content: () => TooltipContent): void {
  contents.set(target, content);
  texts.set(target, () => tooltipText(content()));
  const open = (at: Point) => {
    cancelWaitingHint();
    drawContent(target, content());
    placeBox(at);
  };
  onArrival(target, open);
  on(target, 'mousemove', (event) => placeBox(pointOf(event)));
  on(target, 'mouseleave', hideTooltip);
  on(target, 'focus', () => {
    if (!isUnderPress(target)) open(cornerOf(target));
  });
  on(target, 'blur', hideTooltip);
}

/**
 * Explains how a control is operated; an icon still needs a label of its own. A function serves where the effect depends
 * on the control's state. With `whenTruncated` the hint opens only while that element's text is cut off.
 */
export function attachHint(
  target: Element,
  text: string | (() => string),
  options: { readonly whenTruncated?: Element } = {},
): void {
  const read = typeof text === 'string' ? () => text : text;
  const { whenTruncated } = options;
  const shownText = () => (whenTruncated && !isTruncated(whenTruncated) ? '' : read());
  let pointer: Point = { x: 0, y: 0 };
  texts.set(target, read);

  onArrival(target, (at) => {
    pointer = at;
    // The row around a control explains a click on the row, not on this control.
    hideTooltip();
    waitingHint = setTimeout(() => {
      waitingHint = null;
      const hint = target.isConnected ? shownText() : '';
      if (hint === '') return;
      drawHint(target, hint);
      placeBox(pointer);
    }, HINT_DELAY_MS);
  });
  on(target, 'mousemove', (event) => {
    pointer = pointOf(event);
    if (waitingHint === null) placeBox(pointer);
  });
  on(target, 'mouseleave', (event) => {
    hideTooltip();
    const row = rowAround(target, event.relatedTarget);
    if (row === null) return;
    drawContent(row.element, row.content());
    placeBox(pointOf(event));
  });
  on(target, 'mousedown', hideTooltip);
  on(target, 'focusin', (event) => {
    const focused = event.target;
    if (answeredFocus.has(event) || !(focused instanceof Element) || !focused.matches(':focus-visible')) return;
    cancelWaitingHint();
    const hint = shownText();
    if (hint === '') return;
    answeredFocus.add(event);
    drawHint(focused, hint);
    placeBox(cornerOf(focused));
  });
  on(target, 'focusout', hideTooltip);
}

/** Opens the tooltip of an element as its focus does. */
export function openTooltip(target: Element): void {
  const content = contents.get(target);
  if (!content) return;
  drawContent(target, content());
  placeBox(cornerOf(target));
}

/** Draws the open tooltip of that element again, for content that arrived in the meantime. */
export function refreshTooltip(target: Element): void {
  const content = contents.get(target);
  const box = tooltipBox();
  if (content && box && !box.hidden && !box.classList.contains('is-hint') && described?.element === target) {
    drawContent(target, content());
  }
}

export function hideTooltip(): void {
  cancelWaitingHint();
  redraws?.disconnect();
  const box = tooltipBox();
  if (box) box.hidden = true;
  describe(null);
}

/** What an element explains right now, whether or not its box would open; null when it explains nothing. */
export function tooltipTextOf(target: Element): string | null {
  return texts.get(target)?.() ?? null;
}

/** A name for an element without visible text, such as a bar, from its tooltip. */
export function tooltipNameOf(target: Element): string | null {
  const content = contents.get(target)?.();
  return (content && [content.title, content.range].filter(Boolean).join(', ')) || null;
}

/** Where the box starts along one axis: behind the point, or before it where there is only room there. */
export function besidePoint(point: number, size: number, limit: number): number {
  const after = point + POINTER_GAP_PX;
  const before = point - POINTER_GAP_PX - size;
  const fitsAfter = after + size <= limit - WINDOW_MARGIN_PX;
  const start = fitsAfter || before < WINDOW_MARGIN_PX ? after : before;
  return Math.max(WINDOW_MARGIN_PX, Math.min(start, limit - size - WINDOW_MARGIN_PX));
}

function on<Name extends keyof GlobalEventHandlersEventMap>(
  target: Element,
  name: Name,
  run: (event: GlobalEventHandlersEventMap[Name]) => void,
): void {
  // The map says what the browser hands over for each name.
  target.addEventListener(name, run as (event: Event) => void);
}

/** The pointer comes to an element. One that a redraw put under a resting pointer is come to once that moves on. */
function onArrival(target: Element, run: (at: Point) => void): void {
  watchPresses();
  let isHeldBack = false;
  const arrive = (event: MouseEvent) => {
    isHeldBack = isAtPress(pointOf(event));
    if (!isHeldBack) run(pointOf(event));
  };
  on(target, 'mouseenter', arrive);
  on(target, 'mousemove', (event) => isHeldBack && arrive(event));
}

function watchPresses(): void {
  if (isWatchingPresses) return;
  isWatchingPresses = true;
  const watch = <Name extends keyof DocumentEventMap>(
    name: Name,
    next: (event: DocumentEventMap[Name]) => Point | null,
  ) =>
    document.addEventListener(
      name,
      (event) => {
        if (event.isTrusted) pressedAt = next(event);
      },
      { capture: true, passive: true },
    );
  watch('pointerdown', pointOf);
  watch('pointermove', (event) => (isAtPress(pointOf(event)) ? pressedAt : null));
  watch('keydown', () => null);
}

function isAtPress({ x, y }: Point): boolean {
  return pressedAt !== null && Math.hypot(x - pressedAt.x, y - pressedAt.y) < CLICK_RADIUS_PX;
}

function isUnderPress(element: Element): boolean {
  return pressedAt !== null && element.contains(document.elementFromPoint(pressedAt.x, pressedAt.y));
}

function tooltipBox(): HTMLElement | null {
  foundBox ??= document.getElementById('tooltip');
  return foundBox;
}

function drawContent(target: Element, content: TooltipContent): void {
  draw(target, contentNodes(content), {
    'has-table': content.table !== undefined,
    'has-session': hasModels(content.agentSession),
    'is-hint': false,
  });
}

function drawHint(target: Element, text: string): void {
  draw(target, [el('span', 'tip-hint', text)], { 'has-table': false, 'has-session': false, 'is-hint': true });
}

function draw(target: Element, nodes: readonly Node[], shape: Readonly<Record<string, boolean>>): void {
  const box = tooltipBox();
  if (!box) return;
  box.replaceChildren(...nodes);
  for (const [name, isOn] of Object.entries(shape)) box.classList.toggle(name, isOn);
  box.hidden = false;
  describe(target);
  closeWith(target);
}

/** An element that a redraw takes away never tells that the pointer left it. */
function closeWith(target: Element): void {
  redraws?.disconnect();
  redraws = new MutationObserver(() => {
    if (!target.isConnected) hideTooltip();
  });
  redraws.observe(document.body, { childList: true, subtree: true });
}

/** Names the box as the description of the element that it explains, for as long as it does. */
function describe(element: Element | null): void {
  if (described?.element === element) return;
  if (described) {
    const { element: former, formerIds } = described;
    if (formerIds === null) former.removeAttribute('aria-describedby');
    else former.setAttribute('aria-describedby', formerIds);
  }
  if (element === null) {
    described = null;
    return;
  }
  const formerIds = element.getAttribute('aria-describedby');
  described = { element, formerIds };
  element.setAttribute('aria-describedby', formerIds ? `${formerIds} tooltip` : 'tooltip');
}

function placeBox({ x, y }: Point): void {
  const box = tooltipBox();
  if (!box || box.hidden) return;
  const { width, height } = box.getBoundingClientRect();
  box.style.left = px(besidePoint(x, width, innerWidth));
  box.style.top = px(besidePoint(y, height, innerHeight));
}

function cancelWaitingHint(): void {
  if (waitingHint !== null) clearTimeout(waitingHint);
  waitingHint = null;
}

function pointOf({ clientX, clientY }: MouseEvent): Point {
  return { x: clientX, y: clientY };
}

function cornerOf(element: Element): Point {
  const { right, top } = element.getBoundingClientRect();
  return { x: right, y: top };
}

function isTruncated(element: Element): boolean {
  return element.scrollWidth > element.clientWidth + 1 || element.scrollHeight > element.clientHeight + 1;
}

/** The element with a tooltip of its own that holds both the control and the place to which the pointer went. */
function rowAround(
  control: Element,
  destination: EventTarget | null,
): { readonly element: Element; readonly content: () => TooltipContent } | null {
  let element = destination instanceof Element ? destination : null;
  while (element) {
    const content = contents.get(element);
    if (content && element.contains(control)) return { element, content };
    element = element.parentElement;
  }
  return null;
}
