import { append, el, svgEl } from '../shared/elements.js';
import { timeInput } from '../shared/timeInput.js';
import { attachHint } from '../shared/tooltip.js';
import { TEXTS } from './noteTexts.js';

export type NoteControls = ReturnType<typeof buildNoteControls>;

/** Builds the empty form into the shell of the page. */
export function buildNoteControls(shell: HTMLElement) {
  const closeButton = iconButton('M6.5 6.5l11 11M17.5 6.5l-11 11', TEXTS.close);
  const form = el('form', 'note-form');
  form.noValidate = true;

  const runningLine = el('p', 'note-running-line');
  const runningText = named('p', 'note-running-text');
  const closeRunning = checkboxWith('note-close-running');
  const running = append(named('section', 'note-running'), runningLine, runningText, closeRunning.label);

  const text = named('textarea', 'note-text');
  text.rows = 3;
  text.setAttribute('aria-label', TEXTS.textLabel);

  const at = noteTime('note-at');
  const now = el('span', 'note-now', TEXTS.now);
  const noEnd = checkboxWith('note-no-end', TEXTS.noEnd);
  noEnd.label.classList.add('note-no-end');
  attachHint(noEnd.label, TEXTS.noEndHint);

  const begin = noteTime('note-begin');
  const span = el('span', 'note-span');
  const chips = el('div', 'note-chips');
  const beginLabel = append(labelFor(begin, TEXTS.begin), el('small', '', TEXTS.optional));
  const beginRow = append(el('div', 'note-setting'), beginLabel, append(el('div', 'note-times'), begin, span), chips);

  const pills = el('div', 'note-pills');
  pills.setAttribute('role', 'radiogroup');
  pills.setAttribute('aria-label', TEXTS.workspace);
  const workspaces = append(el('div', 'note-setting'), el('span', 'note-label', TEXTS.workspace), pills);

  const outcome = named('p', 'note-outcome');
  const error = el('p', 'note-error');
  error.setAttribute('role', 'alert');
  error.hidden = true;

  const keys = el('p', 'note-keys');
  const save = el('button', 'btn btn-primary note-save');
  save.type = 'submit';
  save.setAttribute('aria-describedby', outcome.id);

  append(
    form,
    running,
    text,
    append(el('div', 'note-setting'), labelFor(at, TEXTS.at), append(el('div', 'note-times'), at, now, noEnd.label)),
    beginRow,
    workspaces,
    outcome,
    error,
    append(el('footer', 'note-foot'), keys, save),
  );
  shell.append(titleStrip(closeButton), form);

  return {
    shell,
    closeButton,
    form,
    running: { box: running, line: runningLine, text: runningText, close: closeRunning },
    text,
    at,
    now,
    noEnd,
    begin,
    beginRow,
    span,
    chips,
    workspaces,
    pills,
    outcome,
    error,
    keys,
    save,
  };
}

/** The wordmark is drawn in the units of its logo, and so is the name of the window behind it. */
const LOGO_HEIGHT = 93.133;
const BASE_LINE = 77.7;
const ESTIMATED_LETTER_WIDTH = 60;

function titleStrip(closeButton: HTMLElement): HTMLElement {
  const logo = el('img', 'wordmark-logo');
  logo.src = 'logo.svg';
  logo.alt = '';
  const wordmark = append(el('div', 'wordmark'), logo, drawnWord('Novlet', 'wordmark-product', 316, 16));
  wordmark.setAttribute('role', 'img');
  wordmark.setAttribute('aria-label', 'Orvane Novlet');

  const drawing = drawnWord(TEXTS.title, '', TEXTS.title.length * ESTIMATED_LETTER_WIDTH);
  const fit = () => {
    const width = Math.ceil(drawing.querySelector('text')?.getComputedTextLength() ?? 0);
    if (width > 0) drawing.setAttribute('viewBox', `0 0 ${width} ${LOGO_HEIGHT}`);
  };
  requestAnimationFrame(fit);
  void document.fonts.ready.then(fit);

  const name = append(el('span', 'wordmark-word'), el('span', 'sr-only', TEXTS.title), drawing);
  const strip = append(el('header', 'note-bar'), wordmark, el('span', 'note-bar-line'), name, closeButton);
  strip.toggleAttribute('data-window-drag', true);
  return strip;
}

function drawnWord(word: string, className: string, width: number, x = 0): SVGSVGElement {
  const drawing = svgEl('svg', { class: className, viewBox: `0 0 ${width} ${LOGO_HEIGHT}`, 'aria-hidden': 'true' });
  const text = svgEl('text', { x, y: BASE_LINE });
  text.textContent = word;
  drawing.append(text);
  return drawing;
}

function iconButton(path: string, label: string): HTMLButtonElement {
  const button = el('button', 'note-close');
  button.type = 'button';
  button.setAttribute('aria-label', label);
  attachHint(button, label);
  const icon = svgEl('svg', { class: 'icon', viewBox: '0 0 24 24', 'aria-hidden': 'true' });
  icon.append(svgEl('path', { d: path }));
  button.append(icon);
  return button;
}

function named<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, id: string): HTMLElementTagNameMap[Tag] {
  const element = el(tag);
  element.id = id;
  return element;
}

function checkboxWith(id: string, text = '') {
  const box = named('input', id);
  box.type = 'checkbox';
  const words = el('span', '', text);
  return { box, words, label: append(el('label', 'note-check'), box, words) };
}

function noteTime(id: string): HTMLInputElement {
  const input = timeInput();
  input.id = id;
  input.classList.add('note-time');
  return input;
}

function labelFor(input: HTMLElement, text: string): HTMLLabelElement {
  const label = el('label', 'note-label', text);
  label.htmlFor = input.id;
  return label;
}
