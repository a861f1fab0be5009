import type { PageMessage, ShellLine } from '../shared/bridge/wire.js';

// What the shell itself needs in every page: it makes a browser page behave like a window of a program.
// Runs before the bridge script of the page.
declare const novletShell: ShellLine;

const tell = (event: 'blur' | 'changed') => {
  const message: PageMessage = {
    kind: 'window',
    event,
    width: innerWidth,
    height: innerHeight,
    hidden: document.hidden,
  };
  novletShell.send(JSON.stringify(message));
};

addEventListener('blur', () => tell('blur'));
for (const event of ['focus', 'resize']) addEventListener(event, () => tell('changed'));
document.addEventListener('visibilitychange', () => tell('changed'));

// The question before a page is left is how the shell learns of a close request; it answers before anybody reads it.
addEventListener('beforeunload', (event) => event.preventDefault());

// A page opens no windows, and a file dropped on it is not a place to go to.
window.open = () => null;
for (const event of ['dragover', 'drop'] as const) {
  addEventListener(event, (drop) => {
    if (drop.dataTransfer?.types.includes('Files') || !isTextField(drop.target)) drop.preventDefault();
  });
}

// A page lets go of no pictures and links either: the drag of its logo would end that of its window.
addEventListener('dragstart', (event) => {
  if (!isTextField(event.target)) event.preventDefault();
});

// The menu of the browser offers pages and sources; in a text field it offers spelling.
addEventListener('contextmenu', (event) => {
  if (!isTextField(event.target)) event.preventDefault();
});

addEventListener(
  'keydown',
  (event) => {
    if (isBrowserKey(event)) event.preventDefault();
  },
  { capture: true },
);
// The browser would keep one zoom for all windows, which measure themselves at full size. Only once the page has
// heard the event: there a prevented default means that another element took it.
addEventListener(
  'wheel',
  (event) => {
    if (event.ctrlKey && event.isTrusted) event.preventDefault();
  },
  { passive: false },
);

addEventListener('pointerdown', (event) => {
  if (event.button === 0 && event.target instanceof Element && isDragStrip(event.target)) dragWindow(event);
});

function isTextField(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && target.matches('input, textarea, [contenteditable]');
}

/** Keys with which a browser opens, reloads, leaves, searches or zooms pages. The page's own listeners still hear them. */
function isBrowserKey({ code, key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean {
  const isCommand = ctrlKey || metaKey;
  if (isCommand && /^[-_+=0]$/.test(key)) return true;
  if (code === 'F12' || (isCommand && shiftKey && /^Key[CIJ]$/.test(code))) return !novletShell.hasDevTools;
  if (isCommand) return /^(Key[DFGHJNOPRSTUW]|F[45])$/.test(code);
  if (altKey) return /^(ArrowLeft|ArrowRight|Home)$/.test(code);
  return /^F(1|3|5|7|11)$/.test(code) || (shiftKey && code === 'Escape');
}

function isDragStrip(target: Element): boolean {
  return (
    target.closest('[data-window-drag], button, a, input, select, textarea')?.hasAttribute('data-window-drag') ?? false
  );
}

function dragWindow(start: PointerEvent): void {
  const left = start.screenX - window.screenX;
  const top = start.screenY - window.screenY;
  const move = (event: PointerEvent) => window.moveTo(event.screenX - left, event.screenY - top);
  const end = () => {
    removeEventListener('pointermove', move);
    tell('changed');
  };
  if (start.target instanceof Element) start.target.setPointerCapture(start.pointerId);
  addEventListener('pointermove', move);
  addEventListener('lostpointercapture', end, { once: true });
}
