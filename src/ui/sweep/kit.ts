import { type Missing, SCRIPTS_GLOBAL, type ScriptGroup } from '../../shared/sweep/scriptGroup.js';
import type { TestHook } from '../testHook.js';

// What the page scripts of the sweep are written with. They are built apart from the page: a module of the page that
// they import is a second copy, good for its constants and useless for its state.

/** Only a failing check waits this long, so it can be generous with a busy machine. */
const PATIENCE_MS = 4000;
const LOOK_EVERY_MS = 20;

const offered = new Map<string, unknown>();
Object.assign(globalThis, { [SCRIPTS_GLOBAL]: offered });

/** Lets the main process call these functions. */
export function offerScripts<Scripts>({ name }: ScriptGroup<Scripts>, scripts: NoInfer<Scripts>): void {
  if (offered.has(name)) throw new Error(`two groups of page scripts are called ${name}`);
  offered.set(name, scripts);
}

export function missing(reason: string): Missing {
  return { ok: false, reason };
}

/** Undefined in the small windows. */
export function hook(): TestHook | undefined {
  return (globalThis as { trackerTest?: TestHook }).trackerTest;
}

/** Finds nothing below a root that is not there. */
export function one<Found extends Element = HTMLElement>(
  selector: string,
  root: ParentNode | null = document,
): Found | null {
  return root?.querySelector<Found>(selector) ?? null;
}

export function all<Found extends Element = HTMLElement>(
  selector: string,
  root: ParentNode | null = document,
): Found[] {
  return [...(root?.querySelectorAll<Found>(selector) ?? [])];
}

/** Trimmed; empty without the element. */
export function textOf(node: Node | null | undefined): string {
  return node?.textContent?.trim() ?? '';
}

export function textsOf(selector: string, root: ParentNode | null = document): string[] {
  return all(selector, root).map(textOf);
}

/** The first such element with exactly this text. */
export function withText(selector: string, text: string, root: ParentNode | null = document): HTMLElement | null {
  return all(selector, root).find((element) => textOf(element) === text) ?? null;
}

/** What the tooltip or hint of an element says, line by line, without opening it. */
export function tooltipTextOf(element: Element | null | undefined): string {
  return (element && hook()?.tooltipText(element)) ?? '';
}

/** The page's one tooltip, while it is open. */
export function openTooltip(): HTMLElement | null {
  return one('#tooltip:not([hidden])');
}

/** Opens it and leaves it open: by the focus, or by the pointer for an element that takes none. */
export function tooltipOn(element: HTMLElement | null | undefined): HTMLElement | null {
  if (!element) return null;
  blur();
  if (element.hasAttribute('tabindex')) element.focus();
  else mouse(element, 'mouseenter');
  return openTooltip();
}

/** Reads the page while the element has the focus. Nothing scrolls, and nothing has the focus afterwards. */
export function whileFocused<Read>(
  element: HTMLElement | null | undefined,
  read: (tooltip: HTMLElement | null) => Read,
): Read {
  blur();
  element?.focus({ preventScroll: true });
  const result = read(element ? openTooltip() : null);
  blur();
  return result;
}

export function titleOf(tooltip: HTMLElement | null): string {
  return textOf(one('strong', tooltip));
}

/** An entry of the window's storage; the text `null` without one. */
export function storedText(key: string): string {
  return String(localStorage.getItem(key));
}

/** Measures are compared and reported to a tenth of a pixel. */
export function tenth(px: number): number {
  return Math.round(px * 10) / 10;
}

/** To a tenth; -1 without the element. */
export function widthOf(element: Element | null | undefined): number {
  return tenth(element?.getBoundingClientRect().width ?? -1);
}

/** In the order in which they first occur. */
export function distinct<Value>(values: readonly Value[]): Value[] {
  return [...new Set(values)];
}

/** Each gesture answers whether there was an element for it. */
export function click(element: HTMLElement | null | undefined): boolean {
  element?.click();
  return Boolean(element);
}

export function pressKey(target: EventTarget | null | undefined, key: string, held: EventModifierInit = {}): boolean {
  target?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...held }));
  return Boolean(target);
}

/** A mouse event at the middle of the element. */
export function mouse(element: Element | null | undefined, type: string, held: EventModifierInit = {}): boolean {
  if (!element) return false;
  const { left, top, width, height } = element.getBoundingClientRect();
  const bubbles = type !== 'mouseenter' && type !== 'mouseleave';
  const at = { clientX: left + width / 2, clientY: top + height / 2 };
  element.dispatchEvent(new MouseEvent(type, { bubbles, cancelable: true, ...at, ...held }));
  return true;
}

/** Only the events of a pointer and a focus that arrive: the keyboard stays where it is. */
export function touch(element: Element): void {
  mouse(element, 'mouseenter');
  mouse(element, 'mouseover');
  element.dispatchEvent(new FocusEvent('focus'));
  element.dispatchEvent(new FocusEvent('focusin', { bubbles: true }));
}

export function leave(element: Element): void {
  mouse(element, 'mouseout');
  mouse(element, 'mouseleave');
  element.dispatchEvent(new FocusEvent('blur'));
  element.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
}

export function pressEscape(): void {
  pressKey(document, 'Escape');
}

/** Answers whether the page took the turn. Read at the document: further up, the bridge takes every turn with Ctrl. */
export function turnWheel(element: Element | null | undefined, deltaY: number, held: EventModifierInit = {}): boolean {
  const event = new WheelEvent('wheel', { deltaY, bubbles: true, cancelable: true, ...held });
  let isTaken: boolean | undefined;
  const note = () => {
    isTaken = event.defaultPrevented;
  };
  document.addEventListener('wheel', note);
  element?.dispatchEvent(event);
  document.removeEventListener('wheel', note);
  return isTaken ?? event.defaultPrevented;
}

/** Takes the focus from whatever has it. */
export function blur(): void {
  (document.activeElement as HTMLElement | null)?.blur();
}

export function hasFocus(element: Element | null | undefined): boolean {
  return Boolean(element) && document.activeElement === element;
}

export function typeInto(field: HTMLInputElement | HTMLTextAreaElement | null | undefined, text: string): boolean {
  if (!field) return false;
  field.value = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  return true;
}

export function pause(ms: number): Promise<void> {
  return new Promise((done) => setTimeout(done, ms));
}

/** Two, because the callback of a frame runs before that frame is composed. */
export function frames(): Promise<void> {
  return new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())));
}

/** Whether the condition came to hold. It is up to the caller to make a failure of false. */
export async function waitUntil(holds: () => unknown, limitMs = PATIENCE_MS): Promise<boolean> {
  const endMs = performance.now() + limitMs;
  while (!holds()) {
    if (performance.now() > endMs) return false;
    await pause(LOOK_EVERY_MS);
  }
  return true;
}
