import { EventEmitter } from 'node:events';
import type { Json, Off, Rect, ShellWindow, Size, WindowCheck, WindowEvents, WindowOptions } from '../contract.js';

/** A window without a screen: it keeps what it was asked for, and a test plays user, page and browser. */
export class FakeWindow implements ShellWindow {
  /** Everything pushed to the page, oldest first. */
  readonly pushes: { readonly channel: string; readonly payload: Json }[] = [];
  /** What the program asked of the window beside pushes and sizes, oldest first, such as `show` or `focus`. */
  readonly calls: string[] = [];
  destroyed = false;
  visible = false;
  minimized = false;
  onTop = false;
  readonly #events: EventEmitter = new EventEmitter();
  #bounds: Rect;

  constructor(readonly options: WindowOptions) {
    this.#bounds = options.bounds ?? { x: 0, y: 0, ...options.content };
  }

  /** No page runs here; a test that needs one takes the real shell. */
  get check(): WindowCheck {
    throw new Error('a fake window has no page to drive');
  }

  /** Fires an event as the browser would. */
  fire<K extends keyof WindowEvents>(event: K, ...args: Parameters<WindowEvents[K]>): void {
    this.#events.emit(event, ...args);
  }

  /** Clicks the close button. */
  requestClose(): void {
    if (this.options.onCloseRequest() === 'close') this.destroy();
    else this.hide();
  }

  minimize(): void {
    this.minimized = true;
    this.fire('visibility', false);
  }

  push(channel: string, payload: Json): void {
    if (!this.destroyed) this.pushes.push({ channel, payload });
  }

  show(focus: boolean): void {
    this.#set({ visible: true, minimized: false }, focus ? 'show' : 'show without focus');
  }

  hide(): void {
    if (this.visible) this.#set({ visible: false, minimized: false }, 'hide');
  }

  restore(): void {
    if (this.minimized) this.#set({ visible: true, minimized: false }, 'restore');
  }

  focus(): void {
    if (!this.destroyed) this.calls.push('focus');
  }

  setOnTop(on: boolean): void {
    this.onTop = on;
    if (!this.destroyed) this.calls.push(on ? 'on top' : 'not on top');
  }

  bounds(): Rect {
    return this.#bounds;
  }

  setBounds(bounds: Partial<Rect>): void {
    this.#bounds = { ...this.#bounds, ...bounds };
  }

  /** The window has no rim: its page is as large as itself. */
  contentSize(): Size {
    return { width: this.#bounds.width, height: this.#bounds.height };
  }

  setContentSize(width: number, height: number): void {
    this.setBounds({ width, height });
  }

  reload(): void {
    if (!this.destroyed) this.calls.push('reload');
  }

  destroy(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    this.visible = false;
    this.minimized = false;
    this.fire('closed');
  }

  on<K extends keyof WindowEvents>(event: K, run: WindowEvents[K]): Off {
    this.#events.on(event, run);
    return () => this.#events.off(event, run);
  }

  #set(state: { visible: boolean; minimized: boolean }, call: string): void {
    if (this.destroyed) return;
    Object.assign(this, state);
    this.calls.push(call);
    this.fire('visibility', state.visible);
  }
}
