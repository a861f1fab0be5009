import { matchRanges } from '../../shared/day/panelSearch.js';
import { formatNumber } from '../../shared/i18n/formatters.js';
import { parseTypedAmount, parseTypedWhole } from '../../shared/i18n/typedNumbers.js';

// Window titles, paths and commit messages are other people's texts: they enter a page as text, never as markup.

type Missing = null | undefined;

export function el<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className?: string,
  text?: string,
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  if (className) element.className = className;
  if (text !== undefined) element.textContent = text;
  return element;
}

/** Fill and stroke are attributes here: the pages refuse style attributes. */
export function svgEl<Tag extends keyof SVGElementTagNameMap>(
  tag: Tag,
  attributes: Readonly<Record<string, string | number>> = {},
): SVGElementTagNameMap[Tag] {
  const element = document.createElementNS('http://www.w3.org/2000/svg', tag);
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
  return element;
}

/** A dotted name or a path, which wraps behind its separators rather than inside a word. */
export function breakableEl<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className: string,
  value: string | Missing,
): HTMLElementTagNameMap[Tag] {
  const element = el(tag, className);
  const parts = (value ?? '').match(/[^.\-_/\\]*[.\-_/\\]|[^.\-_/\\]+$/g) ?? [];
  parts.forEach((part, index) => {
    if (index > 0) element.append(el('wbr'));
    element.append(part);
  });
  return element;
}

/** A name with the found parts of a search marked. */
export function markedEl<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className: string,
  value: string | Missing,
  terms: readonly string[],
): HTMLElementTagNameMap[Tag] {
  const element = el(tag, className);
  appendMarked(element, value, terms);
  return element;
}

/** `terms` are those of `parseQuery`. */
export function appendMarked(parent: Element, value: string | Missing, terms: readonly string[]): void {
  const whole = value ?? '';
  let done = 0;
  for (const { start, end } of matchRanges(whole, terms)) {
    if (start > done) parent.append(whole.slice(done, start));
    parent.append(el('mark', 'search-hit', whole.slice(start, end)));
    done = end;
  }
  if (done < whole.length) parent.append(whole.slice(done));
}

export function clear(node: Node): void {
  while (node.firstChild) node.firstChild.remove();
}

/** Moves no child that stays: it would lose its focus and scroll place. Those that stay must keep their order. */
export function setChildren(parent: HTMLElement, children: readonly Element[]): void {
  const wanted = new Set(children);
  for (const child of [...parent.children]) {
    if (!wanted.has(child)) child.remove();
  }
  let next = parent.firstElementChild;
  for (const child of children) {
    if (child === next) next = child.nextElementSibling;
    else parent.insertBefore(child, next);
  }
}

/** Shows a value, or a dash where there is none. */
export function text(node: Node, value: string | number | Missing): void {
  node.textContent = value === null || value === undefined || value === '' ? '–' : String(value);
}

/** A length for the style object of an element. */
export function px(value: number): string {
  return `${Math.round(value * 100) / 100}px`;
}

/** Appends the children that are there, so that a caller can write `condition && element`. */
export function append<Parent extends ParentNode>(
  parent: Parent,
  ...children: readonly (Node | string | Missing | false)[]
): Parent {
  for (const child of children) {
    if (child !== null && child !== undefined && child !== false) parent.append(child);
  }
  return parent;
}

let lastFieldId = 0;

function nextFieldId(): string {
  lastFieldId += 1;
  return `field-${lastFieldId}`;
}

/** A form row. The label names the control, or the first input inside it. */
export function field(labelText: string, control: HTMLElement, hint?: string): HTMLDivElement {
  const label = append(el('label', 'label'), el('span', '', labelText));
  const row = append(el('div', 'field'), label, control);
  const inputs = 'input, select, textarea';
  const named = control.matches(inputs) ? control : control.querySelector(inputs);
  if (named) {
    named.id ||= nextFieldId();
    label.htmlFor = named.id;
  }
  if (hint) row.append(describe(named, named && `${named.id}-hint`, hint));
  return row;
}

export function checkbox(
  labelText: string,
  checked: boolean,
  hint?: string,
): { readonly row: HTMLDivElement; readonly input: HTMLInputElement } {
  const input = el('input');
  input.type = 'checkbox';
  input.checked = checked;
  const row = append(el('div', 'field'), append(el('label'), input, el('span', '', labelText)));
  if (hint) row.append(describe(input, `${nextFieldId()}-hint`, hint));
  return { row, input };
}

function describe(control: Element | null, id: string | null, hint: string): HTMLParagraphElement {
  const paragraph = el('p', 'hint', hint);
  if (control && id) {
    paragraph.id = id;
    control.setAttribute('aria-describedby', id);
  }
  return paragraph;
}

/**
 * A text field for a number, whole unless it has a finer step; `readNumber` reads it back. The browser's own number
 * field speaks English on every page and hides what was typed: it makes 75 of "7,5" and 1 of "1.000".
 */
export function numberInput(value: number, min: number, max: number, widthPx = 90, step = 1): HTMLInputElement {
  const input = textInput(Number.isNaN(value) ? '' : formatNumber(value, 2, false));
  input.inputMode = step === 1 ? 'numeric' : 'decimal';
  input.min = String(min);
  input.max = String(max);
  input.step = String(step);
  input.style.width = px(widthPx);
  if (step === 1) input.addEventListener('keydown', (event) => stepByArrow(input, event));
  return input;
}

/** Not a number for a text that could mean another one or none, the empty text included. */
export function readNumber(input: HTMLInputElement): number {
  return input.step === '1' ? parseTypedWhole(input.value) : parseTypedAmount(input.value);
}

function stepByArrow(input: HTMLInputElement, event: KeyboardEvent): void {
  if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
  event.preventDefault();
  const next = readNumber(input) + (event.key === 'ArrowUp' ? 1 : -1);
  if (!(next >= Number(input.min) && next <= Number(input.max))) return;
  // As if typed: the browser tells no `change` of an assigned value, nor of typing the former one over it.
  input.select();
  document.execCommand('insertText', false, formatNumber(next, 0, false));
}

export function textInput(value: string, placeholder = ''): HTMLInputElement {
  const input = el('input');
  input.type = 'text';
  input.value = value;
  if (placeholder) input.placeholder = placeholder;
  return input;
}

export function select(
  options: readonly { readonly value: string; readonly label: string }[],
  value: string,
): HTMLSelectElement {
  const element = el('select');
  for (const { value: key, label } of options) {
    const option = el('option', '', label);
    option.value = key;
    element.append(option);
  }
  element.value = value;
  return element;
}

/** A text area for a list with one entry a line; `readLines` reads it back. */
export function linesInput(values: readonly string[], rows = 4): HTMLTextAreaElement {
  const area = el('textarea');
  area.rows = rows;
  area.value = values.join('\n');
  return area;
}

export function readLines(area: HTMLTextAreaElement): string[] {
  return area.value
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '');
}
