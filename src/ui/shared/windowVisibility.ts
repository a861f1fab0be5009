/** Whether anybody can see the window: what the main process says and what the page itself observes, as one answer. */
export class WindowVisibility {
  #isWindowHidden = false;
  #isDocumentHidden = false;
  #hidden = false;

  /** `onChange` hears changes only. */
  constructor(private readonly onChange: (hidden: boolean) => void) {}

  get hidden(): boolean {
    return this.#hidden;
  }

  /** False for a window in the tray or minimized. */
  setWindowVisible(visible: boolean): void {
    this.#isWindowHidden = !visible;
    this.#update();
  }

  /** True also for a window that lies completely under others. */
  setDocumentHidden(hidden: boolean): void {
    this.#isDocumentHidden = hidden;
    this.#update();
  }

  #update(): void {
    const hidden = this.#isWindowHidden || this.#isDocumentHidden;
    if (hidden === this.#hidden) return;
    this.#hidden = hidden;
    this.onChange(hidden);
  }
}
