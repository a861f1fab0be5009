import type { ShellWindow, ShellWindows, WindowOptions } from '../contract.js';
import { BrowserWindow, type WindowSurroundings } from './browserWindow.js';

/** All windows of the program. */
export class BrowserWindows implements ShellWindows {
  constructor(private readonly around: WindowSurroundings) {}

  create(options: WindowOptions): ShellWindow {
    return new BrowserWindow(options, this.around);
  }

  close(): Promise<void> {
    return this.around.host.close();
  }

  async writeClipboard(text: string, from: ShellWindow): Promise<void> {
    const isTaken = from instanceof BrowserWindow && !from.destroyed && (await from.copy(text));
    if (!isTaken) throw new Error('the clipboard did not take the text');
  }
}
