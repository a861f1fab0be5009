import type { FrontWindow, Point, Rect, ShellScreen } from '../contract.js';
import { X11_EVENT_MASK, type X11Display, type X11Event } from './x11Display.js';
import { readFrontWindow } from './x11FrontWindow.js';

const UNKNOWN_DISPLAY: Rect = { x: 0, y: 0, width: 1920, height: 1080 };

/**
 * Keeps what callers ask the display for at hand: pointer, idle time and the room that task bars leave. There is no
 * timer behind it; whoever asks for the idle time sets off the next look, and so does the user at the tray.
 */
export class DisplayWatch implements ShellScreen {
  #lastInputMs: number | null = null;
  /** In the display's own pixels, unlike everything that callers see. */
  #pointer: Point | null = null;
  #scale = 1;
  #workAreas: readonly Rect[] = [UNKNOWN_DISPLAY];
  #look: (() => Promise<void>) | null = null;
  #frontWindow: (() => Promise<FrontWindow | null>) | null = null;

  /** Starts to watch; settles when everything is known once. */
  async follow(display: X11Display): Promise<void> {
    const saver = await display.extension('screen-saver');
    const resources = await display.extension('res');
    this.#frontWindow = () => readFrontWindow(display, resources);
    const look = async (): Promise<void> => {
      const [pointer, idle] = await Promise.all([
        display.request<{ rootX: number; rootY: number }>('QueryPointer', display.root),
        saver?.request<{ idle: number }>('QueryInfo', display.root),
      ]);
      this.#pointer = { x: pointer.rootX, y: pointer.rootY };
      if (idle) this.#lastInputMs = Date.now() - idle.idle;
    };
    const measure = async (): Promise<void> => {
      const [scale, areas] = await Promise.all([readScale(display), readWorkAreas(display)]);
      this.#scale = scale;
      this.#workAreas = areas.map(({ x, y, width, height }) => ({
        x: x / scale,
        y: y / scale,
        width: width / scale,
        height: height / scale,
      }));
    };
    await Promise.all([look(), measure()]);

    const measured = await Promise.all(['_NET_WORKAREA', 'RESOURCE_MANAGER'].map((name) => display.atom(name)));
    const mask = (X11_EVENT_MASK['PropertyChange'] ?? 0) | (X11_EVENT_MASK['StructureNotify'] ?? 0);
    await display.request('ChangeWindowAttributes', display.root, { eventMask: mask });
    display.onEvent((event: X11Event) => {
      if (event.wid !== display.root) return;
      if (event.name === 'KeyPress') this.#pointer = { x: event['rootx'] as number, y: event['rooty'] as number };
      if (event.name === 'ConfigureNotify' || measured.includes(event['atom'] as number)) measure().catch(() => {});
    });
    this.#look = look;
  }

  /** Renews pointer and idle time; the answers are there a moment later. */
  look(): void {
    // A display that has gone keeps its last word.
    this.#look?.().catch(() => {});
  }

  /** When the user last touched mouse or keyboard, as of the last question; null when the display does not tell. */
  lastInputMs(): number | null {
    this.look();
    return this.#lastInputMs;
  }

  pointer(): Point {
    const [first = UNKNOWN_DISPLAY] = this.#workAreas;
    if (this.#pointer) return { x: this.#pointer.x / this.#scale, y: this.#pointer.y / this.#scale };
    return { x: first.x + first.width / 2, y: first.y + first.height / 2 };
  }

  workAreas(): readonly Rect[] {
    return this.#workAreas;
  }

  frontWindow(): Promise<FrontWindow | null> {
    return this.#frontWindow?.() ?? Promise.reject(new Error('the X display does not answer'));
  }
}

/** How many of the display's pixels make one of the browser's: the browser follows the same resource. */
async function readScale(display: X11Display): Promise<number> {
  const { data } = await display.property(display.root, 'RESOURCE_MANAGER');
  const dpi = /^Xft\.dpi:\s*(\d+)/m.exec(data.toString('latin1'))?.[1];
  return dpi ? Math.max(1, Number(dpi) / 96) : 1;
}

async function readWorkAreas(display: X11Display): Promise<Rect[]> {
  const xinerama = await display.extension('xinerama');
  const screens = (await xinerama?.request<Rect[]>('QueryScreens')) ?? [];
  const whole = display.setup.screen[0];
  if (screens.length === 0 && whole) {
    screens.push({ x: 0, y: 0, width: whole.pixel_width, height: whole.pixel_height });
  }
  // One box per virtual desktop, around all displays; the first speaks for all of them.
  const [x, y, width, height] = await display.numbers(display.root, '_NET_WORKAREA');
  if (x === undefined || y === undefined || !width || !height) return screens;
  return screens.map((screen) => overlap(screen, { x, y, width, height }) ?? screen);
}

function overlap(a: Rect, b: Rect): Rect | null {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const width = Math.min(a.x + a.width, b.x + b.width) - x;
  const height = Math.min(a.y + a.height, b.y + b.height) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}
