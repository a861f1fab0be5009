import type { ShellWindow, ShellWindows, WindowOptions } from '../contract.js';
import { BrowserWindow, type WindowSurroundings } from './browserWindow.js';

/** All windows of the program. */
export class BrowserWindows implements ShellWindows {
  readonly #open = new Set<BrowserWindow>();
  #timeZone: string | null = null;

  constructor(private readonly around: WindowSurroundings) {}

  get canHide(): boolean {
    return this.around.hiddenWindows === 'hidden';
  }

  get timeZone(): string | null {
    return this.#timeZone;
  }

  create(options: WindowOptions): ShellWindow {
    const window = new BrowserWindow(options, this.around);
    this.#open.add(window);
    window.on('closed', () => this.#open.delete(window));
    return window;
  }

  setTimeZone(name: string | null): void {
    this.#timeZone = name;
    for (const window of this.#open) window.followTimeZone();
  }

  close(): Promise<void> {
    return this.around.host.close();
  }

  async writeClipboard(text: string, from: ShellWindow): Promise<void> {
    const isTaken = from instanceof BrowserWindow && !from.destroyed && (await from.copy(text));
    if (!isTaken) throw new Error('the clipboard did not take the text');
  }
}
