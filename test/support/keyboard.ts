import assert from 'node:assert/strict';
import type { X11Display } from '../../src/shell/linux/x11Display.js';

const KEY_PRESS = 2;
const KEY_RELEASE = 3;

/** A keyboard at the display: keys by their symbols. */
export class Keyboard {
  private constructor(
    private readonly display: X11Display,
    private readonly press: (kind: number, keycode: number) => void,
  ) {}

  static async at(display: X11Display): Promise<Keyboard> {
    const input = await display.extension('xtest');
    assert.ok(input);
    return new Keyboard(display, (kind, keycode) => {
      // This request has no reply to wait for.
      input.request('FakeInput', kind, keycode, 0, 0, 0, 0).catch(() => {});
    });
  }

  async keycode(symbol: number): Promise<number> {
    const { min_keycode: first, max_keycode: last } = this.display.setup;
    const rows = await this.display.request<number[][]>('GetKeyboardMapping', first, last - first + 1);
    return first + rows.findIndex((row) => row.includes(symbol));
  }

  async type(...symbols: number[]): Promise<void> {
    const keycodes = await Promise.all(symbols.map((symbol) => this.keycode(symbol)));
    for (const keycode of keycodes) this.press(KEY_PRESS, keycode);
    for (const keycode of keycodes.reverse()) this.press(KEY_RELEASE, keycode);
    await this.display.request('GetInputFocus');
  }
}
