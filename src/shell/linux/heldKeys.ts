import type { X11Display } from './x11Display.js';

interface Focus {
  readonly focus: number;
  readonly revertTo: number;
}

const NO_WINDOW = 0;

/**
 * The keys of a shortcut that a Wayland desktop hears in place of the X11 display. A window that opens meanwhile takes
 * them over as pressed. The display is not told when they are let go, and would drop the next press of the letter.
 */
export class HeldKeys {
  #display: X11Display | null = null;
  #before: Promise<Focus | null> = Promise.resolve(null);

  /** Called again where the display has come back. */
  follow(display: X11Display): void {
    this.#display = display;
  }

  pressed(): void {
    this.#before = this.#focus();
  }

  /** Has the display ask anew which keys are pressed, as it does for a window that gets the focus. */
  async letGo(): Promise<void> {
    const [before, now] = await Promise.all([this.#before, this.#focus()]);
    // A window that is still to open learns it by itself.
    if (!before || !now || now.focus === before.focus) return;
    for (const window of [NO_WINDOW, now.focus]) {
      this.#display?.request('SetInputFocus', window, now.revertTo).catch(() => {});
    }
  }

  #focus(): Promise<Focus | null> {
    return this.#display?.request<Focus>('GetInputFocus').catch(() => null) ?? Promise.resolve(null);
  }
}
