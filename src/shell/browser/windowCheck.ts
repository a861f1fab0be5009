import type { Held, Json, Picture, Rect, WindowCheck } from '../contract.js';
import { describeException } from './console.js';
import type { DevToolsSession } from './devtools.js';

const KEYS = {
  Down: { key: 'ArrowDown', code: 'ArrowDown', windowsVirtualKeyCode: 40 },
  End: { key: 'End', code: 'End', windowsVirtualKeyCode: 35 },
  Home: { key: 'Home', code: 'Home', windowsVirtualKeyCode: 36 },
  Right: { key: 'ArrowRight', code: 'ArrowRight', windowsVirtualKeyCode: 39 },
  Left: { key: 'ArrowLeft', code: 'ArrowLeft', windowsVirtualKeyCode: 37 },
} as const;

const NOTCH_PX = 120;

/** Drives the page of a window as a user would. */
export class PageCheck implements WindowCheck {
  constructor(private readonly session: Promise<DevToolsSession>) {
    // Whoever drives the window hears of the failure; a window that nobody drives has its own way to tell.
    session.catch(() => {});
  }

  async run<T = Json>(expression: string): Promise<T> {
    const session = await this.session;
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression,
      userGesture: true,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(describeException(exceptionDetails));
    return result.value as T;
  }

  async addStyle(css: string): Promise<void> {
    await this.run(`(() => {
      const sheet = new CSSStyleSheet();
      sheet.replaceSync(${JSON.stringify(css)});
      document.adoptedStyleSheets.push(sheet);
    })()`);
  }

  async capture(box?: Rect): Promise<Picture | null> {
    const session = await this.session;
    const clip = box && { clip: { ...box, scale: 1 } };
    const { data } = await session.send('Page.captureScreenshot', { format: 'png', ...clip });
    const png = Buffer.from(data, 'base64');
    // Width and height stand at fixed places of the file's first chunk.
    return png.length < 24 ? null : { png, width: png.readUInt32BE(16), height: png.readUInt32BE(20) };
  }

  async pointer(
    kind: 'move' | 'press' | 'release',
    x: number,
    y: number,
    held: Held & { readonly button?: boolean } = {},
  ): Promise<void> {
    const session = await this.session;
    const isDown = kind === 'press' || (kind === 'move' && held.button === true);
    await session.send('Input.dispatchMouseEvent', {
      type: kind === 'move' ? 'mouseMoved' : kind === 'press' ? 'mousePressed' : 'mouseReleased',
      x,
      y,
      button: kind === 'move' && !isDown ? 'none' : 'left',
      buttons: isDown ? 1 : 0,
      clickCount: kind === 'move' ? 0 : 1,
      modifiers: modifiersOf(held),
    });
  }

  async wheelUp(x: number, y: number, notches: number, held: Held = {}): Promise<void> {
    const session = await this.session;
    await session.send('Input.dispatchMouseEvent', {
      type: 'mouseWheel',
      x,
      y,
      deltaX: 0,
      deltaY: -NOTCH_PX * notches,
      modifiers: modifiersOf(held),
    });
  }

  async key(name: keyof typeof KEYS): Promise<void> {
    const session = await this.session;
    await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...KEYS[name] });
    await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...KEYS[name] });
  }
}

function modifiersOf({ control, shift }: Held): number {
  return (control ? 2 : 0) | (shift ? 8 : 0);
}
